// What is to be done on a desk, with its dates: widgets alone don't say it.
import type { Node } from '../../../shared/records/node.ts'
import { resolveDueInfo } from '../../../shared/workItems/due.ts'
import { taskAsWorkItem } from '../../../shared/workItems/items.ts'
import { isTerminalWorkItemState } from '../../../shared/workItems/states.ts'
import { selectNodes } from '../../db/nodeRecords.ts'
import { IS_FOCUS_ITEM } from '../../workItems/scope.ts'
import { asOneLine } from './material.ts'

const MOST_TASKS = 20

interface DeskTasksOptions {
  now?: number
  isShown?: (task: Node) => boolean
}
/** Open ones, the earliest due first; empty when there are none. */
export function deskTasks(deskId: string, { now = Date.now(), isShown = () => true }: DeskTasksOptions = {}): string {
  const open = selectNodes(`nodes.parent_id = ? AND nodes.kind IN ('work_item', 'task') AND ${IS_FOCUS_ITEM}`, deskId)
    .filter(isShown)
    .map(taskAsWorkItem)
    .filter(({ workItemState }) => !isTerminalWorkItemState(workItemState))
    .map(({ title, dueAt }) => ({ title, due: resolveDueInfo(dueAt, now) }))
    .sort((a, b) => (a.due?.ms ?? Infinity) - (b.due?.ms ?? Infinity))
  if (!open.length) return ''
  const lines = open.slice(0, MOST_TASKS).map(({ title, due }) => {
    const day = due ? ` (due ${new Date(due.ms).toLocaleDateString('en-CA')}${due.overdue ? ', overdue' : ''})` : ''
    return `- ${asOneLine(title) || 'Untitled task'}${day}`
  })
  if (open.length > MOST_TASKS) lines.push(`- (+${open.length - MOST_TASKS} more)`)
  return ['Open tasks of this desk:', ...lines].join('\n')
}
