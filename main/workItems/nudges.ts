// One word about what is due: at its time when one was named, else within the day before.

import { formatTime } from '../../shared/dates.ts'
import { DAY_MS, dueOnDay, parseDueValue, sameDayHere } from '../../shared/workItems/due.ts'
import { ACTIONABLE_INTENTS } from '../../shared/workItems/intents.ts'
import { ACTIVE_WORK_ITEM_STATES } from '../../shared/workItems/states.ts'
import { inTransaction, sql, sqlValue } from '../db/statements.ts'
import { postNotification } from './notifications.ts'
import { BY_STATE, concernsMe, EFFECTIVE_STATE, IS_FOCUS_ITEM, IS_OPEN_WORK_ITEM, listed } from './scope.ts'

interface Due {
  id: string
  title: string
  intent: string
  /** Work items keep their due time as text in UTC, focus tasks as a number. */
  due: string | number
  snoozedUntil: number | null
}

const ACTIVE = listed(ACTIVE_WORK_ITEM_STATES)
const ACTIONABLE = listed(ACTIONABLE_INTENTS)
const iso = (time: number) => new Date(time).toISOString()
const SNOOZED = '(SELECT snooze_until FROM wi_local WHERE item_id = nodes.id) AS snoozedUntil'

/** What names only a day is due in its afternoon: on that morning it is still worth a word. */
function momentOf(due: string | number): number {
  const { ms, allDay } = parseDueValue(due) ?? { ms: Number.NaN, allDay: false }
  return allDay ? Date.parse(dueOnDay(ms)) : ms
}

/** A computer that slept at that time still tells it afterwards. */
const LATE_MS = 4 * 3_600_000
const JUST_NOW_MS = 90_000

/** Time booked for it begins then, which is told already. */
const hasBlockAt = (id: string, moment: number): boolean =>
  sqlValue<[string, number], number>(
    "SELECT 1 FROM time_blocks WHERE task_id = ? AND trashed_at IS NULL AND status = 'planned' AND abs(start_ms - ?) <= 300000 LIMIT 1",
  ).get(id, moment) !== undefined

/** "Call mum at 5:14": at 5:14, or when the item comes back after it was put aside. */
function remind({ id, title, intent, due, snoozedUntil }: Due, now: number): boolean {
  const moment = momentOf(due)
  const from = Math.max(moment, snoozedUntil ?? 0)
  if (now < from || now >= from + LATE_MS || hasBlockAt(id, from)) return false
  return postNotification(
    {
      ref: id,
      queue: intent,
      title: title || 'Task',
      body: now - moment < JUST_NOW_MS ? 'It is time.' : `It was due at ${formatTime(moment)}.`,
      layer: 'interruptive',
      critical: true,
      trigger: 'deadline-proximity',
      dedupeKey: `wi-due:${id}:${iso(from).slice(0, 16)}`,
    },
    now,
  ).posted
}

/** Gives the number of new notices: one for an item and its due day, or its time, and one when it comes back after it was put aside. */
export function postDeadlineNudges(now = Date.now()): number {
  const { condition, args } = concernsMe()
  // Whole days are kept by their beginning, so the search reaches a little further than a day.
  const [from, to] = [now - 2 * DAY_MS, now + 2 * DAY_MS]
  const near = [
    ...sql<[object], Due>(
      `SELECT id, title, intent_class AS intent, due_at AS due, ${SNOOZED} FROM nodes ${BY_STATE}
       WHERE ${IS_OPEN_WORK_ITEM} AND due_at > @from AND due_at < @to AND intent_class IN (${ACTIONABLE}, 'to_know')
         AND trashed_at IS NULL AND ${condition}`,
    ).all({ ...args, from: iso(from), to: iso(to) }),
    ...sql<[object], Due>(
      `SELECT id, title, coalesce(intent_class, 'to_do') AS intent, due_date AS due, ${SNOOZED} FROM nodes
       WHERE kind = 'task' AND org_id IN (SELECT DISTINCT org_id FROM nodes) AND due_date > @from AND due_date < @to
         AND coalesce(intent_class, 'to_do') IN (${ACTIONABLE})
         AND ${IS_FOCUS_ITEM} AND ${EFFECTIVE_STATE} IN (${ACTIVE}) AND ${condition}`,
    )
      .all({ ...args, from, to })
      .map((task) => ({ ...task, due: sameDayHere(Number(task.due), 'end') })),
  ]
  return inTransaction(() => near.filter((item) => nudge(item, now)).length)
}

function nudge(item: Due, now: number): boolean {
  const { id, title, intent, due, snoozedUntil } = item
  const isNews = intent === 'to_know'
  if (!isNews && parseDueValue(due)?.allDay === false) return remind(item, now)
  const moment = momentOf(due)
  // What is owed is told during the day before, news during the day after.
  const last = isNews ? moment + DAY_MS : moment
  if (!(now < last && now >= last - DAY_MS)) return false
  // Who put an item aside is not disturbed before it comes back, unless it would come back too late.
  if (snoozedUntil !== null && snoozedUntil > now && snoozedUntil < last) return false
  // Whoever answered "In 10 minutes" is told again then.
  const again = snoozedUntil !== null && snoozedUntil <= now && snoozedUntil > last - DAY_MS ? `:${snoozedUntil}` : ''
  return postNotification(
    {
      ref: id,
      queue: intent,
      title: title || (isNews ? 'FYI' : 'Task'),
      body: isNews ? 'Its date arrived.' : 'Due within 24 hours.',
      layer: isNews ? 'inbox' : 'interruptive',
      trigger: 'deadline-proximity',
      dedupeKey: `wi-due:${id}:${(typeof due === 'string' ? due : iso(due)).slice(0, 10)}${again}`,
    },
    now,
  ).posted
}
