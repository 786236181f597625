// Gives the attendees of a meeting access to what it is about, and notes in the core what is to be taken back afterwards.
import type { AccessAfter, EndOfAccess } from '../../../../shared/meetings/access.ts'
import type { ArtifactOrigin } from '../../../../shared/meetings/origin.ts'
import type { KeptBack, ShareSnapshot } from '../../../../shared/sharing/snapshot.ts'
import { api } from '../../lib/api/index.ts'
import { useAccountStore } from '../../lib/stores/account.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { inviteToLiveDocByEmail, isLiveOfficeKind, shareDocument } from '../../liveDocuments/index.ts'
import {
  captureDeskShareSnapshot,
  captureDocumentShareSnapshot,
  readDeskAccess,
  shareDeskLive,
  useShareLinkStore,
} from '../../sharing/index.ts'

export type AccessLevel = 'view-once' | 'collaborate'
export type AfterMeeting = EndOfAccess | 'keep'
export interface ShareResult {
  shared: number
  /** How many are invited by mail. Members find it in the application, and get none. */
  mailable: number
  /** Invitations that went out. */
  emailed: number
  failed: string[]
  /** Those who can be called into the room. */
  accountIds?: readonly string[]
  /** The copy that everybody edits together. */
  liveDocId?: string
}

const HOUR = 3_600_000
const NOBODY: ShareResult = { shared: 0, mailable: 0, emailed: 0, failed: [] }

export const readAddresses = (text: string): string[] => [
  ...new Set(
    text
      .split(/[\s,;]+/)
      .map((part) => part.trim().toLowerCase())
      .filter((part) => part.includes('@')),
  ),
]

interface Wish {
  origin: ArtifactOrigin
  addresses: readonly string[]
  level: AccessLevel
  after?: AfterMeeting
}
const remember = async (access: AccessAfter) => api.meetings.rememberAccess(access)

async function captureOf(origin: ArtifactOrigin, fromHandle: string): Promise<ShareSnapshot | null> {
  if (origin.kind !== 'desk') return captureDocumentShareSnapshot(origin.id, fromHandle)
  const desk = useNodeStore.getState().nodes.find(({ id }) => id === origin.nodeId)
  const kept: KeptBack = []
  return desk ? captureDeskShareSnapshot(desk, fromHandle, kept) : null
}

async function shareByLink({ origin, addresses, level, after = 'downgrade-view' }: Wish): Promise<ShareResult> {
  if (!addresses.length) return NOBODY
  const { account } = useAccountStore.getState()
  const fromHandle = account?.handle ?? 'anonymous'
  const snapshot = await captureOf(origin, fromHandle)
  if (!snapshot) return { ...NOBODY, failed: [...addresses] }
  const isDesk = origin.kind === 'desk'
  const link = await useShareLinkStore.getState().createFor({
    kind: isDesk ? 'folder' : 'document',
    entityId: isDesk ? origin.nodeId : origin.id,
    label: origin.title.trim() || (isDesk ? 'Desk' : 'Document'),
    scope: level === 'view-once' ? 'view' : 'copy',
    // What is only looked at in the meeting also ends when this computer can no longer end it.
    expiresAt: level === 'view-once' ? Date.now() + HOUR : null,
    createdBy: account?.handle ?? null,
    ...{ snapshot, fromHandle },
  })
  if (!link.published) return { ...NOBODY, failed: [...addresses] }
  const end = level === 'view-once' ? 'revoke' : after
  if (end !== 'keep') await remember({ kind: 'link', id: link.id, after: end, title: origin.title })
  const accountIds: string[] = []
  const result: ShareResult = { ...NOBODY, failed: [], accountIds }
  for (const address of addresses) {
    try {
      const { recipient, emailDelivered } = await useShareLinkStore.getState().invite(link.token, address)
      if (recipient.accountId) accountIds.push(recipient.accountId)
      result.shared++
      result.mailable++
      if (emailDelivered) result.emailed++
    } catch (fault) {
      console.warn('[meetings] an attendee could not be invited:', fault)
      result.failed.push(address)
    }
  }
  return result
}

async function shareDesk({ addresses, after = 'downgrade-view' }: Wish, rootId: string, title: string): Promise<ShareResult | null> {
  const { sessionToken } = useAccountStore.getState()
  const before = sessionToken ? await readDeskAccess(sessionToken, rootId) : null
  const known = new Map(before?.grants.map(({ accountId, permission }) => [accountId, permission]))
  const shared = await shareDeskLive(
    rootId,
    addresses.map((email) => ({ email, permission: 'edit' as const })),
    'edit',
  )
  if (!shared.ok) return null
  const invited = new Set(addresses)
  const grants = shared.access.grants.filter(({ email }) => email && invited.has(email.toLowerCase()))
  const pending = shared.access.pending.filter(({ email }) => invited.has(email.toLowerCase()))
  // Who worked on the desk before goes on doing so, and who could look at it still can.
  const lent = (to: (permission?: string) => boolean) => grants.flatMap(({ accountId }) => (to(known.get(accountId)) ? accountId : []))
  const [guests, viewers] = [lent((permission) => !permission), lent((permission) => permission === 'view')]
  const emails = pending.map(({ email }) => email)
  if (after !== 'keep' && guests.length + emails.length)
    await remember({ kind: 'desk', id: rootId, after, title, accountIds: guests, emails })
  if (viewers.length) await remember({ kind: 'desk', id: rootId, after: 'downgrade-view', title, accountIds: viewers, emails: [] })
  return { ...NOBODY, shared: grants.length + pending.length, accountIds: grants.map(({ accountId }) => accountId) }
}

async function shareLive(wish: Wish, origin: Exclude<ArtifactOrigin, { kind: 'desk' }>, token: string): Promise<ShareResult | null> {
  const { addresses, after = 'downgrade-view' } = wish
  const live = await shareDocument(token, origin.id)
  if (!live.ok) return null
  const { liveId } = live
  const accountIds: string[] = []
  const strangers: string[] = []
  const failed: string[] = []
  for (const address of addresses) {
    const invited = await inviteToLiveDocByEmail(token, liveId, address, 'editor')
    if (!invited.ok) failed.push(address)
    else if (invited.accountId) accountIds.push(invited.accountId)
    else strangers.push(address)
  }
  if (after !== 'keep' && accountIds.length) await remember({ kind: 'live', id: liveId, after, title: origin.title, accountIds })
  const rest = await shareByLink({ ...wish, addresses: strangers })
  return { ...rest, shared: accountIds.length + rest.shared, failed: [...failed, ...rest.failed], accountIds, liveDocId: liveId }
}

export async function shareWithAttendees(wish: Wish): Promise<ShareResult> {
  const { origin, addresses, level } = wish
  const { sessionToken } = useAccountStore.getState()
  if (!addresses.length) return NOBODY
  if (level === 'collaborate' && origin.kind === 'desk') {
    const shared = await shareDesk(wish, origin.nodeId, origin.title)
    if (shared) return shared
  }
  if (level === 'collaborate' && origin.kind !== 'desk' && sessionToken && (origin.kind === 'doc' || isLiveOfficeKind(origin.kind))) {
    const shared = await shareLive(wish, origin, sessionToken)
    if (shared) return shared
  }
  return shareByLink(wish)
}
