// What can be dragged onto a day: its id travels as text.
export const WORK_ITEM_DRAG = 'text/zv-workitem'
export const NODE_DRAG = 'text/zv-node'
/** A row of the plan that is being reviewed. */
export const PLAN_ROW_DRAG = 'text/zv-planrow'
