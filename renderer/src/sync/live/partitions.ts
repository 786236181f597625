// The names under which this window hears of edits, each a kind of thing and whose it is. They follow the organisation and the shared desks.
import { type SyncArea, scopeKey, syncAreaOn } from '../../lib/cloud/scopeKeys.ts'
import { isKeptLocal } from '../../lib/services/keepLocal.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useOrgStore } from '../../lib/stores/organisations.ts'

const KINDS: readonly [kind: string, area: SyncArea][] = [
  ['w', 'widgets'],
  ['n', 'nodes'],
  ['t', 'tables'],
  ['b', 'timeblocks'],
  ['f', 'files'],
  ['d', 'documents'],
  ['l', 'links'],
]

export function wantedPartitions(accountId: string): Set<string> {
  const kinds = KINDS.filter(([, area]) => syncAreaOn(area)).map(([kind]) => kind)
  const { activeOrgId } = useOrgStore.getState()
  const scopes = new Set([scopeKey(activeOrgId, accountId)])
  // Work items and files of one's own show in every organisation.
  scopes.add(`acct:${accountId}`)
  if (isKeptLocal()) scopes.delete(`acct:${accountId}`)
  for (const { sharedRootId } of useNodeStore.getState().nodes) if (sharedRootId) scopes.add(`desk:${sharedRootId}`)
  return new Set([...scopes].flatMap((scope) => kinds.map((kind) => `${kind}:${scope}`)))
}
