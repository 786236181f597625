// Wires are no rows that travel: each change is noted in the log of edits, which brings it to the other devices.
import { randomUUID } from 'node:crypto'
import type { WidgetLink } from '../../shared/records/widget.ts'
import { isSyncApply } from './origin.ts'
import { scopeExpression } from './schema/sync.ts'
import { sql, sqlValue } from './statements.ts'

export type WireChange = 'create' | 'attr' | 'delete'
/** What a wire is to everybody; its last run is each device's own. */
export type WireValues = Partial<Pick<WidgetLink, 'sourceWidgetId' | 'targetWidgetId' | 'taskId' | 'type' | 'verb' | 'enabled'>>

/** "l:" and to whom the desk belongs. */
export function wirePartition(taskId: string): string {
  const scope = sqlValue<[string], string>(`SELECT ${scopeExpression('node', 'n')} FROM nodes n WHERE n.id = ?`).get(taskId)
  return `l:${scope ?? 'personal'}`
}

/** Later than whatever was noted of this wire before, also with a wrong clock. */
export function logWire(id: string, taskId: string, change: WireChange, values: WireValues = {}): void {
  if (isSyncApply()) return
  const last = sqlValue<[string], number>("SELECT max(payload ->> '$.at') FROM change_log WHERE object_id = ?").get(id) ?? 0
  const now = Date.now()
  const at = Math.max(now, last + 1)
  sql(`INSERT INTO change_log (id, partition_key, occurred_at, object_type, object_id, field, data_class, actor, payload, synced, created_at)
    VALUES (@id, @partition, @occurred, 'link', @wire, @change, @kind, '', @payload, 0, @now)`).run({
    id: randomUUID(),
    partition: wirePartition(taskId),
    occurred: new Date(at).toISOString(),
    wire: id,
    change,
    kind: change === 'attr' ? 'register' : 'set',
    payload: JSON.stringify({ ...values, at }),
    now,
  })
}
