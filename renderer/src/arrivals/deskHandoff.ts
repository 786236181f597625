// A desk that was taken along from a browser: fetched once somebody is signed in, and opened as a copy of their own.
import type { DeskHandoffPending } from '../../../bridge/families/deskHandoff.ts'
import { counted } from '../../../shared/counted.ts'
import { isPersonalOrg } from '../../../shared/organisation.ts'
import { PERSONAL_ORG_ID } from '../../../shared/records/common.ts'
import { api } from '../lib/api/index.ts'
import { cloudRequest } from '../lib/cloud/accountService.ts'
import { showNotice } from '../lib/notice/notices.ts'
import { useAccountStore } from '../lib/stores/account.ts'
import { useNodeStore } from '../lib/stores/nodes.ts'
import { useOrgStore } from '../lib/stores/organisations.ts'
import { useViewStore } from '../lib/view/viewStore.ts'

export type HandoffFetchResult =
  { ok: true; title: string; bundle: string } | { ok: false; kind: 'unauthorized' | 'elsewhere' | 'gone' | 'unavailable' }

export function classifyHandoffFetch(status: number, reply: Record<string, unknown> | null): HandoffFetchResult {
  const { title, bundle, message } = reply ?? {}
  if (status === 200 && typeof bundle === 'string') return { ok: true, title: typeof title === 'string' ? title : '', bundle }
  if (status === 401 || status === 403) return { ok: false, kind: 'unauthorized' }
  if (status === 409) return { ok: false, kind: 'elsewhere' }
  const isNoRoute = typeof message === 'string' && /^Route .* not found/i.test(message)
  return { ok: false, kind: status === 410 || (status === 404 && !isNoRoute) ? 'gone' : 'unavailable' }
}

const NOTICE_MS = 9000
const PROBLEM_MS = 12_000
const SAYS = {
  gone: 'That shared desk has expired. Ask whoever sent it for a fresh link.',
  elsewhere: 'That desk was already added to a different Ombrix account.',
  unavailable: 'Your shared desk could not be fetched just now. Ombrix will try again next time you open it.',
}
const ended = (text: string) => (/[.!?]$/.test(text) ? text : `${text}.`)
const failed = (reason: string) =>
  showNotice({ text: `Your shared desk could not be added: ${ended(reason || 'unknown error')}`, icon: 'error' }, PROBLEM_MS)

/** The copy belongs to the user alone, so it lies in their personal workspace. */
async function open(rootId: string, rootKind: 'folder' | 'task'): Promise<void> {
  if (!isPersonalOrg(useOrgStore.getState().activeOrgId)) await useOrgStore.getState().setActive(PERSONAL_ORG_ID)
  await useNodeStore.getState().refresh()
  if (rootKind === 'folder') return useViewStore.getState().goRoom(rootId)
  useNodeStore.getState().setActive(rootId)
  useViewStore.getState().goTask(rootId)
}

async function adopt({ id }: DeskHandoffPending, session: string, accountId: string): Promise<void> {
  const { status, json } = await cloudRequest('GET', `/shares/handoff/${encodeURIComponent(id)}`, session)
  const fetched = classifyHandoffFetch(status, json)
  if (!fetched.ok) {
    if (fetched.kind === 'unauthorized') return
    if (fetched.kind !== 'unavailable') await api.deskHandoff.clear(id)
    showNotice({ text: SAYS[fetched.kind], icon: 'info' }, NOTICE_MS)
    return
  }
  const added = await api.deskHandoff.import(fetched.bundle, accountId)
  if (!added.ok) {
    // It would say the same at every start for a month.
    if (added.isHopeless) await api.deskHandoff.clear(id)
    return failed(added.reason)
  }
  await api.deskHandoff.clear(id)
  await open(added.rootId, added.rootKind)
  const { filesOmitted } = added
  const left = filesOmitted ? ` ${counted(filesOmitted, 'large file was', 'large files were')} too big to bring along.` : ''
  showNotice(
    { text: `“${added.title || fetched.title || 'Your desk'}” is here, with everything you added.${left}`, icon: 'check' },
    NOTICE_MS,
  )
}

/** Each arrival is tried once; one that stays pending is tried again when it arrives anew or the window starts. */
export async function followDeskHandoffs(): Promise<void> {
  let pending: DeskHandoffPending | null = null
  let tried = ''
  let isRunning = false
  const look = async () => {
    const { sessionToken, account } = useAccountStore.getState()
    const key = pending && `${pending.id}:${pending.at}`
    if (!pending || !sessionToken || !account || isRunning || key === tried) return
    tried = key ?? ''
    isRunning = true
    try {
      await adopt(pending, sessionToken, account.id)
    } catch (error) {
      failed(error instanceof Error ? error.message : String(error))
    }
    isRunning = false
    // Another may have come meanwhile.
    void look()
  }
  api.deskHandoff.onIncoming((incoming) => {
    pending = incoming
    void look()
  })
  useAccountStore.subscribe(() => void look())
  pending ??= await api.deskHandoff.pending()
  await look()
}
