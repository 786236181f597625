// The log of edits. Noting one never fails what the user did.
import type { ChangeLogEntry } from '../../bridge/families/crdt.ts'
import { isObject, parseJson } from '../../shared/records/common.ts'
import { inTransaction, sql } from '../db/statements.ts'

const text = (value: unknown) => (typeof value === 'string' ? value : '')
const numberOrNull = (value: unknown) => (typeof value === 'number' ? value : null)

/** An edit that is noted already stays as it is. */
export function recordEvent(entry: unknown): void {
  if (!isObject(entry) || !text(entry.id)) return
  try {
    sql(`INSERT INTO change_log (id, partition_key, seq, occurred_at, object_type, object_id, field, data_class, actor, payload, synced, created_at)
      VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?) ON CONFLICT DO NOTHING`).run(
      entry.id,
      text(entry.partitionKey),
      numberOrNull(entry.seq),
      text(entry.ts),
      text(entry.objectType),
      text(entry.objectId),
      text(entry.field),
      text(entry.dataClass),
      text(entry.actor),
      JSON.stringify(entry.payload ?? null),
      Number(entry.synced === true),
      Date.now(),
    )
  } catch (error) {
    console.error('[sync] an edit was not noted:', error)
  }
}

export function unsyncedEvents(limit = 500): ChangeLogEntry[] {
  type Row = Omit<ChangeLogEntry, 'payload' | 'synced'> & { payload: string }
  try {
    return sql<[number], Row>(
      `SELECT id, partition_key AS partitionKey, seq, occurred_at AS ts, object_type AS objectType, object_id AS objectId, field,
       data_class AS dataClass, actor, payload FROM change_log WHERE synced = 0 ORDER BY created_at, rowid LIMIT ?`,
    )
      .all(Math.max(1, Math.trunc(limit)))
      .map((row) => ({ ...row, payload: parseJson(row.payload), synced: false }))
  } catch (error) {
    console.error('[sync] the log of edits could not be read:', error)
    return []
  }
}

export function markSynced(entries: unknown): void {
  const known = Array.isArray(entries) ? entries.filter(isObject).filter(({ id }) => text(id)) : []
  if (!known.length) return
  try {
    inTransaction(() => {
      const mark = sql('UPDATE change_log SET synced = 1, seq = coalesce(?, seq) WHERE id = ?')
      for (const { id, seq } of known) mark.run(numberOrNull(seq), id)
    })
  } catch (error) {
    console.error('[sync] sent edits were not marked:', error)
  }
}
