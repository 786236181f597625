// Fits open items into the free time of a day, and says why each of them.
import { cutText } from '../cutText.ts'
import { formatWeekday } from '../dates.ts'
import type { WorkItem } from '../records/workItem.ts'
import { addDays, calendarDaysBetween, DAY_MS, parseDueValue, resolveDueInfo } from '../workItems/due.ts'
import { canonicalIntentClass } from '../workItems/intents.ts'
import { isLiveWorkItem, rankInList, scoreWorkItemPriority } from '../workItems/items.ts'
import { wasClosed } from '../workItems/lists.ts'
import { parseMentions } from '../workItems/mentions.ts'
import { WAITING_STATES } from '../workItems/states.ts'
import { parseTags } from '../workItems/tags.ts'
import { type FreeWindow, findFreeWindows, nextDay, occupiesTime, type PlannedTime } from './freeTime.ts'
import { MIN_SLOT_MIN, type PlannerSettings } from './settings.ts'

const MINUTE = 60_000
const LATELY_DAYS = 7

export interface PlanGhost {
  itemId: string
  title: string
  startMs: number
  durationMin: number
  /** One line: why now, and beside what. */
  reason: string
}

export interface PlaceOptions {
  /** Items that have a block already. */
  placedIds?: ReadonlySet<string>
  /** Only these, in this order. */
  onlyItemIds?: readonly string[]
  deskTitles?: ReadonlyMap<string, string>
  source?: 'intent' | 'replan'
  /** Midnights of days on which nobody works; only a spread over several days looks at them. */
  daysOff?: { has(day: number): boolean }
}

const NOT_WORK = ['to_know', 'to_remember']
const isPlannable = (item: WorkItem, now: number): boolean =>
  isLiveWorkItem(item, now) &&
  item.workItemState !== 'suggested' &&
  !WAITING_STATES.some((state) => state === item.workItemState) &&
  !NOT_WORK.includes(canonicalIntentClass(item.intentClass) ?? '')

/** Open work that waits for nobody else. */
export const listPlannableItems = (items: readonly WorkItem[], now: number): WorkItem[] => items.filter((item) => isPlannable(item, now))

/** Meeting somebody at an hour that is still to come can't be done at another one. Whoever asks for it by name gets a proposal. */
export function hasItsHour({ intentClass, dueAt }: WorkItem, now: number): boolean {
  const due = canonicalIntentClass(intentClass) === 'to_meet' ? parseDueValue(dueAt) : null
  return due !== null && !due.allDay && due.ms > now
}

/** How many items were closed on each desk within a week. */
export function closedLatelyByDesk(items: readonly WorkItem[], now: number): Map<string, number> {
  const since = addDays(now, -LATELY_DAYS)
  const counts = new Map<string, number>()
  for (const item of items) {
    if (item.updatedAt > since && wasClosed(item)) counts.set(item.parentId ?? '', (counts.get(item.parentId ?? '') ?? 0) + 1)
  }
  return counts
}

export const dueFirstOrder = (ranked: readonly WorkItem[], dueIds: ReadonlySet<string>): WorkItem[] => [
  ...ranked.filter(({ id }) => dueIds.has(id)),
  ...ranked.filter(({ id }) => !dueIds.has(id)),
]

export function dayWordFor(dayStartMs: number, now: number): string {
  const days = calendarDaysBetween(now, dayStartMs)
  return days === 0 ? 'today' : days === 1 ? 'tomorrow' : formatWeekday(dayStartMs)
}

const shortenTitle = (title: string, most: number): string => (title.length > most ? `${cutText(title, most - 1).trimEnd()}…` : title)

type Related = Pick<WorkItem, 'id' | 'parentId' | 'tags' | 'mentions' | 'intentClass'>

/** 0 to 8. */
export function scoreRelatedness(a: Related | undefined, b: Related | undefined): number {
  if (!a || !b || a.id === b.id) return 0
  const share = <T>(one: readonly T[], other: readonly T[]) => one.some((value) => other.includes(value))
  const mentions = (item: Related) => (item.mentions ? parseMentions(item.mentions).map(({ kind, id }) => `${kind}:${id}`) : [])
  return (
    (a.parentId && a.parentId === b.parentId ? 3 : 0) +
    (a.tags && b.tags && share(parseTags(a.tags), parseTags(b.tags)) ? 2 : 0) +
    (a.mentions && b.mentions && share(mentions(a), mentions(b)) ? 2 : 0) +
    (a.intentClass && a.intentClass === b.intentClass ? 1 : 0)
  )
}

export interface ReasonContext {
  source?: PlaceOptions['source']
  dayWord: string
  anyOthersDue: boolean
  othersDueHandled: boolean
}

export function explainPlacement(
  item: WorkItem,
  now: number,
  closedLately: ReadonlyMap<string, number>,
  deskTitles: ReadonlyMap<string, string>,
  { source, dayWord, anyOthersDue, othersDueHandled }: ReasonContext,
): string {
  const due = resolveDueInfo(item.dueAt, now)
  if (due?.overdue) {
    const late = -due.days
    return late < 1 ? 'Was due earlier today' : late === 1 ? 'Overdue by a day' : `Overdue by ${late} days`
  }
  if (due && due.days <= 0) return 'Due today'
  if (due?.days === 1) return 'Due tomorrow'
  if (due && due.days < 7) return `Due ${formatWeekday(due.ms)}`
  if (item.wiUrgency === 'urgent') return 'You marked it urgent'
  if (item.wiUrgency === 'high') return 'You marked it high priority'
  const closed = closedLately.get(item.parentId ?? '') ?? 0
  if (closed >= 2) {
    const desk = deskTitles.get(item.parentId ?? '')
    return desk
      ? `Riding your momentum on ${desk} (${closed} closed lately)`
      : `Riding your momentum (${closed} closed on this desk lately)`
  }
  if (item.workItemState === 'in_progress') return 'Already started — finish it'
  const waits = Math.floor((now - item.updatedAt) / DAY_MS)
  if (waits >= 3) return `Waiting ${waits} days`
  if (source === 'replan') return 'Slipped earlier — proposing a fresh slot'
  if (source === 'intent') return 'Matches your intent'
  if (anyOthersDue) return othersDueHandled ? 'Everything due already has a slot' : 'Next by rank'
  return `Nothing else needs ${dayWord}`
}

function candidatesOf(
  plannable: readonly WorkItem[],
  due: ReadonlySet<string>,
  now: number,
  { placedIds, onlyItemIds }: PlaceOptions,
  closed: ReadonlyMap<string, number>,
): WorkItem[] {
  const free = plannable.filter(({ id }) => !placedIds?.has(id))
  if (onlyItemIds) {
    const byId = new Map(free.map((item) => [item.id, item]))
    return [...new Set(onlyItemIds)].flatMap((id) => byId.get(id) ?? [])
  }
  const ranked = free
    .filter((item) => !hasItsHour(item, now))
    .map((item) => ({
      item,
      rank: Math.round(scoreWorkItemPriority(item, now) + 1.5 * (closed.get(item.parentId ?? '') ?? 0)),
      // What is as pressing comes by the hour at which it is due.
      place: rankInList(item, now),
    }))
    .sort((a, b) => b.rank - a.rank || b.place - a.place)
    .map(({ item }) => item)
  return dueFirstOrder(ranked, due)
}

interface OpenWindow extends FreeWindow {
  beforeProposedId?: string
}

/** Proposals for one day, in the order in which they were placed. Nothing is written. */
export function placeItemsInWindows(
  items: readonly WorkItem[],
  blocks: readonly PlannedTime[],
  settings: PlannerSettings,
  dayStartMs: number,
  now: number,
  options: PlaceOptions = {},
): PlanGhost[] {
  const dayEnd = nextDay(dayStartMs)
  const windows: OpenWindow[] = findFreeWindows(blocks, dayStartMs, settings, now)
  const [first] = windows
  if (!first) return []
  const booked = blocks
    .filter((block) => occupiesTime(block) && block.startMs < dayEnd && block.startMs + block.durationMin * MINUTE > dayStartMs)
    .reduce((sum, { durationMin }) => sum + durationMin, 0)
  let budget = Math.max(0, settings.maxDailyPlannedMin - booked)
  if (budget < MIN_SLOT_MIN) return []

  // What is put aside until then is back by the time that is planned.
  const plannable = listPlannableItems(items, first.startMs)
  const closedLately = closedLatelyByDesk(items, now)
  const due = new Set(
    plannable.flatMap(({ id, dueAt }) => (((dueAt && parseDueValue(dueAt)?.ms) || Number.POSITIVE_INFINITY) < dayEnd ? id : [])),
  )
  const reference = first.startMs
  const proposed = new Map<string, PlanGhost>()
  // Neighbours may be items that are no longer open.
  const neighbours = new Map<string, WorkItem>()
  const wanted = new Set(windows.flatMap(({ beforeItemId, afterItemId }) => [beforeItemId, afterItemId]))
  for (const item of items) if (wanted.has(item.id)) neighbours.set(item.id, item)

  for (const item of candidatesOf(plannable, due, now, options, closedLately)) {
    if (budget < MIN_SLOT_MIN) break
    const length = Math.min(settings.defaultBlockMin, settings.maxSessionMin, budget)
    const found = bestWindow(item, windows, length, reference, neighbours)
    if (!found) break
    const { window, before, after, beforeScore, afterScore } = found
    const durationMin = Math.min(length, roomOf(window))
    const others = [...due].filter((id) => id !== item.id)
    const reason = explainPlacement(item, now, closedLately, options.deskTitles ?? new Map(), {
      source: options.source,
      dayWord: dayWordFor(dayStartMs, now),
      anyOthersDue: others.length > 0,
      othersDueHandled: others.every((id) => options.placedIds?.has(id) || proposed.has(id)),
    })
    const beside = beforeScore >= afterScore ? beforeScore >= 3 && before : afterScore >= 3 && after
    const suffix = beside ? ` · Grouped beside “${shortenTitle(beside.title || 'related work', 32)}”` : ''
    proposed.set(item.id, { itemId: item.id, title: item.title, startMs: window.startMs, durationMin, reason: reason + suffix })
    neighbours.set(item.id, item)
    budget -= durationMin
    window.startMs += (durationMin + settings.gapMin) * MINUTE
    window.beforeProposedId = item.id
  }
  return [...proposed.values()]
}

const roomOf = ({ startMs, endMs }: FreeWindow): number => Math.floor((endMs - startMs) / MINUTE)

/** Early, and beside what belongs to it. */
function bestWindow(
  item: WorkItem,
  windows: readonly OpenWindow[],
  length: number,
  reference: number,
  neighbours: ReadonlyMap<string, WorkItem>,
) {
  let best: { score: number; window: OpenWindow; before?: WorkItem; after?: WorkItem; beforeScore: number; afterScore: number } | null =
    null
  for (const window of windows) {
    const room = roomOf(window)
    if (room < MIN_SLOT_MIN) continue
    const before = neighbours.get(window.beforeProposedId ?? window.beforeItemId ?? '')
    const after = neighbours.get(window.afterItemId ?? '')
    const beforeScore = scoreRelatedness(before, item)
    const afterScore = scoreRelatedness(after, item) * Math.max(0, 1 - (room - Math.min(length, room)) / 60)
    const score = (-0.8 * (window.startMs - reference)) / 3_600_000 + 2.5 * beforeScore + 1.5 * afterScore
    if (!best || score > best.score + 1e-9) best = { score, window, before, after, beforeScore, afterScore }
  }
  return best
}

/** Over the working days from the given one on, five at most. */
export function spreadAcrossWeek(
  items: readonly WorkItem[],
  blocks: readonly PlannedTime[],
  settings: PlannerSettings,
  fromDayMs: number,
  now: number,
  options: PlaceOptions = {},
): PlanGhost[] {
  const found: PlanGhost[] = []
  const last = addDays(fromDayMs, 14)
  let open = [...(options.onlyItemIds ?? listPlannableItems(items, last).flatMap((item) => (hasItsHour(item, now) ? [] : item.id)))]
  let day = fromDayMs
  for (let used = 0; open.length && used < 5 && day < last; day = nextDay(day)) {
    if ([0, 6].includes(new Date(day).getDay()) || options.daysOff?.has(day)) continue
    used++
    const placed = placeItemsInWindows(items, blocks, settings, day, now, { ...options, onlyItemIds: open })
    if (!placed.length && used > 1) break
    found.push(...placed)
    const ids = new Set(placed.map(({ itemId }) => itemId))
    open = open.filter((id) => !ids.has(id))
  }
  return found
}

/** Each item at most once, on the first of the days that has room for it. */
export function placeOnDays(
  items: readonly WorkItem[],
  blocks: readonly PlannedTime[],
  settings: PlannerSettings,
  days: readonly number[],
  now: number,
  { onlyItemIds = [], ...options }: PlaceOptions,
): PlanGhost[] {
  const found: PlanGhost[] = []
  for (const day of days) {
    const open = onlyItemIds.filter((id) => !found.some(({ itemId }) => itemId === id))
    if (open.length) found.push(...placeItemsInWindows(items, blocks, settings, day, now, { ...options, onlyItemIds: open }))
  }
  return found
}

/** The start times stay; what is moved takes the one it lands on, and the others close up. */
export function reorderKeepingSlots<T extends { id: string; startMs: number }>(
  proposals: readonly T[],
  movedId: string,
  targetId: string,
  position: 'before' | 'after',
): readonly T[] {
  const ordered = [...proposals].sort((a, b) => a.startMs - b.startMs)
  const moved = ordered.find(({ id }) => id === movedId)
  if (!moved || movedId === targetId || !ordered.some(({ id }) => id === targetId)) return proposals
  const slots = ordered.map(({ startMs }) => startMs)
  const rest = ordered.filter((one) => one !== moved)
  rest.splice(rest.findIndex(({ id }) => id === targetId) + (position === 'after' ? 1 : 0), 0, moved)
  return rest.map((one, index) => ({ ...one, startMs: slots[index] ?? one.startMs }))
}
