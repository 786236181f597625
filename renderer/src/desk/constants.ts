// Measures of the desk that belong together: change one here and look at the whole desk.
export { PLACEMENT_GRID as SNAP_GRID } from '../../../shared/placement/zones.ts'
/** How far outside its section a widget may be put down and still stay in it. */
export const SECTION_DRAG_OUT_TOLERANCE = 24
/** Milliseconds between two looks for the section under a dragged widget. */
export const HOVER_CHECK_INTERVAL = 60
/** Between a widget and those it starts, wires to or answers with. */
export const SPAWN_GAP = 40
/** Screen pixels around the view in which widgets are mounted, and beyond which they are dropped again. */
export const CULLING = { inner: 300, outer: 800 }
/** A pointer that moves less than this has clicked. */
export const DRAG_THRESHOLD = 3
/** A place that differs more than this from where the user put something down is a correction, and shown at once. */
export const CORRECTION = 12
