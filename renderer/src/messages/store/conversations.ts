// What can be done with conversations and the people in them.
import { isPersonalOrg } from '../../../../shared/organisation.ts'
import { answerInvitation } from '../../lib/cloud/organisations.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { keepUnchanged } from '../../lib/storeKit/keepUnchanged.ts'
import { useOrgStore } from '../../lib/stores/organisations.ts'
import { openWhenMade } from './openWhenMade.ts'
import { askChat, chatResult } from './requests.ts'
import type { Get, MessagingActions, Set as SetState } from './state.ts'

type Actions = Pick<
  MessagingActions,
  | 'refreshConversations'
  | 'refreshInbox'
  | 'startDm'
  | 'browseChannels'
  | 'createChannel'
  | 'joinChannel'
  | 'resolveObjectChannel'
  | 'archiveObjectChannel'
  | 'setNotif'
  | 'addMemberByHandle'
  | 'removeMember'
  | 'setVisibility'
  | 'inviteContact'
  | 'acceptContactRequest'
  | 'declineContactRequest'
  | 'answerOrgInvitation'
>

/** Nobody has a longer one, and the service would refuse it in words of its own. */
const LONGEST_HANDLE = 40

export function conversationActions(set: SetState, get: Get): Actions {
  let running: Promise<void> | null = null
  let isOutdated = false

  async function list(): Promise<void> {
    const { token } = get()
    if (!token) return
    const conversations = await chatResult(token, 'listConversations', {})
    if (get().token !== token) return
    if (!conversations) return set(({ listState }) => ({ listState: listState === 'ready' ? 'ready' : 'failed' }))
    const unreadTotal = conversations.reduce((sum, { unreadCount }) => sum + unreadCount, 0)
    set((state) => ({ conversations: keepUnchanged([...state.conversations], conversations), unreadTotal, listState: 'ready' }))
    void get().refreshInbox()
  }
  /** A burst of messages reads the list once, and once more afterwards. */
  async function refresh(): Promise<void> {
    if (running) {
      isOutdated = true
      return running
    }
    running = (async () => {
      do {
        isOutdated = false
        await list()
      } while (isOutdated)
    })().finally(() => {
      running = null
    })
    return running
  }
  async function change(work: (token: string) => Promise<unknown>): Promise<void> {
    const { token } = get()
    if (!token) return
    await work(token)
    await refresh()
  }

  return {
    refreshConversations: refresh,
    async refreshInbox() {
      const { token } = get()
      const inbox = token ? await chatResult(token, 'inbox', {}) : null
      if (inbox && get().token === token) set({ inboxItems: inbox.items })
    },
    async startDm(handle) {
      const { token } = get()
      if (!token) return { ok: false, error: 'Sign in to send messages.' }
      const wanted = handle.trim().replace(/^@/, '')
      const known =
        wanted.length > LONGEST_HANDLE ? { ok: true as const, result: false } : await askChat(token, 'handleExists', { handle: wanted })
      if (known.ok && !known.result) return { ok: false, error: 'No user with that handle.' }
      const made = known.ok ? await askChat(token, 'startDirectMessage', { handle: wanted }) : known
      if (!made.ok || typeof made.result !== 'string') {
        return { ok: false, error: made.ok ? 'Could not start the conversation.' : `Could not start the conversation. ${made.error}` }
      }
      await refresh()
      return { ok: true, id: made.result }
    },
    async browseChannels(orgId) {
      const { token } = get()
      return (token && (await chatResult(token, 'browseChannels', { orgId }))) || []
    },
    async createChannel(orgId, name) {
      const { token } = get()
      if (!token) return { ok: false, error: 'Not signed in.' }
      if (!name.trim()) return { ok: false, error: 'A channel needs a name.' }
      const open = openWhenMade(get)
      const id = await chatResult(token, 'createChannel', { orgId, name: name.trim() })
      if (!id) return { ok: false, error: 'Could not create the channel.' }
      await refresh()
      await open(id)
      return { ok: true, id }
    },
    async joinChannel(channelId) {
      const { token } = get()
      const open = openWhenMade(get)
      if (!token || !(await chatResult(token, 'joinChannel', { channelId }))) return
      await refresh()
      await open(channelId)
    },
    async resolveObjectChannel(objectKind, objectId, title, memberIds = []) {
      const { token } = get()
      const { activeOrgId } = useOrgStore.getState()
      const orgId = isPersonalOrg(activeOrgId) ? null : activeOrgId
      const id = token && (await chatResult(token, 'objectChannel', { objectKind, objectId, orgId, memberIds: [...memberIds], title }))
      if (id) void refresh()
      return id
    },
    archiveObjectChannel: (objectKind, objectId) => change((token) => chatResult(token, 'archiveObjectChannel', { objectKind, objectId })),
    setNotif: (conversationId, level) => change((token) => chatResult(token, 'notificationLevel', { conversationId, level })),
    async addMemberByHandle(conversationId, handle) {
      const { token } = get()
      if (!token) return { ok: false, error: 'Not signed in.' }
      const answer = await askChat(token, 'addMember', { conversationId, handle: handle.trim().replace(/^@/, '') })
      if (!answer.ok) return { ok: false, error: answer.error }
      if (!answer.result.ok) return { ok: false, error: answer.result.error ?? 'Could not add that person.' }
      await refresh()
      return { ok: true }
    },
    removeMember: (conversationId, accountId) => change((token) => chatResult(token, 'removeMember', { conversationId, accountId })),
    setVisibility: (conversationId, visibility) => change((token) => chatResult(token, 'visibility', { conversationId, visibility })),
    async inviteContact(email) {
      const { token } = get()
      if (!token) return { ok: false, error: 'Sign in first.' }
      const answer = await askChat(token, 'inviteContact', { email: email.trim().toLowerCase() })
      const { status, error } = answer.ok ? answer.result : { status: undefined, error: answer.error }
      if (!status) return { ok: false, error: error ?? 'Could not send the invite.' }
      await get().refreshInbox()
      return { ok: true, status }
    },
    async acceptContactRequest(requestId) {
      const { token } = get()
      const open = openWhenMade(get)
      const id = token && (await chatResult(token, 'acceptContactRequest', { requestId }))
      await refresh()
      if (id) await open(id)
    },
    async declineContactRequest(requestId) {
      const { token } = get()
      if (token) await chatResult(token, 'declineContactRequest', { requestId })
      await get().refreshInbox()
    },
    async answerOrgInvitation(orgId, isWelcome) {
      const { token } = get()
      const answered = token && (await answerInvitation(token, orgId, isWelcome))
      if (answered && !answered.ok) showNotice({ text: answered.error, icon: 'error' }, 8000)
      await get().refreshInbox()
    },
  }
}
