// The user's links and what others shared with them. The service hears of everything first that makes a link work or stops it.
import type { SharedItem, ShareLink, ShareScope } from '../../../../shared/records/desk.ts'
import type { ShareRecipient } from '../../../../shared/service/sharing.ts'
import type { ShareSnapshot } from '../../../../shared/sharing/snapshot.ts'
import { api } from '../../lib/api/index.ts'
import { createWindowStore } from '../../lib/storeKit/createWindowStore.ts'
import { useAccountStore } from '../../lib/stores/account.ts'
import { type FileBlob, newShareToken, Refused, shareClient } from './shareServiceClient.ts'

export interface NewShare {
  kind: string
  entityId: string
  label: string
  scope: ShareScope
  snapshot: ShareSnapshot
  expiresAt?: number | null
  fromHandle?: string
  createdBy?: string | null
  fileBlob?: FileBlob | null
}
export interface MadeLink extends ShareLink {
  /** False: its content never arrived, so it opens nothing. */
  published: boolean
  /** Why not, as far as that is known. */
  reason?: string
}

interface ShareLinkState {
  /** Newest first. */
  outgoing: readonly ShareLink[]
  inbox: readonly SharedItem[]
  recipientsByEntity: Readonly<Record<string, readonly ShareRecipient[]>>
  loaded: boolean
  /** Taken back here while the service could not be told: these still work. */
  waitingRevokes: readonly string[]
  refresh(): Promise<void>
  refreshRecipients(): Promise<void>
  /** Ends what could not be ended before. */
  sendWaitingRevokes(): Promise<void>
  invite(token: string, email: string): Promise<{ recipient: ShareRecipient; emailDelivered: boolean }>
  createFor(share: NewShare): Promise<MadeLink>
  acceptByToken(token: string): Promise<SharedItem>
  /** False: the service could not be told, so the link still works. */
  revoke(id: string): Promise<boolean>
  setScope(id: string, scope: ShareScope, remint?: Pick<NewShare, 'snapshot' | 'fromHandle'>): Promise<void>
  /** False, as for `revoke`; the link then stays in the list. */
  remove(id: string): Promise<boolean>
}

const session = () => useAccountStore.getState().sessionToken
const text = (value: unknown, otherwise: string) => (typeof value === 'string' && value ? value : otherwise)

export const useShareLinkStore = createWindowStore<ShareLinkState>((set, get) => {
  const replace = (link: ShareLink) => set(({ outgoing }) => ({ outgoing: outgoing.map((one) => (one.id === link.id ? link : one)) }))

  async function setWaiting(token: string, isWaiting: boolean) {
    await api.shares.setRevokeWaiting(token, isWaiting)
    set(({ waitingRevokes }) => ({
      waitingRevokes: isWaiting ? [...new Set([...waitingRevokes, token])] : waitingRevokes.filter((one) => one !== token),
    }))
  }
  /** Whether the link is dead. Until then it is kept in mind, whatever becomes of this window. */
  async function end(token: string): Promise<boolean> {
    await setWaiting(token, true)
    const client = shareClient()
    if (!client) return false
    try {
      await client.revoke(token, session())
    } catch (error) {
      console.error('[sharing] a link could not be taken back yet:', error)
      return false
    }
    await setWaiting(token, false)
    return true
  }

  return {
    outgoing: [],
    inbox: [],
    recipientsByEntity: {},
    loaded: false,
    waitingRevokes: [],
    async refresh() {
      const [outgoing, inbox, waitingRevokes] = await Promise.all([api.shares.listAll(), api.shares.inbox(), api.shares.waitingRevokes()])
      set({ outgoing, inbox, waitingRevokes, loaded: true })
      void get().sendWaitingRevokes()
      void get().refreshRecipients()
    },
    async sendWaitingRevokes() {
      for (const token of get().waitingRevokes) {
        if (!(await end(token))) continue
        const link = get().outgoing.find((one) => one.token === token)
        if (!link) continue
        await api.shares.revoke(link.id)
        replace({ ...link, revoked: true })
      }
    },
    async refreshRecipients() {
      const client = shareClient()
      const token = session()
      const live = get().outgoing.filter(({ revoked }) => !revoked)
      if (!client || !token || !live.length) return set({ recipientsByEntity: {} })
      const byToken = await client.recipients(
        live.map((link) => link.token),
        token,
      )
      if (!byToken) return
      const recipientsByEntity: Record<string, ShareRecipient[]> = {}
      for (const link of live) {
        const own = recipientsByEntity[link.entityId] ?? []
        recipientsByEntity[link.entityId] = own
        for (const person of byToken[link.token] ?? []) if (!own.some(({ email }) => email === person.email)) own.push(person)
      }
      set({ recipientsByEntity })
    },
    async invite(token, email) {
      const client = shareClient()
      if (!client) throw new Error('Sharing service not configured.')
      const own = session()
      if (!own) throw new Error('Sign in to invite people by email.')
      const invited = await client.invite(token, email, own)
      await get().refreshRecipients()
      return invited
    },
    async createFor({ kind, entityId, label, scope, snapshot, expiresAt = null, fromHandle = 'anonymous', createdBy = null, fileBlob }) {
      const token = newShareToken()
      const link = await api.shares.create({ token, kind, entityId, label, scope, expiresAt, createdBy })
      const client = shareClient()
      try {
        if (!client) throw new Refused('No account service is set. Its address belongs into Settings › Account.')
        await client.mint({ token, kind, snapshot, fromHandle, scope, expiresAt, createdBy }, session())
        const own = session()
        if (fileBlob && !(own && (await client.uploadFileBlob(token, fileBlob, own)))) throw new Error('the file did not arrive')
      } catch (error) {
        console.error('[SharesStore] remote mint failed:', error)
        // It may have arrived although no answer came: then it must not stay public without a way to end it.
        if (client) void end(token)
        await api.shares.delete(link.id)
        return { ...link, published: false, reason: error instanceof Refused ? error.message : undefined }
      }
      set(({ outgoing }) => ({ outgoing: [link, ...outgoing] }))
      return { ...link, published: true }
    },
    async acceptByToken(token) {
      const client = shareClient()
      if (!client) throw new Error('Sharing service not configured.')
      const record = await client.lookup(token)
      const item = await api.shares.accept({
        token,
        kind: text(record.kind, 'task'),
        snapshot: record.snapshot,
        fromHandle: text(record.fromHandle, 'someone'),
        scope: record.scope === 'copy' ? 'copy' : 'view',
      })
      set(({ inbox }) => ({ inbox: [item, ...inbox.filter(({ id }) => id !== item.id)] }))
      return item
    },
    async revoke(id) {
      const link = get().outgoing.find((one) => one.id === id)
      if (!link || link.revoked) return true
      if (!(await end(link.token))) return false
      await api.shares.revoke(id)
      replace({ ...link, revoked: true })
      void get().refreshRecipients()
      return true
    },
    async setScope(id, scope, remint) {
      const link = get().outgoing.find((one) => one.id === id)
      const client = shareClient()
      if (link && client && remint) {
        const { token, kind, expiresAt } = link
        await client.mint(
          { token, kind, scope, expiresAt, snapshot: remint.snapshot, fromHandle: remint.fromHandle ?? 'anonymous' },
          session(),
        )
      }
      const changed = await api.shares.setScope(id, scope)
      if (changed) replace(changed)
    },
    async remove(id) {
      if (!(await get().revoke(id))) return false
      await api.shares.delete(id)
      set(({ outgoing }) => ({ outgoing: outgoing.filter((one) => one.id !== id) }))
      return true
    },
  }
})
