// One pass: sends what was changed here, takes what others changed, and says how it went. Passes never overlap.
import { isPersonalOrg } from '../../../shared/organisation.ts'
import type { Node } from '../../../shared/records/node.ts'
import { api } from '../lib/api/index.ts'
import { showNotice } from '../lib/notice/notices.ts'
import { isKeptLocal } from '../lib/services/keepLocal.ts'
import { letGoOfDesk, showDesks } from '../lib/services/letGoOfDesk.ts'
import { useAccountStore } from '../lib/stores/account.ts'
import { noteDeskOwners } from '../lib/stores/deskOwners.ts'
import { useOrgStore } from '../lib/stores/organisations.ts'
import { useSyncStatusStore } from '../lib/stores/syncStatus.ts'
import { carryDeskFiles, carryFileBytes } from './fileBytes.ts'
import { letGoOfLeftOrganisations } from './leftOrganisations.ts'
import { showWires } from './live/showReceived.ts'
import { SyncPass } from './passState.ts'
import { applyPulled, pullScope } from './pull.ts'
import { pushScope } from './push.ts'
import { refreshStores } from './refreshStores.ts'
import { orgScope, personalScope, type SyncScope, sharedScope } from './scopes.ts'
import { tellWrittenApart } from './tellApart.ts'
import { mayUseWorkspace, type WorkspaceUse } from './workspaceQuestion.ts'

const MOST_PASSES_IN_A_ROW = 5

let isRunning = false
let isAskedAgain = false
let inARow = 0
export const isSyncing = (): boolean => isRunning

const sentListeners = new Set<() => void>()
/** After a pass that sent something, for this person's other devices: nobody else tells them. */
export function onSent(run: () => void): () => void {
  sentListeners.add(run)
  return () => sentListeners.delete(run)
}

/** The number of rows that came. A request while a pass runs is answered by one more pass. */
export async function syncWorkspaceOnce(): Promise<number> {
  const { sessionToken, account } = useAccountStore.getState()
  const status = useSyncStatusStore.getState()
  if (!sessionToken) {
    status.setDisabled()
    return 0
  }
  // The service could not say yet whose session this is.
  if (!account) {
    status.setOffline()
    return 0
  }
  if (isRunning) {
    isAskedAgain = true
    return 0
  }
  isRunning = true
  isAskedAgain = false
  const pass = new SyncPass(sessionToken)
  try {
    // Nothing is on its way from a workspace that stays here.
    if (!isKeptLocal() || orgsToSync().length) status.setSyncing()
    await runPass(pass, account)
  } catch (error) {
    console.error('[sync] the pass failed:', error)
    status.setError('Syncing met a fault of the application. It is tried again.')
  } finally {
    isRunning = false
    inARow = pass.isUnfinished && pass.failure === 'none' ? inARow + 1 : 0
    const goesOn = inARow > 0 && (pass.hasCarried || inARow <= MOST_PASSES_IN_A_ROW)
    if (isAskedAgain || goesOn) void syncWorkspaceOnce()
  }
  return pass.applied
}

async function runPass(pass: SyncPass, account: { id: string; email: string }): Promise<void> {
  const use = await mayUseWorkspace(account)
  const { isOurs } = use
  const organisations = orgsToSync()
  await alone(pass, () => letGoOfLeftOrganisations(pass, account.id))
  for (const orgId of organisations) await alone(pass, () => syncScope(orgScope(orgId), pass))
  const takesPersonal = isOurs && !isKeptLocal()
  const own = () => syncScope(personalScope, pass)
  // On a new computer the rooms come first: a desk that its owner shares then stands in its own place.
  const isNewHere = takesPersonal && (await personalScope.readCursor()) === 0
  if (isNewHere) await alone(pass, own)
  if (isOurs) await alone(pass, () => syncSharedDesks(pass))
  if (takesPersonal && !isNewHere) await alone(pass, own)
  await sendMerged(pass)
  const takesPart = (orgId: string) => (isPersonalOrg(orgId) ? takesPersonal : organisations.includes(orgId))
  // A film may take minutes.
  await showChanged(pass)
  await alone(pass, () => carryFileBytes(takesPart, pass))
  if (isOurs) await alone(pass, () => carryDeskFiles(pass))
  await showChanged(pass)
  if (pass.apart.length) tellWrittenApart(pass.apart)
  if (pass.hasSent) for (const run of sentListeners) run()
  if (useAccountStore.getState().sessionToken !== pass.token) return
  const { refused } = pass.hasWaiting ? await api.workspaceSync.beginPass(account.id) : use
  await report(pass, { ...use, refused }, takesPersonal, organisations.length > 0)
}

async function showChanged({ changedTypes }: SyncPass): Promise<void> {
  if (!changedTypes.size) return
  const changed = new Set(changedTypes)
  changedTypes.clear()
  await refreshStores(changed)
  showWires(await api.crdt.settleWaitingWires())
}

/** The active one first. */
function orgsToSync(): string[] {
  const { orgs, activeOrgId } = useOrgStore.getState()
  const ids = orgs.filter((org) => !isPersonalOrg(org)).map(({ id }) => id)
  return ids.sort((a, b) => Number(b === activeOrgId) - Number(a === activeOrgId))
}

/** One scope that fails does not keep the others from going on. */
async function alone(pass: SyncPass, work: () => Promise<void>): Promise<void> {
  if (pass.isSignedOut) return
  try {
    await work()
  } catch (error) {
    console.error('[sync] a scope failed:', error)
    pass.failure = 'server'
    pass.said ??= 'Some of what was changed could not be read or stored on this computer.'
  }
}

/** Where both had written, the merged row goes out again at once, or the others would miss a part of it. */
async function sendMerged(pass: SyncPass): Promise<void> {
  if (pass.applied) for (const scope of pass.scopes) await alone(pass, () => pushScope(scope, pass))
}

async function syncScope(scope: SyncScope, pass: SyncPass): Promise<void> {
  pass.scopes.push(scope)
  await pushScope(scope, pass)
  const pulled = await pullScope(scope, await scope.readCursor(), pass)
  if (!pulled) return
  await applyPulled(pulled.items, scope, pass)
  await scope.writeCursor(pulled.now)
}

async function syncSharedDesks(pass: SyncPass): Promise<void> {
  let handles: Record<string, string> = {}
  const scope = sharedScope(() => handles)
  pass.scopes.push(scope)
  await pushScope(scope, pass)
  const yielded: Node[] = []
  for (const root of pass.refusedDesks) {
    const desk = await api.nodes.get(root)
    if (!(await yieldDesk(root, pass)) && desk) yielded.push(desk)
  }
  const pulled = await pullScope(scope, await scope.readCursor(), pass)
  if (!pulled) return
  const { roots, owned = [], inherited = [], begun = {}, ownerHandles = {}, ownerNames } = pulled.last
  if (ownerNames) noteDeskOwners(ownerNames)
  // Only what is someone else's may ever be removed here, and these names say which that is.
  handles = Object.fromEntries(Object.entries(ownerHandles).filter(([root]) => !owned.includes(root)))
  // It was private in between, and comes anew as a whole.
  for (const root of await api.workspaceSync.localSharedRoots())
    if (begun[root] && (await api.workspaceSync.isOfEarlierSharing(root, begun[root]))) await letGoOfDesk(root, true)
  // What somebody else began under the id of a private desk here must not take that desk along.
  for (const root of owned) if (!inherited.includes(root) && (await api.workspaceSync.adoptSharedDesk(root))) pass.isUnfinished = true
  await applyPulled(pulled.items, scope, pass)
  await scope.writeCursor(pulled.now)
  for (const desk of yielded) await tellTakenBack(desk)
  if (!Array.isArray(roots)) return
  for (const root of await api.workspaceSync.localSharedRoots()) {
    if (roots.includes(root)) continue
    await letGoOfDesk(root)
    for (const type of ['node', 'widget', 'document', 'table', 'row'] as const) pass.changedTypes.add(type)
  }
}

/** It comes again as the others have it. True when something was kept, and the user knows where. */
async function yieldDesk(root: string, pass: SyncPass): Promise<boolean> {
  const kept = await api.workspaceSync.yieldDesk(root)
  for (const type of ['node', 'widget', 'document', 'table', 'row'] as const) pass.changedTypes.add(type)
  if (kept === null) return false
  showNotice({
    text: `You may only look at “${kept || 'a shared desk'}” now. What you had written there and not sent yet is on a desk of your own.`,
    icon: 'visibility',
    action: showDesks,
  })
  return true
}

/** Its name and details are no one's own, and were written where nothing says that one may only look. */
async function tellTakenBack(mine: Node): Promise<void> {
  const now = await api.nodes.get(mine.id)
  const details = ['title', 'description', 'status', 'dueDate'] as const
  if (!now || details.every((one) => now[one] === mine[one])) return
  const text = `You may only look at “${now.title || 'a shared desk'}”: its name and details are as its owner has them again.`
  showNotice({ text, icon: 'visibility' })
}

const REJECTED = 'The server rejected a sync request.'

function noteOf({ isOurs, otherOwner, refused }: WorkspaceUse): string | null {
  if (!isOurs)
    return `This workspace was synced with ${otherOwner} and stays on this computer until you agree to sync it with your account.`
  if (isKeptLocal()) return 'Your own workspace stays on this computer: syncing is switched off in Settings › Advanced.'
  return refused ? `${refused} ${refused === 1 ? 'item needs' : 'items need'} a newer version of OmbrixDesk.` : null
}

async function report(pass: SyncPass, use: WorkspaceUse, takesPersonal: boolean, takesOthers: boolean): Promise<void> {
  const status = useSyncStatusStore.getState()
  if (pass.isSignedOut) {
    await useAccountStore.getState().recheck()
    if (!useAccountStore.getState().sessionToken) return status.setDisabled()
  }
  if (pass.failure === 'server') status.setError(pass.said ? `${REJECTED} ${pass.said}` : REJECTED)
  else if (pass.failure === 'offline') status.setOffline()
  else if (takesPersonal || takesOthers) status.setOk()
  else status.setDisabled()
  status.setNote(noteOf(use), !takesPersonal)
}
