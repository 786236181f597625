// What happened in the workspace, kept for good. An event that cannot be written never fails the write it reports.
import { createHash } from 'node:crypto'
import { parseJson } from '../../shared/records/common.ts'
import type { ContextEvent, ObjectEventInput } from '../../shared/records/event.ts'
import { uuidV7 } from '../../shared/uuidV7.ts'
import { getDb } from './database.ts'
import { getActiveOrgId, localActor } from './session.ts'
import type { Database } from './sqliteFile.ts'
import { sql, sqlValue } from './statements.ts'

const LARGEST_PAYLOAD = 64 * 1024
const LARGEST_INLINE_STATE = 8 * 1024

interface EventRow {
  seq: number
  id: string
  event_type: string
  category: string
  object_id: string | null
  desk_id: string | null
  current_state: string | null
  blob: string | null
  change_summary: string | null
  recorded_at: string
  actor: string
  organisation_id: string
  correlation_id: string | null
}
const SELECT = `SELECT events.*, event_blobs.data AS blob FROM events LEFT JOIN event_blobs ON event_blobs.hash = events.state_blob`

const rowToEvent = (row: EventRow): ContextEvent => ({
  seq: row.seq,
  id: row.id,
  eventType: row.event_type,
  category: row.category === 'system' ? 'system' : 'user',
  objectId: row.object_id,
  deskId: row.desk_id,
  currentState: parseJson(row.blob ?? row.current_state),
  changeSummary: row.change_summary,
  recordedAt: row.recorded_at,
  actor: row.actor,
  organisationId: row.organisation_id,
  correlationId: row.correlation_id,
})

export interface EventStore {
  append(event: ObjectEventInput & { actor: string; organisationId: string }): ContextEvent
  /** Oldest first, after this cursor. */
  since(seq: number, limit?: number): ContextEvent[]
  /** Oldest first. */
  byObject(objectId: string): ContextEvent[]
}

export function createEventStore(db: Database): EventStore {
  const insert = db.prepare(`INSERT INTO events (id, event_type, category, object_id, desk_id, current_state, state_blob, change_summary,
    recorded_at, actor, organisation_id, correlation_id) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`)
  const keepBlob = db.prepare('INSERT OR IGNORE INTO event_blobs (hash, data, size) VALUES (?, ?, ?)')
  const announce = db.prepare('INSERT INTO event_outbox (event_id, created_at) VALUES (?, ?)')
  const readSince = db.prepare<[number, number], EventRow>(`${SELECT} WHERE seq > ? ORDER BY seq LIMIT ?`)
  const readObject = db.prepare<[string], EventRow>(`${SELECT} WHERE object_id = ? ORDER BY seq`)

  const write = db.transaction((event: Parameters<EventStore['append']>[0]): ContextEvent => {
    const state = event.currentState === undefined || event.currentState === null ? null : JSON.stringify(event.currentState)
    const size = Buffer.byteLength(state ?? '')
    if (size + Buffer.byteLength(event.changeSummary ?? '') > LARGEST_PAYLOAD) throw new Error('That event is too large to be recorded.')
    const hash = state !== null && size > LARGEST_INLINE_STATE ? createHash('sha256').update(state).digest('hex') : null
    if (hash) keepBlob.run(hash, state, size)
    const id = uuidV7()
    const now = new Date()
    const { eventType, category, objectId, deskId, changeSummary = null, actor, organisationId, correlationId = null } = event
    const recordedAt = now.toISOString()
    const { lastInsertRowid } = insert.run(
      id,
      eventType,
      category,
      objectId,
      deskId,
      hash ? null : state,
      hash,
      changeSummary,
      recordedAt,
      actor,
      organisationId,
      correlationId,
    )
    announce.run(id, now.getTime())
    return {
      seq: Number(lastInsertRowid),
      id,
      eventType,
      category,
      objectId,
      deskId,
      currentState: event.currentState ?? null,
      changeSummary,
      recordedAt,
      actor,
      organisationId,
      correlationId,
    }
  })
  return {
    append: (event) => write(event),
    since: (seq, limit = 10_000) => readSince.all(seq, limit).map(rowToEvent),
    byObject: (objectId) => readObject.all(objectId).map(rowToEvent),
  }
}

export interface ContextEngine {
  db: Database
  events: EventStore
}
const engines = new WeakMap<Database, ContextEngine>()

export function getContextEngine(): ContextEngine {
  const db = getDb()
  let engine = engines.get(db)
  if (!engine) {
    engine = { db, events: createEventStore(db) }
    engines.set(db, engine)
  }
  return engine
}

/** Records what happened to an object; a failure is logged and nothing more. */
export function emitObjectEvent(input: ObjectEventInput): void {
  try {
    const { organisationId = getActiveOrgId(), actor = localActor() } = input
    getContextEngine().events.append({ ...input, organisationId, actor })
  } catch (error) {
    console.error(`[events] ${input.eventType} was not recorded:`, error)
  }
}

interface PossibleNews {
  eventType: string
  objectId: string
  deskId: string
  at: number
}
/** Events are kept for good. Of what goes on all day one is enough until the user has looked at the object or its desk again. */
export function isNews({ at, ...news }: PossibleNews): boolean {
  const isKnown = sqlValue<[Record<string, string>], number>(
    `SELECT EXISTS (SELECT 1 FROM review_points WHERE object_id = @objectId AND reviewed_at > @at)
     OR EXISTS (SELECT 1 FROM events WHERE object_id = @objectId AND event_type = @eventType
       AND seq > coalesce((SELECT max(seq) FROM review_points WHERE object_id IN (@objectId, @deskId)), 0))`,
  )
  return isKnown.get({ ...news, at: new Date(at).toISOString() }) === 0
}

/** The user has seen this object as it is now. */
export function markReviewed(objectId: string): void {
  try {
    sql(`INSERT INTO review_points (object_id, actor, reviewed_at, seq) VALUES (?, ?, ?, coalesce((SELECT max(seq) FROM events), 0))
      ON CONFLICT (object_id, actor) DO UPDATE SET reviewed_at = excluded.reviewed_at, seq = excluded.seq`).run(
      objectId,
      localActor(),
      new Date().toISOString(),
    )
  } catch (error) {
    console.error('[events] the review was not recorded:', error)
  }
}
