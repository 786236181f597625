// Earlier versions let other people tie their widgets to private ones by naming a file: each then wrote over the other. What the person
// has not placed there is cut loose, once.
import { PERSONAL_ORG_ID, parseTextList } from '../../shared/records/common.ts'
import { asSyncApply } from '../db/origin.ts'
import { scopeExpression } from '../db/schema/sync.ts'
import { getMeta, setMeta } from '../db/session.ts'
import { sql } from '../db/statements.ts'
import { isPlacedByPerson } from './ownPlacings.ts'
import { groupWithin, type Scope } from './scopes.ts'
import { FOREIGN_ROOTS } from './sharedDesks.ts'

const DONE = 'old_ties_cut'

export function cutOldTies(): void {
  if (getMeta(DONE)) return
  const foreign = new Set(parseTextList(getMeta(FOREIGN_ROOTS)).map((root) => `desk:${root}`))
  const tied = sql<[], { id: string; file: string; group: string; scope: Scope }>(
    `SELECT w.id, d.id AS file, w.sync_group_id AS "group", ${scopeExpression('widget', 'w')} AS scope FROM widgets w
       JOIN documents d ON d.id = substr(w.sync_group_id, 4) AND d.org_id = '${PERSONAL_ORG_ID}' AND d.shared_root_id IS NULL
     WHERE w.sync_group_id GLOB 'wf:*'`,
  ).all()
  asSyncApply(() => {
    for (const { id, file, group, scope } of tied) {
      const isOthers = scope.startsWith('org:') || foreign.has(scope)
      // Each widget has a file of its own, which nobody else names.
      if (!isOthers || file === `file-of-${id}` || isPlacedByPerson(file, scope, id)) continue
      sql('UPDATE widgets SET sync_group_id = ? WHERE id = ?').run(groupWithin(scope, group), id)
    }
  })
  setMeta(DONE, '1')
}
