// The link from an item back to the chat message it came from.
const PREFIX = 'ombrix://conversation/'

export interface ConversationPlace {
  conversationId: string
  messageId: string | null
  /** The message whose thread it stands in. */
  parentId: string | null
}

export function conversationLink({ conversationId, messageId, parentId }: ConversationPlace): string {
  const parts = messageId ? [`m=${encodeURIComponent(messageId)}`, ...(parentId ? [`p=${encodeURIComponent(parentId)}`] : [])] : []
  return `${PREFIX}${encodeURIComponent(conversationId)}${parts.length ? `?${parts.join('&')}` : ''}`
}

export function parseConversationLink(link: string | null | undefined): ConversationPlace | null {
  if (!link?.startsWith(PREFIX)) return null
  const [path = '', query = ''] = link.slice(PREFIX.length).split('?', 2)
  try {
    const conversationId = decodeURIComponent(path)
    const read = (name: string) => {
      const part = query.split('&').find((one) => one.startsWith(`${name}=`))
      return part ? decodeURIComponent(part.slice(name.length + 1)) || null : null
    }
    const messageId = read('m')
    return conversationId ? { conversationId, messageId, parentId: messageId && read('p') } : null
  } catch {
    // A broken percent code.
    return null
  }
}
