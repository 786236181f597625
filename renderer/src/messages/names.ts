// How people and conversations are called in the chat.
import type { ConversationMember, TeamConversation, TeamMessage } from '../../../shared/service/messages.ts'
import { personName } from '../lib/services/personName.ts'

export const memberName = (member: Partial<ConversationMember> | undefined, fallback = 'Someone'): string =>
  (member && personName(member)) || fallback

export const memberOf = (conversation: TeamConversation | undefined, accountId: string): ConversationMember | undefined =>
  conversation?.members.find((member) => member.accountId === accountId)

/** The one to whom a direct conversation leads. */
export const otherMember = ({ kind, members }: TeamConversation, myId: string | undefined): ConversationMember | undefined =>
  kind === 'dm' ? members.find(({ accountId }) => accountId !== myId) : undefined

export const conversationTitle = (conversation: TeamConversation, myId: string | undefined): string =>
  conversation.kind === 'dm' ? memberName(otherMember(conversation, myId), conversation.title || 'Direct message') : conversation.title

const WORDS: Readonly<Record<string, string>> = { image: 'Picture', gif: 'GIF', voice: 'Voice note', video: 'Film' }
/** What a message says in one line. */
export function previewOf({ body, attachment, deletedAt }: Pick<TeamMessage, 'body' | 'attachment' | 'deletedAt'>): string {
  if (deletedAt) return 'Message deleted'
  if (body) return body.replace(/\s+/g, ' ')
  return attachment ? (WORDS[attachment.kind] ?? attachment.label ?? attachment.name) : ''
}
