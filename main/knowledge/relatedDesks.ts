// Desks that the user linked with each other. The assistant looks at them first.
import { newId } from '../../shared/newId.ts'
import { mirrorUserRelation, unmirrorUserRelation } from '../db/relationships.ts'
import { getActiveOrgId } from '../db/session.ts'
import { inTransaction, sql, sqlValue } from '../db/statements.ts'

/** Each pair is one row, the smaller id first. */
const inOrder = (a: string, b: string): [string, string] => (a < b ? [a, b] : [b, a])

export function relateNodes(a: string, b: string): void {
  if (!a || !b || a === b) return
  inTransaction(() => {
    const id = newId()
    // A pair that was linked before its desks moved to another organisation is found there again.
    sql(`INSERT INTO zv_node_relations (id, node_a, node_b, org_id, created_at) VALUES (?, ?, ?, ?, ?)
      ON CONFLICT (node_a, node_b) DO UPDATE SET org_id = excluded.org_id`).run(id, ...inOrder(a, b), getActiveOrgId(), Date.now())
    mirrorUserRelation(a, b, id, 'user linked these desks')
  })
}

export function unrelateNodes(a: string, b: string): void {
  if (!a || !b) return
  inTransaction(() => {
    sql('DELETE FROM zv_node_relations WHERE node_a = ? AND node_b = ?').run(...inOrder(a, b))
    unmirrorUserRelation(a, b)
  })
}

export function listRelatedNodeIds(nodeId: string): string[] {
  if (!nodeId) return []
  return sqlValue<string[], string>(
    `SELECT DISTINCT CASE node_a WHEN ? THEN node_b ELSE node_a END FROM zv_node_relations WHERE org_id = ? AND (node_a = ? OR node_b = ?)`,
  ).all(nodeId, getActiveOrgId(), nodeId, nodeId)
}

/** The desk itself, then what is linked to it. */
export const relatedScopeIds = (nodeId: string | null): string[] => (nodeId ? [nodeId, ...listRelatedNodeIds(nodeId)] : [])
