// How many work items become what the user sees: queues, groups, filters.
import type { WorkItem } from '../records/workItem.ts'
import { addDays, calendarDaysBetween, parseDueValue, resolveDueInfo } from './due.ts'
import { closeActionFor, INTENT_CLASSES, INTENT_LABELS, type IntentClass, intentClassOf } from './intents.ts'
import { isLiveWorkItem, rankInList } from './items.ts'
import { isTerminalWorkItemState, WAITING_STATES } from './states.ts'

export interface ItemGroup<Key extends string = string> {
  queue: Key
  label: string
  items: WorkItem[]
}

/** Live items by the group that `keyOf` names, the most pressing first; equals keep their order. */
function groupLive(items: readonly WorkItem[], now: number, keyOf: (item: WorkItem) => string): Map<string, WorkItem[]> {
  const ranked = items
    .filter((item) => isLiveWorkItem(item, now))
    .map((item) => ({ item, rank: rankInList(item, now) }))
    .sort((a, b) => b.rank - a.rank)
  const groups = new Map<string, WorkItem[]>()
  for (const { item } of ranked) {
    const key = keyOf(item)
    const group = groups.get(key)
    if (group) group.push(item)
    else groups.set(key, [item])
  }
  return groups
}

export function groupItemsByQueue(items: readonly WorkItem[], now: number): ItemGroup[] {
  const newestFirst = [...items].sort((a, b) => b.createdAt - a.createdAt)
  const groups = groupLive(newestFirst, now, intentClassOf)
  const unknown = new Set(items.map(intentClassOf).filter((queue) => !(queue in INTENT_LABELS)))
  return [...INTENT_CLASSES, ...unknown].flatMap((queue) => {
    const found = groups.get(queue)
    return found ? [{ queue, label: INTENT_LABELS[queue as IntentClass] ?? queue, items: found }] : []
  })
}

const DUE_BUCKETS = {
  overdue: 'Past due',
  today: 'Today',
  tomorrow: 'Tomorrow',
  week: 'This week',
  later: 'Later',
  none: 'No date',
} as const
export type DueBucket = keyof typeof DUE_BUCKETS

function bucketOf(item: WorkItem, now: number): DueBucket {
  const due = resolveDueInfo(item.dueAt, now)
  if (!due) return 'none'
  if (due.overdue) return 'overdue'
  if (due.days <= 0) return 'today'
  if (due.days === 1) return 'tomorrow'
  return due.days <= 7 ? 'week' : 'later'
}

export function groupItemsByDueBucket(items: readonly WorkItem[], now: number): ItemGroup<DueBucket>[] {
  return labelled(
    DUE_BUCKETS,
    groupLive(items, now, (item) => bucketOf(item, now)),
  )
}

const ORIGINS = { human: 'You', ai: 'Ombrix', system: 'System' } as const

export function groupItemsByOrigin(items: readonly WorkItem[], now: number): ItemGroup<keyof typeof ORIGINS>[] {
  return labelled(
    ORIGINS,
    groupLive(items, now, (item) => item.wiOrigin ?? 'human'),
  )
}

function labelled<Key extends string>(labels: Readonly<Record<Key, string>>, groups: Map<string, WorkItem[]>): ItemGroup<Key>[] {
  return (Object.keys(labels) as Key[]).flatMap((queue) => {
    const items = groups.get(queue)
    return items ? [{ queue, label: labels[queue], items }] : []
  })
}

export interface DeskRun<Row> {
  /** null: these rows stand under no heading. */
  deskId: string | null
  rows: Row[]
}

/** Desks with several rows get a run of their own; single ones and those without a desk flow together. */
export function groupRowsByDesk<Row extends { item: Pick<WorkItem, 'parentId'> }>(rows: readonly Row[]): DeskRun<Row>[] {
  const byDesk = new Map<string | null, Row[]>()
  for (const row of rows) {
    const desk = byDesk.get(row.item.parentId)
    if (desk) desk.push(row)
    else byDesk.set(row.item.parentId, [row])
  }
  const runs: DeskRun<Row>[] = []
  for (const [desk, own] of byDesk) {
    const deskId = own.length > 1 ? desk : null
    const last = runs.at(-1)
    if (deskId === null && last?.deskId === null) last.rows.push(...own)
    else runs.push({ deskId, rows: [...own] })
  }
  // What is overdue on its desk does not come after all that has none and no date.
  const place = new Map(rows.map((row, at) => [row, at]))
  for (const run of runs) run.rows.sort((a, b) => (place.get(a) ?? 0) - (place.get(b) ?? 0))
  return runs
}

/** What lives on the desk; everything when nothing live does, which `fellBack` tells. */
export function scopeItemsToDesk(items: readonly WorkItem[], deskId: string): { scoped: WorkItem[]; fellBack: boolean } {
  const own = items.filter((item) => item.parentId === deskId)
  const fellBack = !own.some((item) => isLiveWorkItem(item))
  return { scoped: fellBack ? [...items] : own, fellBack }
}

/** Open items whose desk is gone. */
export const detachedItems = (items: readonly WorkItem[]): WorkItem[] =>
  items.filter((item) => item.detachedFromId && !isTerminalWorkItemState(item.workItemState))

const NOT_CLOSED = ['dismissed', 'reclassified', 'archived']
/** What is only to be remembered has no other end than to be let go. */
export const wasClosed = ({ workItemState: state, intentClass }: WorkItem): boolean =>
  isTerminalWorkItemState(state) && (!NOT_CLOSED.includes(state ?? '') || closeActionFor(intentClass).state === state)
const newestChange = (a: WorkItem, b: WorkItem): number => b.updatedAt - a.updatedAt

export function recentlyClosedItems(items: readonly WorkItem[], now: number, days = 7): WorkItem[] {
  const since = addDays(now, -days)
  return items.filter((item) => wasClosed(item) && item.updatedAt > since).sort(newestChange)
}

export const WORK_ITEM_FILTERS = [
  { id: 'open', label: 'Open', icon: 'radio_button_unchecked' },
  { id: 'due-today', label: 'Due today', icon: 'today' },
  { id: 'overdue', label: 'Overdue', icon: 'alarm' },
  { id: 'in-progress', label: 'In progress', icon: 'pending' },
  { id: 'waiting', label: 'Waiting', icon: 'hourglass_empty' },
  { id: 'closed-7d', label: 'Closed 7d', icon: 'check_circle' },
] as const
export type WorkItemFilter = (typeof WORK_ITEM_FILTERS)[number]['id']

export function matchesWorkItemFilter(item: WorkItem, filter: string, now: number): boolean {
  if (filter === 'closed-7d') return wasClosed(item) && (item.updatedAt ?? 0) > addDays(now, -7)
  if (!isLiveWorkItem(item, now)) return false
  if (filter === 'in-progress') return item.workItemState === 'in_progress'
  if (filter === 'waiting') return WAITING_STATES.some((state) => state === item.workItemState)
  if (filter !== 'overdue' && filter !== 'due-today') return true
  const due = parseDueValue(item.dueAt)
  if (!due) return false
  return due.ms < now || (filter === 'due-today' && calendarDaysBetween(now, due.ms) === 0)
}
