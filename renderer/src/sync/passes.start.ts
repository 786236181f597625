// When the workspace is synced, and what begins and ends with a sign-in.
import { api } from '../lib/api/index.ts'
import { showNotice } from '../lib/notice/notices.ts'
import { onRealtime } from '../lib/realtime/handlers.ts'
import { connectRealtime, useRealtimeStore } from '../lib/realtime/socket.ts'
import { onKeepLocal } from '../lib/services/keepLocal.ts'
import { scheduleChangeNotice, setChangeNoticeHandler } from '../lib/storeKit/changeNotice.ts'
import { useAccountStore } from '../lib/stores/account.ts'
import { useCapabilitiesStore } from '../lib/stores/capabilities.ts'
import { onOrgSwitch, useOrgStore } from '../lib/stores/organisations.ts'
import { usePeopleStore } from '../lib/stores/people.ts'
import { useSignInPromptStore } from '../lib/stores/signInPrompt.ts'
import { useSyncStatusStore } from '../lib/stores/syncStatus.ts'
import { syncWorkspaceOnce } from './pass.ts'
import { onWorkspaceGiven } from './workspaceQuestion.ts'

const EVERY_MS = 60_000
/** A change that is sent sooner never shows as one that waits. */
const BEHIND_AFTER_MS = 3000
const SOCKET_AGAIN_MS = 30_000
/** What passes by itself is over by then; what stays is told with its reason after three refusals. */
const REFUSED_AGAIN_MS = 4000
const MOST_REFUSALS = 3
/** A service that starts anew has its windows back sooner. */
const DOWN_AFTER_MS = 3000
const TOLD_MS = 12_000

type Timer = ReturnType<typeof setTimeout> | undefined
let behind: Timer
let refused: Timer
let down: Timer
async function sync(): Promise<void> {
  const { sessionToken } = useAccountStore.getState()
  if (!sessionToken) return
  const { consecutiveErrors: before } = useSyncStatusStore.getState()
  behind ??= setTimeout(() => useSyncStatusStore.getState().setBehind(), BEHIND_AFTER_MS)
  await syncWorkspaceOnce()
  clearTimeout(behind)
  behind = undefined
  const { state, consecutiveErrors } = useSyncStatusStore.getState()
  clearTimeout(refused)
  if (consecutiveErrors > before && consecutiveErrors < MOST_REFUSALS) refused = setTimeout(() => void sync(), REFUSED_AGAIN_MS)
  // The service can be reached: what others write need not wait until the socket tries again.
  const isSame = useAccountStore.getState().sessionToken === sessionToken
  if (isSame && state === 'ok' && useRealtimeStore.getState().state === 'closed') connectRealtime(sessionToken)
}
/** Nobody may believe that all is everywhere while the line is down. */
const followLine: Parameters<typeof useRealtimeStore.subscribe>[0] = ({ state }, before) => {
  if (state === 'open') clearTimeout(down)
  else if (before.state === 'open') down = setTimeout(() => void sync(), DOWN_AFTER_MS)
}

async function beginSession(): Promise<void> {
  await useOrgStore.getState().load()
  void useCapabilitiesStore.getState().refresh()
  void usePeopleStore.getState().load()
  await sync()
}

async function enterOrganisation(orgId: string): Promise<void> {
  await beginSession()
  const { name } = useOrgStore.getState().orgs.find(({ id }) => id === orgId) ?? {}
  if (name) showNotice({ text: `You are in “${name}” now. Its desks are in the menu of workspaces.`, icon: 'apartment' }, TOLD_MS)
}

async function endSession(): Promise<void> {
  useSyncStatusStore.getState().setDisabled()
  if (useAccountStore.getState().ended === 'by the service')
    showNotice({
      text: 'The account service has signed you out. Your work is saved on this computer.',
      icon: 'warning',
      action: { label: 'Sign in', run: () => useSignInPromptStore.getState().requestOpen() },
    })
  await useOrgStore.getState().load()
}

/** The socket says that the session is over. If the service itself does not, the socket is tried again later. */
async function checkSession(): Promise<void> {
  await useAccountStore.getState().recheck()
  setTimeout(() => {
    const { sessionToken } = useAccountStore.getState()
    if (sessionToken) connectRealtime(sessionToken)
  }, SOCKET_AGAIN_MS)
}

const toldOrNot = (accountId: string | null) =>
  void api.people.setSelf(accountId).catch((error: unknown) => console.warn('[account] the core was not told who is signed in', error))

export function startSyncPasses(): () => void {
  let token: string | null = null
  let accountId: string | null = null
  const follow = () => {
    const { sessionToken, account } = useAccountStore.getState()
    const hasOtherAccount = (account?.id ?? null) !== accountId
    accountId = account?.id ?? null
    if (hasOtherAccount) toldOrNot(accountId)
    if (sessionToken === token && !(hasOtherAccount && accountId)) return
    const hadSession = token !== null
    token = sessionToken
    if (token) void beginSession()
    else if (hadSession) void endSession()
  }
  const again = () => void sync()
  // Whoever is let into an organisation, leaves it or gets another role there is connected anew.
  const reconnected = () => void useOrgStore.getState().load().finally(sync)
  setChangeNoticeHandler(again)
  const timer = setInterval(again, EVERY_MS)
  addEventListener('online', again)
  // Bodies and rows are written by editors that tell no store.
  const written = () => scheduleChangeNotice()
  const ends = [
    useAccountStore.subscribe(follow),
    useRealtimeStore.subscribe(followLine),
    onOrgSwitch(again),
    onWorkspaceGiven(again),
    onKeepLocal(again),
    onRealtime('orgWorkspace', (orgId) => {
      // Somebody was let into an organisation that this window has not heard of.
      const isKnown = useOrgStore.getState().orgs.some(({ id }) => id === orgId)
      void (isKnown ? sync() : enterOrganisation(orgId))
    }),
    // How many are in it stands beside its name.
    onRealtime('orgPeople', () => void useOrgStore.getState().load()),
    onRealtime('sharedWorkspace', again),
    onRealtime('reconnect', reconnected),
    onRealtime('signedOut', () => void checkSession()),
    api.documents.onChanged(written),
    api.tables.onRowsChanged(written),
    api.tables.onChanged(written),
  ]
  follow()
  return () => {
    setChangeNoticeHandler(null)
    clearInterval(timer)
    for (const waiting of [behind, refused, down]) clearTimeout(waiting)
    removeEventListener('online', again)
    for (const end of ends) end()
  }
}
