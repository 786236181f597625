// Wires between widgets as several devices have drawn them: each follows from all that was ever noted of it, in the order of time.
import type { ChangeLogEntry } from '../../bridge/families/crdt.ts'
import { isObject, parseJson } from '../../shared/records/common.ts'
import { WIRE_TYPES, type WidgetLink, type WireType } from '../../shared/records/widget.ts'
import { asSyncApply } from '../db/origin.ts'
import { scopeExpression } from '../db/schema/sync.ts'
import { inTransaction, sql } from '../db/statements.ts'
import { createLink, deleteLink, getLink, updateLink } from '../db/widgetLinks.ts'
import { logWire } from '../db/wireLog.ts'
import { markSynced, recordEvent, unsyncedEvents } from './changeLog.ts'
import { partitionOf, scopeOfPartition } from './partitions.ts'
import { type Scope, scopeOfRow } from './scopes.ts'

interface WireState {
  exists: boolean
  source: string
  target: string
  desk: string
  type: WireType
  verb: string
  enabled: boolean
}

const text = (value: unknown) => (typeof value === 'string' ? value : '')
const typeOf = (value: unknown) => WIRE_TYPES.find((type) => type === value)

function stateOf(id: string, partition: string): WireState | null {
  const noted = sql<[string, string], { field: string; payload: string }>(
    `SELECT field, payload FROM change_log WHERE object_id = ? AND partition_key = ? AND object_type = 'link'
     ORDER BY payload ->> '$.at', id`,
  ).all(id, partition)
  let state: WireState | null = null
  for (const { field, payload } of noted) {
    const given = parseJson(payload)
    if (!isObject(given)) continue
    if (field === 'delete') {
      if (state) state.exists = false
      continue
    }
    state ??= { exists: false, source: '', target: '', desk: '', type: 'context', verb: '', enabled: true }
    if (field === 'create') {
      const [source, target, desk] = [text(given.sourceWidgetId), text(given.targetWidgetId), text(given.taskId)]
      state = { ...state, exists: true, source, target, desk }
    }
    state.type = typeOf(given.type) ?? state.type
    if (typeof given.verb === 'string') state.verb = given.verb
    if (typeof given.enabled === 'boolean') state.enabled = given.enabled
  }
  return state
}

const betweenSame = (source: string, target: string) =>
  sql<[string, string], { id: string }>('SELECT id FROM widget_links WHERE source_widget_id = ? AND target_widget_id = ?').get(
    source,
    target,
  )

/** The desk on which something changed. */
function settleWire(id: string, scope: Scope): string | null {
  const own = getLink(id)
  // The wire of a desk that is none of theirs is not theirs to change.
  if (own && scopeOfRow('node', own.taskId) !== scope) return null
  const state = stateOf(id, `l:${scope}`)
  if (!state) return null
  if (!state.exists) return own && deleteLink(id) ? own.taskId : null
  if (own) return changeWire(own, state)
  const { source, target, desk } = state
  if (scopeOfRow('node', desk) !== scope || [source, target].some((widget) => scopeOfRow('widget', widget) !== scope)) return null
  // Two people drew the same wire: the same one stays everywhere.
  const same = betweenSame(source, target)
  if (same && same.id < id) return null
  if (same) deleteLink(same.id)
  const made = createLink(source, target, desk, state.type, id)
  return made && (changeWire(made, state) ?? desk)
}

function changeWire(own: WidgetLink, { type, verb, enabled }: WireState): string | null {
  if (own.type === type && own.verb === verb && own.enabled === enabled) return null
  updateLink(own.id, { type, verb, enabled })
  return own.taskId
}

/** Returns the desks that look different now. */
export function receiveWires(events: readonly ChangeLogEntry[]): string[] {
  const touched = new Map<string, Scope>()
  const desks = asSyncApply(() => {
    for (const event of events) {
      const scope = scopeOfPartition(event.partitionKey)
      if (!scope || event.objectType !== 'link') continue
      recordEvent({ ...event, partitionKey: `l:${scope}`, synced: true })
      touched.set(event.objectId, scope)
    }
    return [...touched].map(([id, scope]) => settleWire(id, scope))
  })
  markSynced(events)
  return [...new Set(desks.filter((desk) => desk !== null))]
}

/** Wires whose widgets have arrived since. */
export function settleWaitingWires(): string[] {
  const waiting = sql<[], { id: string; partition: string }>(
    `SELECT DISTINCT c.object_id AS id, c.partition_key AS partition FROM change_log c WHERE c.object_type = 'link' AND c.field = 'create'
     AND NOT EXISTS (SELECT 1 FROM widget_links w WHERE w.id = c.object_id)
     AND EXISTS (SELECT 1 FROM widgets s WHERE s.id = c.payload ->> '$.sourceWidgetId')
     AND EXISTS (SELECT 1 FROM widgets t WHERE t.id = c.payload ->> '$.targetWidgetId')`,
  ).all()
  const desks = asSyncApply(() => waiting.map(({ id, partition }) => settleWire(id, partition.slice('l:'.length))))
  return [...new Set(desks.filter((desk) => desk !== null))]
}

/** What is still to be sent, named as the service knows it. Wires that were never noted where their desk now belongs come first. */
export function unsentWires(): ChangeLogEntry[] {
  inTransaction(() => {
    const unnoted = sql<[], WidgetLink & { isOn: number | null }>(
      `SELECT l.id, l.source_widget_id AS sourceWidgetId, l.target_widget_id AS targetWidgetId, l.task_id AS taskId, l.type, l.verb, l.enabled AS isOn
       FROM widget_links l JOIN nodes n ON n.id = l.task_id
       WHERE NOT EXISTS (SELECT 1 FROM change_log c WHERE c.object_id = l.id AND c.partition_key = 'l:' || ${scopeExpression('node', 'n')})`,
    ).all()
    for (const { id, isOn, ...values } of unnoted) logWire(id, values.taskId, 'create', { ...values, enabled: isOn !== 0 })
  })
  return unsyncedEvents(1000).flatMap((event) => {
    if (event.objectType !== 'link') return event
    const partitionKey = partitionOf('l', event.partitionKey.slice('l:'.length))
    return partitionKey ? { ...event, partitionKey } : []
  })
}

/** How far the wires of one partition have been read. */
export function lastWireNumber(partitionKey: string): number {
  const scope = scopeOfPartition(partitionKey)
  if (!scope) return 0
  return sql<[string], { seq: number | null }>('SELECT max(seq) AS seq FROM change_log WHERE partition_key = ?').get(`l:${scope}`)?.seq ?? 0
}
