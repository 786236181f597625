// A meeting of those who write with each other. In a channel nobody is rung: there the link goes into the conversation by hand.
import type { TeamConversation } from '../../../../shared/service/messages.ts'
import type { PeopleCalls } from '../../lib/services/callPeople.ts'
import { accountName } from '../../lib/services/personName.ts'
import { useAccountStore } from '../../lib/stores/account.ts'
import { conversationTitle, otherMember } from '../names.ts'

export function meetIn(conversation: TeamConversation, meet: PeopleCalls['meet']): void {
  const { account } = useAccountStore.getState()
  const other = otherMember(conversation, account?.id)
  const name = conversationTitle(conversation, account?.id)
  const title = other && account ? `${accountName(account)} and ${name}` : name
  void meet({ kind: 'chat', channelId: conversation.id, title }, other && !other.hasClosed ? [other] : [])
}
