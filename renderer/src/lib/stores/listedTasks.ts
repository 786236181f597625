// The tasks of a desk are no content of the lists that show them: here their change is told as a change of those lists.
import type { Widget } from '../../../../shared/records/widget.ts'
import { ownTaskItems } from '../../../../shared/widgetContent/taskList.ts'
import { type NodeChange, onNodeChange } from './nodeChanges.ts'
import { useNodeStore } from './nodes.ts'
import { useWidgetStore } from './widgets.ts'
import { useWorkItemStore } from './workItems.ts'

export const listsTasks = ({ kind, content }: Widget): boolean => kind === 'task-list' && !ownTaskItems(content)
/** A list ticks its tasks off as items of Focus. */
const TOLD_OF_TASKS = ['title', 'status', 'workItemState', 'dueDate', 'dueAt', 'parentId'] as const

function parentsOf(ids: readonly string[]): (string | null)[] {
  const wanted = new Set(ids)
  const tasks = [useNodeStore.getState().nodes, useWorkItemStore.getState().items]
  return tasks.flatMap((known) => known.filter(({ id }) => wanted.has(id))).map(({ parentId }) => parentId)
}
function desksOf(change: NodeChange): readonly (string | null)[] {
  if (change.type === 'created') return [change.node.parentId]
  if (change.type === 'removed') return change.nodes?.map(({ parentId }) => parentId) ?? []
  if (change.type === 'restored') return parentsOf(change.ids)
  if (change.type !== 'updated' || !TOLD_OF_TASKS.some((field) => field in change.patch)) return []
  return [change.patch.parentId ?? null, ...parentsOf([change.id])]
}

/** For the lists of the open desk; `elsewhere` for other desks. */
export const onListedTasksChange = (run: (list: Widget) => void, elsewhere?: (deskId: string) => void): (() => void) =>
  onNodeChange((change) => {
    const { deskId, widgets } = useWidgetStore.getState()
    for (const id of new Set(desksOf(change))) {
      if (id && id === deskId) widgets.filter(listsTasks).forEach(run)
      else if (id) elsewhere?.(id)
    }
  })
