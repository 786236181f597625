// One gentle word when something is due within a day.

import { DAY_MS } from '../../shared/workItems/due.ts'
import { ACTIONABLE_INTENTS } from '../../shared/workItems/intents.ts'
import { ACTIVE_WORK_ITEM_STATES } from '../../shared/workItems/states.ts'
import { inTransaction, sql } from '../db/statements.ts'
import { postNotification } from './notifications.ts'
import { BY_STATE, concernsMe, EFFECTIVE_STATE, IS_FOCUS_ITEM, IS_OPEN_WORK_ITEM, listed } from './scope.ts'

interface Due {
  id: string
  title: string
  intent: string
  /** Due time as ISO text in UTC. */
  due: string
}

const ACTIVE = listed(ACTIVE_WORK_ITEM_STATES)
const ACTIONABLE = listed(ACTIONABLE_INTENTS)
const iso = (time: number) => new Date(time).toISOString()
/** Who put an item aside is not disturbed before it comes back, unless it would come back too late. */
const AWAKE = (due: string) =>
  `NOT EXISTS (SELECT 1 FROM wi_local WHERE item_id = nodes.id AND snooze_until > @now AND snooze_until < ${due})`

/** Gives the number of new notices: one for an item and its due day. */
export function postDeadlineNudges(now = Date.now()): number {
  const { condition, args } = concernsMe()
  // Work items keep their due time as text, focus tasks as a number.
  const items = (intents: string, from: number, to: number, awake: string) =>
    sql<[object], Due>(
      `SELECT id, title, intent_class AS intent, due_at AS due FROM nodes ${BY_STATE}
       WHERE ${IS_OPEN_WORK_ITEM} AND due_at > @from AND due_at <= @to AND intent_class IN (${intents})
         AND trashed_at IS NULL AND ${condition} AND ${awake}`,
    ).all({ ...args, now, from: iso(from), to: iso(to) })
  const tasks = sql<[object], Omit<Due, 'due'> & { due: number }>(
    `SELECT id, title, coalesce(intent_class, 'to_do') AS intent, due_date AS due FROM nodes
     WHERE kind = 'task' AND org_id IN (SELECT DISTINCT org_id FROM nodes) AND due_date > @now AND due_date <= @to AND coalesce(intent_class, 'to_do') IN (${ACTIONABLE})
       AND ${IS_FOCUS_ITEM} AND ${EFFECTIVE_STATE} IN (${ACTIVE}) AND ${condition} AND ${AWAKE('due_date')}`,
  )
    .all({ ...args, now, to: now + DAY_MS })
    .map((task) => ({ ...task, due: iso(task.due) }))
  const owed = [...items(ACTIONABLE, now, now + DAY_MS, AWAKE("unixepoch(due_at, 'subsec') * 1000")), ...tasks]
  const known = items("'to_know'", now - DAY_MS, now, AWAKE('@now'))

  return inTransaction(() => {
    const post = ({ id, title, intent, due }: Due, otherwise: string, body: string, layer: 'interruptive' | 'inbox') =>
      postNotification(
        {
          ref: id,
          queue: intent,
          title: title || otherwise,
          body,
          layer,
          trigger: 'deadline-proximity',
          dedupeKey: `wi-due:${id}:${due.slice(0, 10)}`,
        },
        now,
      ).posted
    return [
      ...owed.map((item) => post(item, 'Task', 'Due within 24 hours.', 'interruptive')),
      ...known.map((item) => post(item, 'FYI', 'Its date arrived.', 'inbox')),
    ].filter(Boolean).length
  })
}
