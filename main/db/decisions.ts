// What was decided, on which objects that rests, and whether any of them has changed since the user last looked.
import { newId } from '../../shared/newId.ts'
import { isObject, parseJson, parseTextList } from '../../shared/records/common.ts'
import type {
  Decision,
  DecisionDraft,
  DecisionOwner,
  DecisionRisk,
  DecisionState,
  HealthSnapshot,
  HealthState,
} from '../../shared/records/event.ts'
import { getDb } from './database.ts'
import { emitObjectEvent, markReviewed } from './events.ts'
import { relatedObjectIds } from './relationships.ts'
import { getActiveOrgId, getCachedEmail, localActor } from './session.ts'
import type { Database } from './sqliteFile.ts'
import { sql, sqlValue } from './statements.ts'

interface DecisionRow {
  id: string
  title: string
  decision_statement: string
  description: string
  owner_json: string
  state: string
  related_object_ids: string
  affected_desk_ids: string
  superseded_by: string | null
  created_at: string
  updated_at: string
}
const STATES: readonly DecisionState[] = ['proposed', 'approved', 'superseded', 'cancelled']

function readOwner(text: string): DecisionOwner {
  const owner = parseJson(text)
  const read = (key: string) => (isObject(owner) && typeof owner[key] === 'string' ? owner[key] : '')
  return { kind: read('kind') || 'user', id: read('id'), displayName: read('displayName') }
}

const rowToDecision = (row: DecisionRow): Decision => ({
  id: row.id,
  title: row.title,
  decisionStatement: row.decision_statement,
  description: row.description,
  decisionOwner: readOwner(row.owner_json),
  state: STATES.find((state) => state === row.state) ?? 'proposed',
  relatedObjectIds: parseTextList(row.related_object_ids),
  affectedDeskIds: parseTextList(row.affected_desk_ids),
  supersededBy: row.superseded_by,
  createdAt: row.created_at,
  updatedAt: row.updated_at,
})

/** What was decided for a desk goes to the trash with it. */
const IS_IN_USE = `(affected_desk_ids = '[]' OR EXISTS (
  SELECT 1 FROM json_each(CASE WHEN json_valid(affected_desk_ids) THEN affected_desk_ids ELSE '[]' END) desk JOIN nodes ON nodes.id = desk.value AND nodes.trashed_at IS NULL))`

/** Oldest first. */
export function createDecisionStore(db: Database, orgId: string): { all(): Decision[] } {
  const read = db.prepare<[string], DecisionRow>(
    `SELECT * FROM decisions WHERE organisation_id = ? AND ${IS_IN_USE} ORDER BY created_at, rowid`,
  )
  return { all: () => read.all(orgId).map(rowToDecision) }
}

export function listDecisions(): Decision[] {
  return createDecisionStore(getDb(), getActiveOrgId()).all()
}

/** The decisions that rest on this object or affect it as a desk. */
export function listDecisionsForObject(objectId: string): Decision[] {
  return listDecisions().filter(({ relatedObjectIds, affectedDeskIds }) => [...relatedObjectIds, ...affectedDeskIds].includes(objectId))
}

/** Whoever decides has seen what it rests on as it is now. */
export function createDecision(draft: DecisionDraft): Decision {
  const id = newId()
  const now = new Date().toISOString()
  const owner: DecisionOwner = draft.owner ?? { kind: 'user', id: localActor(), displayName: getCachedEmail() ?? '' }
  sql(`INSERT INTO decisions (id, title, decision_statement, description, owner_json, state, related_object_ids, affected_desk_ids,
    organisation_id, created_at, updated_at) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`).run(
    id,
    draft.title,
    draft.decisionStatement || draft.title,
    draft.description ?? '',
    JSON.stringify(owner),
    draft.state === 'approved' ? 'approved' : 'proposed',
    JSON.stringify(draft.relatedObjectIds ?? []),
    JSON.stringify(draft.affectedDeskIds ?? []),
    getActiveOrgId(),
    now,
    now,
  )
  draft.relatedObjectIds?.forEach(markReviewed)
  return getDecision(id)
}

function getDecision(id: string): Decision {
  const row = sql<[string], DecisionRow>('SELECT * FROM decisions WHERE id = ?').get(id)
  if (!row) throw new Error('That decision no longer exists.')
  return rowToDecision(row)
}

export function cancelDecision(id: string): true {
  const decision = getDecision(id)
  if (decision.state === 'superseded') return true
  sql("UPDATE decisions SET state = 'superseded', superseded_by = NULL, updated_at = ? WHERE id = ?").run(new Date().toISOString(), id)
  emitObjectEvent({
    eventType: 'DecisionSuperseded',
    category: 'user',
    objectId: id,
    deskId: decision.affectedDeskIds[0] ?? null,
    changeSummary: `Superseded "${decision.title}"`,
  })
  return true
}

/** What it rests on counts as reviewed when it did before. */
export function reopenDecision(id: string, state: DecisionState): boolean {
  const wanted = state === 'approved' ? 'approved' : 'proposed'
  return (
    sql("UPDATE decisions SET state = ?, updated_at = ? WHERE id = ? AND state = 'superseded'").run(wanted, new Date().toISOString(), id)
      .changes > 0
  )
}

const isOpen = ({ state }: Decision): boolean => state !== 'superseded' && state !== 'cancelled'

export function listDecisionsWithRisk(): DecisionRisk[] {
  const open = listDecisions().filter(isOpen)
  const states = new Map<string, HealthState>()
  const isRisky = (id: string): boolean => {
    const state = states.get(id) ?? healthAmong(id, open).state
    states.set(id, state)
    return state === 'attention-required' || state === 'decision-risk'
  }
  return open.map((decision) => {
    const riskyObjectIds = decision.relatedObjectIds.filter(isRisky)
    return { decision, atRisk: riskyObjectIds.length > 0, riskyObjectIds }
  })
}

/** How much an object, or what is linked to it, has changed since the user last looked at it. */
export function getObjectHealth(objectId: string): HealthSnapshot {
  return healthAmong(objectId, listDecisions().filter(isOpen))
}

/**
 * What others, agents and other devices have done. What the user did from elsewhere, as on Home or in Files, is nothing to catch up on. At the
 * first visit there is none to count from, whatever was done to make the desk.
 */
export function getChangesSinceVisit(deskId: string): HealthSnapshot {
  const wasVisited = sqlValue<[string], number>('SELECT EXISTS (SELECT 1 FROM review_points WHERE object_id = ?)').get(deskId)
  return wasVisited ? healthAmong(deskId, listDecisions().filter(isOpen), BY_USER) : unchanged(deskId)
}
/** Agents act in the user's name, but sign. */
const BY_USER = "category = 'user' AND actor LIKE 'user:%'"

// ── how much a change matters ────────────────────────────────────────────────
const MEDIUM = 0.4
const WEIGHTS: readonly [ending: string, weight: number][] = [
  ['Deleted', 0.7],
  ['Completed', 0.4],
  ['Updated', 0.25],
]
/** They report on other events and are no change of their own. */
const REPORTS = "('ContextHealthChanged', 'MaterialityScored', 'PresenceChanged', 'DecisionSuperseded')"

const unchanged = (objectId: string): HealthSnapshot => {
  return { objectId, state: 'current', materiality: 0, changedEventCount: 0, decisionsAtRisk: [] }
}

function healthAmong(objectId: string, openDecisions: readonly Decision[], leftOut = 'false'): HealthSnapshot {
  const reviewed = sqlValue<[string], number | null>('SELECT max(seq) FROM review_points WHERE object_id = ?').get(objectId) ?? 0
  const typesSince = (id: string): string[] =>
    sqlValue<[string, number, string, number], string>(
      `SELECT event_type FROM (
         SELECT seq, event_type FROM events WHERE object_id = ? AND seq > ? AND NOT (${leftOut})
         UNION SELECT seq, event_type FROM events WHERE desk_id = ? AND seq > ? AND NOT (${leftOut}) AND NOT EXISTS (
           -- What the user has put there from elsewhere, and so has seen.
           SELECT 1 FROM review_points WHERE object_id = events.object_id AND seq >= events.seq
         )
       ) WHERE event_type NOT IN ${REPORTS}`,
    ).all(id, reviewed, id, reviewed)
  const weightOf = (type: string): number => WEIGHTS.find(([ending]) => type.endsWith(ending))?.[1] ?? 0.15
  const weights = typesSince(objectId).map(weightOf)
  for (const linked of relatedObjectIds(objectId)) weights.push(...typesSince(linked).map((type) => weightOf(type) / 2))
  const decisionsAtRisk = openDecisions.filter((decision) => decision.relatedObjectIds.includes(objectId))
  if (!weights.length) return unchanged(objectId)
  const largest = weights.reduce((a, b) => Math.max(a, b))
  const materiality = Math.min(1, largest + Math.min(0.2, (weights.length - 1) * 0.05) + (decisionsAtRisk.length ? 0.25 : 0))
  const matters = materiality >= MEDIUM
  return {
    objectId,
    state: !matters ? 'changed' : decisionsAtRisk.length ? 'decision-risk' : 'attention-required',
    materiality,
    changedEventCount: weights.length,
    decisionsAtRisk: matters ? decisionsAtRisk : [],
  }
}
