// Takes what others sent. A pull is whole or nothing: parents may come on a later page than their children.
import type { ItemPage } from '../../../shared/service/rows.ts'
import { readSyncItem, type SyncItemType } from '../../../shared/sync/items.ts'
import { orderForApply } from '../../../shared/sync/orderForApply.ts'
import { api } from '../lib/api/index.ts'
import { cloudRequest } from '../lib/cloud/accountService.ts'
import type { SyncPass } from './passState.ts'
import type { SyncScope } from './scopes.ts'

const PAGE = 500
const MOST_PAGES = 1000
/** More would hold up the core's thread. */
const ITEMS_A_CALL = 120

export interface Pulled {
  items: unknown[]
  now: number
  last: ItemPage
}

export async function pullScope({ name, path, headers }: SyncScope, since: number, pass: SyncPass): Promise<Pulled | null> {
  const items: unknown[] = []
  let cursor: string | null = null
  for (let page = 0; page < MOST_PAGES; page++) {
    const query = new URLSearchParams({ since: String(since), limit: String(PAGE), ...(cursor ? { cursor } : {}) })
    const answer = await cloudRequest('GET', `${path}?${query}`, pass.token, undefined, headers)
    const { json } = answer
    if (!answer.ok || json?.ok !== true || !Array.isArray(json.items)) {
      pass.noteFailure(answer)
      return null
    }
    const last = json as unknown as ItemPage
    items.push(...last.items)
    if (!last.more || !last.nextCursor) {
      if (last.lineage && (await api.workspaceSync.noteLineage(name, last.lineage))) pass.isUnfinished = true
      return { items, now: typeof last.now === 'number' ? last.now : since, last }
    }
    cursor = last.nextCursor
  }
  pass.failure = 'server'
  return null
}

const keyOf = ({ itemType, id }: { itemType: SyncItemType; id: string }) => `${itemType} ${id}`

export async function applyPulled(items: readonly unknown[], scope: SyncScope, pass: SyncPass): Promise<void> {
  const received = new Map<string, unknown>()
  /** A newer version may have sent them; the core counts them. */
  const unknown: unknown[] = []
  const readable = items.flatMap((item) => {
    const read = readSyncItem(item)
    if (read) received.set(keyOf(read), item)
    else unknown.push(item)
    return read ?? []
  })
  // The whole pull is put in order once; the core then gets it in pieces.
  const ordered = orderForApply(readable)
  for (let at = 0; at < ordered.length; at += ITEMS_A_CALL) {
    const piece = ordered.slice(at, at + ITEMS_A_CALL)
    const { applied, waiting, apart = [] } = await scope.apply(piece.map((item) => received.get(keyOf(item))))
    pass.applied += applied
    pass.apart.push(...apart)
    if (waiting) pass.hasWaiting = true
    if (applied) for (const { itemType } of piece) pass.changedTypes.add(itemType)
  }
  for (let at = 0; at < unknown.length; at += ITEMS_A_CALL)
    if ((await scope.apply(unknown.slice(at, at + ITEMS_A_CALL))).waiting) pass.hasWaiting = true
}
