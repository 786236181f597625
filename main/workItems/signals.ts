// Signs that a piece of work may be finished, and what became of each offer to close it.
import { newId } from '../../shared/newId.ts'
import { DAY_MS } from '../../shared/workItems/due.ts'
import type { SignalInput, SignalMatch, SignalOutcome, WorkItemSignal } from '../../shared/workItems/signals.ts'
import { inTransaction, sql } from '../db/statements.ts'

const KEPT_DAYS = 30
const MOST = 500

/** Old signals first, then the offers that hung on them. */
export function sweepSignals(now = Date.now()): void {
  inTransaction(() => {
    sql('DELETE FROM wi_signal WHERE occurred_at < ?').run(now - KEPT_DAYS * DAY_MS)
    sql('DELETE FROM wi_signal_match WHERE signal_id NOT IN (SELECT id FROM wi_signal)').run()
  })
}

export function recordSignal(input: SignalInput): WorkItemSignal {
  const signal = {
    id: newId(),
    kind: input.kind ?? '',
    targetKind: input.targetKind ?? null,
    targetRef: input.targetRef ?? null,
    occurredAt: Date.now(),
    payload: input.payload ?? null,
  }
  sql('INSERT INTO wi_signal (id, kind, target_kind, target_ref, occurred_at, payload) VALUES (?, ?, ?, ?, ?, ?)').run(
    ...Object.values(signal),
  )
  return signal
}

/** The newest first. */
export function listSignals(since: number): WorkItemSignal[] {
  return sql<[number, number], WorkItemSignal>(
    `SELECT id, kind, target_kind AS targetKind, target_ref AS targetRef, occurred_at AS occurredAt, payload FROM wi_signal
     WHERE occurred_at >= ? ORDER BY occurred_at DESC, rowid DESC LIMIT ?`,
  ).all(Number.isFinite(since) ? since : 0, MOST)
}

/** null: this item was never offered for this signal. */
export function signalMatchState(signalId: string, itemId: string): SignalMatch | null {
  const row = sql<[string, string], SignalMatch>(
    'SELECT prompted_at AS promptedAt, outcome FROM wi_signal_match WHERE signal_id = ? AND item_id = ?',
  ).get(signalId, itemId)
  return row ?? null
}

export function markSignalPrompted(signalId: string, itemId: string, confidence: number): void {
  sql(`INSERT INTO wi_signal_match (signal_id, item_id, confidence, prompted_at) VALUES (?, ?, ?, ?)
    ON CONFLICT (signal_id, item_id) DO UPDATE SET prompted_at = excluded.prompted_at`).run(
    signalId,
    itemId,
    Number.isFinite(confidence) ? confidence : 0,
    Date.now(),
  )
}

export function setSignalOutcome(signalId: string, itemId: string, outcome: SignalOutcome): void {
  sql(`INSERT INTO wi_signal_match (signal_id, item_id, confidence, prompted_at, outcome) VALUES (?, ?, 0, ?, ?)
    ON CONFLICT (signal_id, item_id) DO UPDATE SET outcome = excluded.outcome`).run(signalId, itemId, Date.now(), outcome)
}
