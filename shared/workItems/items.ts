// Questions about one work item, the same for the core and the page.
import type { Node } from '../records/node.ts'
import type { WorkItem } from '../records/workItem.ts'
import { DAY_MS, type DueInfo, formatDueLabel, momentText, parseDueValue, resolveDueInfo, startOfDay } from './due.ts'
import { DEFAULT_INTENT_CLASS, isActionableIntent } from './intents.ts'
import { isTerminalWorkItemState, stateForTaskStatus } from './states.ts'

/** What a caller gives for a new item. */
export interface WorkItemDraft {
  id?: string
  /** The desk it lives on. */
  parentId?: string | null
  title: string
  notes?: string | null
  /** Only the states in which something may be captured are heeded. */
  state?: string | null
  intentClass?: string | null
  originatorId?: string | null
  recipientId?: string | null
  /** Account ids, or their stored form. */
  assigneeIds?: string[] | string | null
  dueAt?: string | null
  wiUrgency?: string | null
  tags?: string | null
  mentions?: string | null
  sourceRef?: string | null
  sourceUrl?: string | null
  sourceType?: string | null
  confidence?: number | null
  approvalState?: string | null
  reasonCode?: string | null
  wiOrigin?: 'human' | 'ai' | 'system' | null
}

type Edited =
  | 'intentClass'
  | 'intentSub'
  | 'groupId'
  | 'tags'
  | 'mentions'
  | 'dueAt'
  | 'wiUrgency'
  | 'sourceUrl'
  | 'approvalState'
  | 'reasonCode'
  | 'meetStartAt'
  | 'meetDurationMin'
  | 'meetUrl'
  | 'meetLocation'
  | 'meetAttendees'
  | 'meetRsvp'
/** Keys not given keep their values; null clears. A focus task takes only title, notes, dueAt, intentClass and assigneeIds. */
export type WorkItemPatch = Partial<Pick<WorkItem, Edited>> & {
  title?: string
  notes?: string | null
  sortOrder?: number
  assigneeIds?: string[] | string | null
}

/** A focus task as the lists show it; anything else as it is. */
export function taskAsWorkItem(node: Node): WorkItem {
  if (node.kind !== 'task') return node as WorkItem
  return {
    ...node,
    kind: 'task',
    // Its place among the tasks of its desk is none that the user gave it in Focus, and would put it above what is due today.
    sortOrder: 0,
    intentClass: node.intentClass ?? DEFAULT_INTENT_CLASS,
    workItemState: node.workItemState ?? stateForTaskStatus(node.status),
    dueAt: node.dueAt ?? (parseDueValue(node.dueDate) && momentText(node.dueDate ?? 0)),
  }
}

/** Not closed and still on its desk. With a time, what is snoozed until later is not live either. */
export function isLiveWorkItem(item: WorkItem, now?: number): boolean {
  if (isTerminalWorkItemState(item.workItemState) || item.detachedFromId) return false
  return now === undefined || !isSnoozed(item, now)
}
export const isSnoozed = (item: WorkItem, now: number): boolean => (item.snoozeUntil ?? 0) > now

/** Higher is more pressing: when it is due, then how long it lies, then whether the user wants it themselves. */
export function scoreWorkItemPriority(item: WorkItem, now: number, liesSince = item.updatedAt): number {
  const due = resolveDueInfo(item.dueAt, now)
  const lies = Math.min(20, Math.max(0, (2 * (now - liesSince)) / DAY_MS))
  const own = item.wiOrigin === 'human' && isActionableIntent(item.intentClass ?? DEFAULT_INTENT_CLASS) ? 5 : 0
  return (due ? dueScore(due) : 0) + lies + own
}

function dueScore({ days, overdue }: { days: number; overdue: boolean }): number {
  if (overdue) return 100
  if (days <= 1) return 80
  if (days <= 3) return 60
  return days <= 7 ? 40 : 10
}

/** Higher stands further up. What is due comes by its days and hours, or nobody could follow the order. */
export function rankInList(item: WorkItem, now: number): number {
  const due = resolveDueInfo(item.dueAt, now)
  // So large a number cannot tell one second from the next: what was captured together would change places with each minute.
  const score = scoreWorkItemPriority(item, now, due ? item.updatedAt - (item.updatedAt % 60_000) : item.updatedAt)
  return due ? dueScore(due) * 1e6 - (due.days + partOfDay(due)) * 1000 + score / 1000 : score * 1e6
}

/** Below one. What names only its day comes after what has an hour. */
const partOfDay = ({ ms, allDay }: DueInfo): number => (allDay ? 0.999 : (ms - startOfDay(ms)) / DAY_MS / 1.1)

export function describeItemStatusLine(item: WorkItem, now: number): string | null {
  if (item.reasonCode === 'decayed') return 'Faded out quietly'
  if (item.dueAt) {
    const due = resolveDueInfo(item.dueAt, now)
    return due && (due.overdue || due.days <= 7) ? formatDueLabel(due) : null
  }
  return item.wiOrigin === 'ai' ? 'Suggested by Ombrix' : null
}

/** Title and description for the clipboard or another program. */
export const workItemText = (item: Pick<WorkItem, 'title' | 'description'>): string =>
  [item.title, item.description]
    .map((text) => (text ?? '').trim())
    .filter(Boolean)
    .join('\n\n')
