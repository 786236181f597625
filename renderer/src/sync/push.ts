// Sends what was changed here. What the service does not take stays marked and goes out again with the next pass.
import { isObject } from '../../../shared/records/common.ts'
import { type PendingDelete, type PendingUpsert, SYNC_ITEM_TYPES, type SyncItemType } from '../../../shared/sync/items.ts'
import { api } from '../lib/api/index.ts'
import { type CloudAnswer, cloudRequest } from '../lib/cloud/accountService.ts'
import type { SyncPass } from './passState.ts'
import type { SyncScope } from './scopes.ts'

const AT_A_TIME = 6
/** As many as the core hands out at once. */
const FULL = 500
/** Marked as sent in one go: each go is a write to the disk. */
const MARKED_AT_ONCE = 60
const MOST_ROUNDS = 400

type Change = PendingUpsert | PendingDelete
interface Taken {
  itemType: SyncItemType
  id: string
  rev: number
}
const isUpsert = (change: Change): change is PendingUpsert => 'body' in change

function request(change: Change, scope: SyncScope, token: string): Promise<CloudAnswer> {
  const { id, itemType, baseRev, rootId } = change
  const path = `${scope.path}/${encodeURIComponent(id)}`
  if (!isUpsert(change)) {
    const query = new URLSearchParams({ baseRev: String(baseRev), ...(rootId ? { rootId } : {}) })
    return cloudRequest('DELETE', `${path}?${query}`, token, undefined, scope.headers)
  }
  const body = {
    itemType,
    body: change.body,
    ...(baseRev ? { baseRev } : {}),
    ...(change.teamId === undefined || scope.name === 'personal' ? {} : { teamId: change.teamId }),
    ...(rootId ? { rootId } : {}),
  }
  return cloudRequest('PUT', path, token, body, scope.headers)
}

const nameOf = ({ body }: PendingUpsert): string =>
  typeof body.title === 'string' && body.title.trim() ? `“${body.title.trim().slice(0, 60)}”` : 'One item'

const revOf = (item: unknown): number => (isObject(item) && typeof item.rev === 'number' ? item.rev : 0)

/** True when the service has it now, or has told what stands against it. */
async function sendChange(change: Change, scope: SyncScope, pass: SyncPass, taken: Taken[]): Promise<boolean> {
  const { id, itemType, baseRev } = change
  const answer = await request(change, scope, pass.token)
  const { ok, status, json } = answer
  const item = json?.item
  if (status === 409 && isObject(item)) {
    pass.apart.push(...((await scope.apply([item])).apart ?? []))
    await api.workspaceSync.advanceBaseRev(itemType, id, revOf(item))
    pass.changedTypes.add(itemType)
    pass.isUnfinished = true
    return true
  }
  const isGoneThere = !isUpsert(change) && status === 404
  if (status === 403 && change.rootId) {
    pass.refusedDesks.add(change.rootId)
    return false
  }
  if (!isGoneThere && (!ok || json?.ok !== true)) {
    if (status === 413 || status === 400) await api.workspaceSync.forgetRefused(id)
    if (status === 413 && isUpsert(change)) pass.said ??= `${nameOf(change)} is too large to sync and stays on this computer.`
    pass.noteFailure(answer)
    return false
  }
  if (isUpsert(change) && !isObject(item)) return false
  taken.push({ itemType, id, rev: revOf(item) || baseRev })
  if (taken.length >= MARKED_AT_ONCE) await api.workspaceSync.markAllPushed(taken.splice(0))
  pass.hasSent = true
  if (itemType === 'file' && !isUpsert(change)) await removeBytes(id, scope, pass)
  return true
}

/** Only for a file that is gone for good: one in the trash may come back on another device. */
async function removeBytes(id: string, { filesPath, headers }: SyncScope, { token }: SyncPass): Promise<void> {
  if (!filesPath || (await api.workspaceSync.hasLocalFileBytes(id))) return
  await cloudRequest('DELETE', `${filesPath}/${encodeURIComponent(id)}`, token, undefined, headers)
}

/** Several at a time, but one type after the other: what a row belongs to goes first. */
async function sendAll(changes: readonly Change[], scope: SyncScope, pass: SyncPass): Promise<number> {
  let sent = 0
  const rest = [...changes]
  const taken: Taken[] = []
  const work = async () => {
    for (let next = rest.shift(); next && !pass.isCut; next = rest.shift()) if (await sendChange(next, scope, pass, taken)) sent++
  }
  try {
    await Promise.all(Array.from({ length: AT_A_TIME }, work))
  } finally {
    if (taken.length) await api.workspaceSync.markAllPushed(taken)
  }
  return sent
}

export async function pushScope(scope: SyncScope, pass: SyncPass): Promise<void> {
  for (let round = 0; round < MOST_ROUNDS && !pass.isCut; round++) {
    const { upserts, deletes, isPart } = await scope.pending()
    let sent = 0
    for (const type of SYNC_ITEM_TYPES)
      sent += await sendAll(
        upserts.filter(({ itemType }) => itemType === type),
        scope,
        pass,
      )
    sent += await sendAll(deletes, scope, pass)
    // What was refused would be handed out again and again.
    if (!sent || (!isPart && upserts.length + deletes.length < FULL)) return
  }
}
