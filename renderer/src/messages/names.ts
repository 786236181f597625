// How people and conversations are called in the chat.
import { roomOfLink } from '../../../shared/meetings/room.ts'
import { parseBriefLink } from '../../../shared/messages/brief.ts'
import type { ConversationMember, TeamConversation, TeamMessage } from '../../../shared/service/messages.ts'
import type { OrgMember } from '../lib/cloud/orgPeople.ts'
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

const OWN_ADDRESS = /\bombrix:\/\/(?:meet|brief)[^\s<>"']+/gi
/** What an address in a message is shown as. */
export const linkName = (address: string): string =>
  roomOfLink(address) ? 'Join the meeting' : parseBriefLink(address) ? 'File this brief in Focus' : address

const WORDS: Readonly<Record<string, string>> = { image: 'Picture', gif: 'GIF', voice: 'Voice note', video: 'Film' }
/** What a message says in one line. */
export function previewOf({ body, attachment, deletedAt }: Pick<TeamMessage, 'body' | 'attachment' | 'deletedAt'>): string {
  if (deletedAt) return 'Message deleted'
  if (body) return body.replace(OWN_ADDRESS, linkName).replace(/\s+/g, ' ')
  return attachment ? (WORDS[attachment.kind] ?? attachment.label ?? attachment.name) : ''
}

/** With their addresses: one is given only to people who are in touch. */
export function peopleInTouch(conversations: readonly TeamConversation[], myId: string | undefined): OrgMember[] {
  const byId = new Map<string, OrgMember>()
  for (const { members } of conversations)
    for (const { bot, hasClosed, name: _, ...member } of members)
      if (!bot && !hasClosed && member.email && member.accountId !== myId) byId.set(member.accountId, { ...member, role: 'member' })
  return [...byId.values()]
}
