// Time that was planned for a desk or a task is called by it.
import type { TimeBlock } from '../../../../shared/records/timeBlock.ts'
import { useNodeStore } from '../stores/nodes.ts'
import { useWorkItemStore } from '../stores/workItems.ts'

/** Whoever shows it hears from the two stores when the name changes. */
export function nameOfBlock({ title, taskId }: Pick<TimeBlock, 'title' | 'taskId'>): string {
  if (title || !taskId) return title || 'Time block'
  const isLinked = ({ id }: { id: string }) => id === taskId
  return (useNodeStore.getState().nodes.find(isLinked) ?? useWorkItemStore.getState().items.find(isLinked))?.title || 'Time block'
}
