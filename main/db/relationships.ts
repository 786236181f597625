// Which objects belong together.

import { newId } from '../../shared/newId.ts'
import type { RelationshipEvidence } from '../../shared/records/event.ts'
import { getActiveOrgId, localActor } from './session.ts'
import { inTransaction, sql, sqlValue } from './statements.ts'

const BETWEEN = `state = 'active' AND ((source_id = ? AND target_id = ?) OR (source_id = ? AND target_id = ?))`

/** The user said that two objects belong together. A failure never fails what the user did. */
export function mirrorUserRelation(a: string, b: string, correlationId: string, excerpt: string): void {
  if (!a || !b || a === b) return
  try {
    inTransaction(() => {
      if (sqlValue(`SELECT 1 FROM relationships WHERE ${BETWEEN} LIMIT 1`).get(a, b, b, a)) return
      const evidence: RelationshipEvidence[] = [{ kind: 'event', id: correlationId, excerpt, weight: 1 }]
      const now = new Date().toISOString()
      sql(`INSERT INTO relationships (id, type, source_id, target_id, directed, state, strength, confidence, discovered_by, confirmed_by,
        evidence_json, organisation_id, created_at, updated_at) VALUES (?, 'RelatedTo', ?, ?, 0, 'active', 0.8, 1, 'user', ?, ?, ?, ?, ?)`).run(
        newId(),
        a,
        b,
        localActor(),
        JSON.stringify(evidence),
        getActiveOrgId(),
        now,
        now,
      )
    })
  } catch (error) {
    console.error('[context-engine] relation mirror failed (non-fatal):', error)
  }
}

export function unmirrorUserRelation(a: string, b: string): void {
  try {
    sql(`UPDATE relationships SET state = 'rejected', confirmed_by = ?, updated_at = ? WHERE ${BETWEEN}`).run(
      localActor(),
      new Date().toISOString(),
      a,
      b,
      b,
      a,
    )
  } catch (error) {
    console.error('[context-engine] relation mirror failed (non-fatal):', error)
  }
}

/** The other ends of an object's active relationships. */
export function relatedObjectIds(id: string): string[] {
  try {
    return sqlValue<[string, string], string>(
      `SELECT target_id FROM relationships WHERE source_id = ? AND state = 'active'
       UNION SELECT source_id FROM relationships WHERE target_id = ? AND state = 'active'`,
    ).all(id, id)
  } catch {
    return []
  }
}
