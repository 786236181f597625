// Opens the capture box with a message in it.
import type { WorkItem } from '../../../../shared/records/workItem.ts'
import type { ConversationMember, TeamMessage } from '../../../../shared/service/messages.ts'
import { conversationLink, parseConversationLink } from '../../../../shared/workItems/conversationLink.ts'
import { isLiveWorkItem } from '../../../../shared/workItems/items.ts'
import { useAccountStore } from '../../lib/stores/account.ts'
import { askWindow } from '../../lib/view/windowEvents.ts'
import { memberName, previewOf } from '../names.ts'

const LONGEST_TITLE = 160

export function captureMessageToFocus(message: TeamMessage, conversation: { title: string; members: readonly ConversationMember[] }): void {
  const { id, conversationId, fromAccount, parentId } = message
  const member = conversation.members.find(({ accountId }) => accountId === fromAccount)
  const isOwn = fromAccount === useAccountStore.getState().account?.id
  const sender = isOwn ? 'You' : member ? memberName(member, 'teammate') : 'Someone'
  const text = (message.body || previewOf(message)).trim()
  const line = text.replace(/\s+/g, ' ')
  askWindow('zv:command-new-work-item', {
    captureText: (line.length > LONGEST_TITLE ? `${line.slice(0, LONGEST_TITLE - 1).trimEnd()}…` : line) || `Reply to ${sender}`,
    notes: `${sender}${conversation.title === sender ? '' : ` in ${conversation.title}`}:\n${text}`,
    source: {
      sourceType: 'message',
      sourceRef: conversationId,
      intentClass: 'to_respond',
      sourceUrl: conversationLink({ conversationId, messageId: id, parentId }),
    },
  })
}

/** The open items that were made of messages, by message. */
export function itemsByMessage(items: readonly WorkItem[]): ReadonlyMap<string, WorkItem> {
  const found = new Map<string, WorkItem>()
  for (const item of items) {
    const messageId = item.sourceType === 'message' && isLiveWorkItem(item) ? parseConversationLink(item.sourceUrl)?.messageId : null
    if (messageId && !found.has(messageId)) found.set(messageId, item)
  }
  return found
}
