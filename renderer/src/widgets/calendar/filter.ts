// What of a month a desk wants to see.
import { isObject, parseJson } from '../../../../shared/records/common.ts'

export interface CalendarFilter {
  scope: 'desk' | 'all'
  /** A missing switch counts as on. */
  sources: { task?: boolean; block?: boolean; external?: boolean }
  match: string[]
  exclude: string[]
  taskStatus: 'open' | 'done' | 'all'
  assignees: string[]
  calendarIds: string[]
}
export interface CalendarWidgetContent {
  /** The first day of the month that is shown; null for the current one. */
  month: number | null
  editing: boolean
  filter: CalendarFilter
}
export interface CalendarEntry {
  id: string
  source: 'task' | 'block' | 'external'
  title: string
  startMs: number
  status?: string
  assignee?: string | null
  calendarId?: string
  /** Whether it belongs to the widget's desk. */
  inScope: boolean
}

const DAY_MS = 86_400_000
const terms = (value: unknown): string[] =>
  Array.isArray(value) ? value.flatMap((one) => (typeof one === 'string' && one.trim().toLowerCase()) || []) : []
const oneOf = <T extends string>(value: unknown, known: readonly T[]): T => known.find((one) => one === value) ?? (known[0] as T)

export function readCalendarWidget(content: string): CalendarWidgetContent {
  const read = parseJson(content)
  const stored = isObject(read) ? read : {}
  const filter = isObject(stored.filter) ? stored.filter : {}
  const sources = isObject(filter.sources) ? filter.sources : {}
  const isOff = (key: string) => sources[key] === false
  return {
    // On a computer in the west of the one where it was chosen, its first midnight belongs to the month before.
    month: typeof stored.month === 'number' && Number.isFinite(stored.month) ? monthOf(stored.month + DAY_MS) : null,
    editing: stored.editing === true,
    filter: {
      // Earlier contents hold the scope alone.
      scope: oneOf(filter.scope ?? stored.scope, ['desk', 'all']),
      sources: { task: !isOff('task'), block: !isOff('block'), external: !isOff('external') },
      match: terms(filter.match),
      exclude: terms(filter.exclude),
      taskStatus: oneOf(filter.taskStatus, ['open', 'done', 'all']),
      assignees: terms(filter.assignees),
      calendarIds: Array.isArray(filter.calendarIds) ? filter.calendarIds.filter((id): id is string => typeof id === 'string') : [],
    },
  }
}

export function matchesCalendarFilter(entry: CalendarEntry, filter: CalendarFilter): boolean {
  const { source, inScope, status } = entry
  const { scope, sources, match, exclude, taskStatus, assignees, calendarIds } = filter
  if (sources[source] === false) return false
  // Subscribed calendars belong to no desk.
  if (scope === 'desk' && source !== 'external' && !inScope) return false
  const title = entry.title.toLowerCase()
  if (match.length && !match.some((term) => title.includes(term))) return false
  if (exclude.some((term) => title.includes(term))) return false
  if (source === 'external') return !calendarIds.length || calendarIds.includes(entry.calendarId ?? '')
  if (source === 'block') return true
  if (taskStatus !== 'all' && (status === 'done') !== (taskStatus === 'done')) return false
  const assignee = (entry.assignee ?? '').toLowerCase()
  return !assignees.length || (assignee !== '' && assignees.some((term) => assignee.includes(term)))
}

const NAMES = { task: 'due dates', block: 'time blocks', external: 'subscribed' } as const

export function describeCalendarFilter({ scope, sources, match, exclude, taskStatus, assignees, calendarIds }: CalendarFilter): string {
  const on = (Object.keys(NAMES) as (keyof typeof NAMES)[]).filter((source) => sources[source] !== false)
  const narrows =
    scope === 'desk' || on.length < 3 || match.length || exclude.length || taskStatus !== 'all' || assignees.length || calendarIds.length
  if (!narrows) return 'Everything'
  return [
    scope === 'desk' ? 'This desk' : 'Everywhere',
    on.length < 3 && (on.map((source) => NAMES[source]).join(' + ') || 'nothing'),
    match.length && `about ${match.join(' or ')}`,
    exclude.length && `not ${exclude.join(' or ')}`,
    assignees.length && `for ${assignees.join(' or ')}`,
    taskStatus !== 'all' && `${taskStatus} only`,
  ]
    .filter(Boolean)
    .join(' · ')
}

// ── days ─────────────────────────────────────────────────────────────────────
const CELLS = 42
export const monthOf = (time: number, by = 0): number => {
  const day = new Date(time)
  return new Date(day.getFullYear(), day.getMonth() + by, 1).getTime()
}
export const dayOf = (time: number): number => new Date(time).setHours(0, 0, 0, 0)

/** Six weeks from a Monday on, in local days, of which one may have 23 or 25 hours, and the beginning of the day after them. */
export function monthCells(month: number): { days: number[]; end: number } {
  const first = new Date(month)
  const back = (first.getDay() + 6) % 7
  const at = (cell: number) => new Date(first.getFullYear(), first.getMonth(), 1 - back + cell).getTime()
  return { days: Array.from({ length: CELLS }, (_, cell) => at(cell)), end: at(CELLS) }
}
