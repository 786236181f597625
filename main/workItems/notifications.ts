// Every notice goes through one door and waits until a sweep delivers it: alone, or, when a queue is busy, in a summary.

import { newId } from '../../shared/newId.ts'
import { isSettled } from '../../shared/records/timeBlock.ts'
import type { WorkItem } from '../../shared/records/workItem.ts'
import { canonicalIntentClass, DEFAULT_INTENT_CLASS, INTENT_LABELS, type IntentClass } from '../../shared/workItems/intents.ts'
import type { NotificationDelivery, NotificationInput, NotificationPosted } from '../../shared/workItems/notices.ts'
import { ACTIVE_WORK_ITEM_STATES, isTerminalWorkItemState, type WorkItemState } from '../../shared/workItems/states.ts'
import { inTransaction, sql, sqlValue } from '../db/statements.ts'
import { getWorkItem } from './reads.ts'
import { EFFECTIVE_STATE, listed } from './scope.ts'

const HOUR = 3_600_000
const MINUTE = 60_000
const QUEUE_HOURLY_CAP = 5

/** `silent`: for the record only. It is never shown, and does not make its queue busy. */
export function postNotification(input: NotificationInput & { silent?: boolean }, now = Date.now()): NotificationPosted {
  if (!input.trigger) throw new Error('A notification MUST record its escalation trigger (OBX-UX-043).')
  const id = newId()
  const { layer = 'inbox', critical = false, silent = false } = input
  const { changes } =
    sql(`INSERT INTO wi_notifications (id, ref, queue, title, body, deliver_at, delivered_at, collapsed, dedupe_key, category, layer,
      trigger, escalated, wi_origin, critical, created_at) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?) ON CONFLICT (dedupe_key) DO NOTHING`).run(
      id,
      input.ref ?? null,
      input.queue,
      input.title,
      input.body ?? '',
      input.deliverAt ?? now,
      silent || input.alreadyDelivered ? now : null,
      Number(silent),
      input.dedupeKey ?? null,
      input.category ?? 'attention',
      layer,
      input.trigger,
      Number(layer === 'interruptive' || critical),
      input.origin ?? 'system',
      Number(critical),
      now,
    )
  return changes ? { posted: true, id } : { posted: false, id: null }
}

/** Notes that a loop closed. The user has just done it: a banner would only tell them what they know. */
export function postLoopClosure(item: WorkItem, state: WorkItemState): void {
  postNotification({
    ref: item.id,
    queue: canonicalIntentClass(item.intentClass) ?? DEFAULT_INTENT_CLASS,
    title: `${item.title || 'Task'} — ${state}`,
    body: 'Loop closed.',
    trigger: 'loop-closure',
    dedupeKey: `wi-close:${item.id}:${state}`,
    origin: item.wiOrigin === 'human' || item.wiOrigin === 'ai' ? item.wiOrigin : 'system',
    silent: true,
  })
}

interface DueRow {
  id: string
  ref: string | null
  queue: string
  title: string
  body: string
  category: string
  trigger: string
  critical: number
  dedupeKey: string | null
}

export function sweepDeliveries(now = Date.now()): NotificationDelivery[] {
  return inTransaction(() => {
    const due = sql<[number], DueRow>(
      `SELECT id, ref, queue, title, body, category, trigger, critical, dedupe_key AS dedupeKey FROM wi_notifications
       WHERE delivered_at IS NULL AND deliver_at <= ? ORDER BY deliver_at, created_at, rowid`,
    ).all(now)
    const queues = new Map<string, DueRow[]>()
    for (const row of due) {
      const current = stillTrue(row, now)
      if (!current) markDelivered(row, now, true)
      else if (queues.has(row.queue)) queues.get(row.queue)?.push(current)
      else queues.set(row.queue, [current])
    }
    return [...queues].flatMap(([queue, rows]) => deliverQueue(queue, rows, now))
  })
}

function deliverQueue(queue: string, rows: readonly DueRow[], now: number): NotificationDelivery[] {
  const isUrgent = (row: DueRow) => row.category === 'security' || row.critical === 1
  const single = (row: DueRow, collapsed = false): NotificationDelivery => {
    markDelivered(row, now, collapsed)
    return { kind: 'single', queue, title: row.title, body: row.body, ref: row.ref, count: 1, trigger: row.trigger }
  }
  // First, because they count towards the hour.
  const urgent = rows.filter(isUrgent).map((row) => single(row))
  const others = rows.filter((row) => !isUrgent(row))
  const recent =
    sqlValue<[string, number], number>('SELECT count(*) FROM wi_notifications WHERE queue = ? AND delivered_at > ? AND collapsed = 0').get(
      queue,
      now - HOUR,
    ) ?? 0
  if (!others.length) return urgent
  const isBusy = recent + others.length > QUEUE_HOURLY_CAP
  // One alone says what it is about: "1 update" would interrupt as much, and say nothing.
  if (!isBusy || others.length === 1) return [...urgent, ...others.map((row) => single(row, isBusy))]
  for (const row of others) markDelivered(row, now, true)
  const count = others.length
  const place = INTENT_LABELS[queue as IntentClass] ?? queue
  const body = `${count} notifications are waiting in ${place} — open Ombrix to review them.`
  const title = `${count} updates`
  return [...urgent, { kind: 'summary', queue, title, body, ref: null, count, trigger: '' }]
}

function markDelivered({ id }: DueRow, now: number, collapsed: boolean): void {
  sql('UPDATE wi_notifications SET delivered_at = ?, collapsed = ? WHERE id = ? AND delivered_at IS NULL').run(now, Number(collapsed), id)
}

/** What the notice says now; null when what it announces moved, ended or was done meanwhile. */
function stillTrue(row: DueRow, now: number): DueRow | null {
  if (row.trigger === 'time-block-lead') {
    const start = Number(row.dedupeKey?.split(':').at(-1))
    const block = sql<[string | null], { start: number; status: string; taskId: string | null; title: string | null }>(
      `SELECT start_ms AS start, status, task_id AS taskId,
         coalesce(nullif(title, ''), (SELECT nodes.title FROM nodes WHERE nodes.id = task_id)) AS title
       FROM time_blocks WHERE id = ? AND trashed_at IS NULL`,
    ).get(row.ref)
    if (!block || block.start !== start || isSettled(block) || start <= now || (block.taskId && !isOpen(block.taskId))) return null
    return { ...row, title: block.title || row.title, body: startsIn(start - now) }
  }
  if (row.trigger !== 'deadline-proximity' || !row.ref) return row
  const item = getWorkItem(row.ref)
  return item && !isTerminalWorkItemState(item.workItemState) ? row : null
}

/** Time is planned for desks too, which have a status only. */
export const isOpen = (id: string): boolean =>
  sqlValue<[string], number>(
    `SELECT 1 FROM nodes WHERE id = ? AND trashed_at IS NULL AND ${EFFECTIVE_STATE} IN (${listed(ACTIVE_WORK_ITEM_STATES)})`,
  ).get(id) === 1

// ── before a block of planned time ───────────────────────────────────────────
export const BLOCK_REMINDER_LEAD_MS = 5 * MINUTE

const startsIn = (ms: number): string => {
  const minutes = Math.max(1, Math.round(ms / MINUTE))
  return `Starts in ${minutes} ${minutes === 1 ? 'minute' : 'minutes'}.`
}

export interface PlannedBlock {
  id: string
  title: string
  startMs: number
  status: string
}

/** One reminder for each start of each block. Gives the number of new ones. */
export function scheduleBlockReminders(blocks: readonly PlannedBlock[], now = Date.now()): number {
  return inTransaction(() => {
    let posted = 0
    for (const { id, title, startMs, status } of blocks) {
      if (startMs <= now || isSettled({ status })) continue
      const deliverAt = Math.max(now, startMs - BLOCK_REMINDER_LEAD_MS)
      const notice = postNotification(
        {
          ref: id,
          queue: 'calendar',
          title: title || 'Upcoming block',
          body: startsIn(startMs - deliverAt),
          deliverAt,
          trigger: 'time-block-lead',
          layer: 'interruptive',
          // A block that moves gets a reminder for its new start.
          dedupeKey: `block-reminder:${id}:${startMs}`,
        },
        now,
      )
      posted += Number(notice.posted)
    }
    return posted
  })
}
