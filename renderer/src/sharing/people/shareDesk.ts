// Makes a desk or room one that several people work on.
import { isObject } from '../../../../shared/records/common.ts'
import type { DeskAccess } from '../../../../shared/service/sharing.ts'
import { api } from '../../lib/api/index.ts'
import { type CloudAnswer, cloudRequest, errorTextOf } from '../../lib/cloud/accountService.ts'
import { emitSeedDeskLinks } from '../../lib/storeKit/syncEmitter.ts'
import { useAccountStore } from '../../lib/stores/account.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { syncWholeWorkspace, syncWorkspaceOnce } from '../../sync/index.ts'
import type { Invite, Permission } from './people.ts'

const PATH = '/workspace/desk/share'

function accessOf({ ok, json }: CloudAnswer): DeskAccess | null {
  const access = ok && json?.ok !== false ? json?.access : null
  return isObject(access) && Array.isArray(access.grants) && Array.isArray(access.pending) ? (access as unknown as DeskAccess) : null
}

export type SharedDesk = { ok: true; access: DeskAccess } | { ok: false; error: string }

export async function shareDeskLive(rootId: string, invites: readonly Invite[], permission: Permission = 'edit'): Promise<SharedDesk> {
  const { sessionToken } = useAccountStore.getState()
  if (!sessionToken) return { ok: false, error: 'Not signed in.' }
  try {
    const rootTitle = useNodeStore.getState().nodes.find(({ id }) => id === rootId)?.title ?? ''
    const ask = () => cloudRequest('POST', PATH, sessionToken, { rootId, invites, permission, rootTitle })
    // Who may only look from now on must not go on writing until everything here was sent.
    const isShared = (await api.workspaceSync.localSharedRoots()).includes(rootId)
    let answer = isShared ? await ask() : null
    if (!answer || answer.status === 404) {
      // The service shares only what it knows.
      await syncWholeWorkspace()
      answer = await ask()
    }
    const access = accessOf(answer)
    if (!access) {
      const fallback = answer.status ? 'Could not share the desk.' : 'Network error.'
      return { ok: false, error: errorTextOf(answer.json) ?? fallback }
    }
    // Only now: a desk that the service did not share would be neither private nor shared.
    await api.workspaceSync.stampSharedDesk(rootId)
    await useNodeStore.getState().refresh()
    void syncWorkspaceOnce()
    emitSeedDeskLinks(rootId)
    return { ok: true, access }
  } catch (error) {
    return { ok: false, error: error instanceof Error ? error.message : 'Network error.' }
  }
}

/** Null when it could not be read. A desk that nobody shares has no people. */
export async function readDeskAccess(token: string, rootId: string): Promise<DeskAccess | null> {
  return accessOf(await cloudRequest('GET', `${PATH}?rootId=${encodeURIComponent(rootId)}`, token))
}

/** Without its last person the desk is private again. */
export async function removeDeskPerson(
  token: string,
  rootId: string,
  who: { accountId: string } | { email: string },
): Promise<DeskAccess | null> {
  const access = accessOf(await cloudRequest('DELETE', `${PATH}?${new URLSearchParams({ rootId, ...who })}`, token))
  if (access && !access.grants.length && !access.pending.length) void syncWorkspaceOnce()
  return access
}
