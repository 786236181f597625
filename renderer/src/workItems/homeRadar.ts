// What the cards of the home screen pick from the work items.
import type { WorkItem } from '../../../shared/records/workItem.ts'
import { DAY_MS, formatDueLabel, resolveDueInfo } from '../../../shared/workItems/due.ts'
import { isLiveWorkItem, isSnoozed, rankInList } from '../../../shared/workItems/items.ts'
import { recentlyClosedItems } from '../../../shared/workItems/lists.ts'

const dueOf = (item: WorkItem, now: number) => resolveDueInfo(item.dueAt, now)
const soonestFirst = (now: number) => (a: WorkItem, b: WorkItem) => (dueOf(a, now)?.ms ?? 0) - (dueOf(b, now)?.ms ?? 0)

export function splitHomeRadar(items: readonly WorkItem[], now: number): { overdue: WorkItem[]; dueSoon: WorkItem[] } {
  const live = items.filter((item) => isLiveWorkItem(item, now) && item.dueAt).sort(soonestFirst(now))
  const overdue = live.filter((item) => dueOf(item, now)?.overdue)
  const dueSoon = live.filter((item) => !overdue.includes(item) && (dueOf(item, now)?.ms ?? Number.POSITIVE_INFINITY) <= now + 2 * DAY_MS)
  return { overdue, dueSoon }
}

/** What is snoozed, as it will be when it comes back: a list that is only empty because of it does not say "nothing". */
export const wokenItems = (items: readonly WorkItem[], now: number): WorkItem[] =>
  items.filter((item) => isLiveWorkItem(item) && isSnoozed(item, now)).map((item) => ({ ...item, snoozeUntil: null }))

export const itemsDueToday = (items: readonly WorkItem[], now: number): WorkItem[] =>
  items.filter((item) => isLiveWorkItem(item, now) && dueOf(item, now)?.days === 0).sort(soonestFirst(now))

export interface ItemActivity {
  kind: 'new' | 'closed'
  item: WorkItem
  atMs: number
}
export function newestItemActivity(items: readonly WorkItem[], now: number, count: number): ItemActivity[] {
  const made = items.filter((item) => isLiveWorkItem(item)).map((item): ItemActivity => ({ kind: 'new', item, atMs: item.createdAt }))
  const closed = recentlyClosedItems(items, now).map((item): ItemActivity => ({ kind: 'closed', item, atMs: item.updatedAt }))
  return [...made, ...closed].sort((a, b) => b.atMs - a.atMs).slice(0, count)
}

/** Where to start, with a short reason each. */
export function topItems(items: readonly WorkItem[], now: number, count: number): { item: WorkItem; reason: string }[] {
  return items
    .filter((item) => isLiveWorkItem(item, now))
    .map((item) => ({ item, score: rankInList(item, now) }))
    .sort((a, b) => b.score - a.score)
    .slice(0, count)
    .map(({ item }) => ({ item, reason: reasonFor(item, now) }))
}

function reasonFor(item: WorkItem, now: number): string {
  const due = dueOf(item, now)
  if (due && (due.overdue || due.days <= 7)) return formatDueLabel(due)
  if (item.workItemState === 'in_progress') return 'Already started'
  const days = Math.floor((now - item.updatedAt) / DAY_MS)
  return days >= 3 ? `Waiting for ${days} days` : 'New in Focus'
}
