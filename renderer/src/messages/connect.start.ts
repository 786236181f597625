// Team chat runs while somebody is signed in, and does for others what only it can do.

import { isPersonalOrg } from '../../../shared/organisation.ts'
import type { TeamConversation } from '../../../shared/service/messages.ts'
import { typeIntoNext } from '../lib/earlyKeys.ts'
import { tellAppBadge } from '../lib/services/appBadges.ts'
import { provideAssistantHands } from '../lib/services/assistantHands.ts'
import { deskActions, provideDeskAction } from '../lib/services/deskActions.ts'
import { tellInvitedPeople, tellPeopleInTouch } from '../lib/services/invitedPeople.ts'
import { provideObjectChat } from '../lib/services/objectChat.ts'
import { useAccountStore } from '../lib/stores/account.ts'
import { onDocumentRemoved } from '../lib/stores/documents.ts'
import { onNodeChange } from '../lib/stores/nodeChanges.ts'
import { useOrgStore } from '../lib/stores/organisations.ts'
import { useViewStore } from '../lib/view/viewStore.ts'
import { peopleInTouch } from './names.ts'
import { useMessagingStore } from './store/messagingStore.ts'
import { writeAbout } from './writeTo.ts'

export function connectChat(): void {
  const follow = () => {
    const { sessionToken } = useAccountStore.getState()
    const { token, connect, disconnect } = useMessagingStore.getState()
    if (sessionToken) void connect(sessionToken)
    else if (token) disconnect()
  }
  follow()
  useAccountStore.subscribe(follow)
  useMessagingStore.subscribe(({ unreadTotal }) => tellAppBadge('chat', unreadTotal))
}

export function answerChatRequests(): void {
  addEventListener('zv:open-conversation', ({ detail }) => {
    const { conversationId, messageId, parentId } = detail
    const { openConversation, landOn } = useMessagingStore.getState()
    void openConversation(conversationId).then(() => landOn(messageId, parentId))
  })
  provideAssistantHands({
    draftMessage(conversationId, text) {
      const { conversations, setPendingDraft, openConversation } = useMessagingStore.getState()
      if (!conversations.some(({ id }) => id === conversationId)) return false
      setPendingDraft({ conversationId, text })
      useViewStore.getState().goMessages()
      void openConversation(conversationId)
      return true
    },
  })
}

/** A desk shows who belongs to it, and has a conversation of its own. */
export function offerDeskChat(): void {
  const tell = () => {
    const { conversations } = useMessagingStore.getState()
    tellInvitedPeople(
      conversations.flatMap(({ objectKind, objectId, members }) =>
        objectKind && objectId ? [{ kind: objectKind, id: objectId, people: members.filter(({ bot }) => !bot) }] : [],
      ),
    )
    tellPeopleInTouch(peopleInTouch(conversations, useAccountStore.getState().account?.id))
  }
  let known = useMessagingStore.getState().conversations
  useMessagingStore.subscribe(({ conversations }) => {
    if (conversations === known) return
    known = conversations
    tell()
  })
  tell()
  const follow = () => {
    const isSignedIn = useAccountStore.getState().sessionToken !== null
    if (isSignedIn === (deskActions().chat !== undefined)) return
    // The service is asked first, and who opens a chat writes at once.
    const run = (deskId: string) => typeIntoNext(async () => (await import('./room/pinToDesk.ts')).showDeskChat(deskId))
    provideDeskAction('chat', isSignedIn ? { run } : null)
    provideObjectChat(isSignedIn ? writeAbout : null)
  }
  follow()
  useAccountStore.subscribe(follow)
}

/** A room, desk or document that is gone needs no conversation. What comes back has it again, for all who were in it. */
export function archiveChatsOfDeleted(): void {
  const away = new Map<string, { conversation: TeamConversation; isArchived: Promise<void> }>()
  const archive = (kinds: readonly string[], ids: readonly string[]) => {
    const { conversations, archiveObjectChannel } = useMessagingStore.getState()
    for (const conversation of conversations) {
      const { objectKind, objectId } = conversation
      if (!objectKind || !objectId || !kinds.includes(objectKind) || !ids.includes(objectId)) continue
      away.set(objectId, { conversation, isArchived: archiveObjectChannel(objectKind, objectId) })
    }
  }
  const bringBack = async (id: string) => {
    const { conversation, isArchived } = away.get(id) ?? {}
    away.delete(id)
    await isArchived
    const { activeOrgId } = useOrgStore.getState()
    // Asked for from another organisation it would be a new one.
    if (!conversation?.objectKind || conversation.orgId !== (isPersonalOrg(activeOrgId) ? null : activeOrgId)) return
    await useMessagingStore.getState().resolveObjectChannel(conversation.objectKind, id, conversation.title)
  }
  onDocumentRemoved((id, isBack) => (isBack ? void bringBack(id) : archive(['document'], [id])))
  onNodeChange((change) => {
    if (change.type === 'removed') archive(['desk', 'room'], change.ids)
    if (change.type === 'restored') for (const id of change.ids) void bringBack(id)
  })
}
