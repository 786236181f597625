// Whose workspace this is: with another account nothing leaves this computer before the user says so.
import { verifyingEnds } from '../account/index.ts'
import { api } from '../lib/api/index.ts'
import { askToConfirm } from '../lib/prompt/prompts.ts'
import { personName } from '../lib/services/personName.ts'
import { createWindowStore } from '../lib/storeKit/createWindowStore.ts'
import { type CloudAccount, useAccountStore } from '../lib/stores/account.ts'

/** With whom the workspace was synced, while it is not with the one who is signed in. */
export const useOtherOwner = createWindowStore<{ otherOwner: string | null }>(() => ({ otherOwner: null }))

/** Accounts that were asked about in this sign-in: whoever says "Not now" is not asked every minute. */
const asked = new Set<string>()
const answerListeners = new Set<() => void>()
/** After a "yes". */
export function onWorkspaceGiven(run: () => void): () => void {
  answerListeners.add(run)
  return () => answerListeners.delete(run)
}

export interface WorkspaceUse {
  isOurs: boolean
  /** With whom it was synced until now. */
  otherOwner: string | null
  refused: number
}

/** The pass goes on without the workspace while the question stands. */
export async function mayUseWorkspace(account: CloudAccount): Promise<WorkspaceUse> {
  const { otherOwner, refused } = await api.workspaceSync.beginPass(account.id)
  useOtherOwner.setState({ otherOwner })
  if (otherOwner === null) await api.workspaceSync.giveWorkspaceTo(account.id, account.email)
  else if (!asked.has(account.id)) void askForWorkspace(account, otherOwner)
  return { isOurs: otherOwner === null, otherOwner, refused }
}

export async function askForWorkspace(account: CloudAccount, otherOwner: string): Promise<void> {
  asked.add(account.id)
  await verifyingEnds()
  if (useAccountStore.getState().account?.id !== account.id) return
  const agreed = await askToConfirm({
    title: `Sync this workspace with ${account.email}?`,
    body: `It was synced with ${otherOwner} until now. Nothing leaves this computer before you say yes.`,
    confirmLabel: `Sync with ${account.firstName || personName(account)}’s account`,
    cancelLabel: 'Not now',
    cancelIsDefault: true,
  })
  if (!agreed || useAccountStore.getState().account?.id !== account.id) return
  await api.workspaceSync.giveWorkspaceTo(account.id, account.email)
  for (const run of answerListeners) run()
}

/** Who signs in anew is asked anew. */
useAccountStore.subscribe(({ sessionToken }, before) => {
  if (!before.sessionToken || sessionToken) return
  asked.clear()
  useOtherOwner.setState({ otherOwner: null })
})
