// The conversation with one person: the one there is, else a new one.
import { useViewStore } from '../../lib/view/viewStore.ts'

export async function openConversationWith(accountId: string, handle: string | null | undefined): Promise<void> {
  const { useMessagingStore, writeTo } = await import('../../messages/index.ts')
  const { conversations, setActive } = useMessagingStore.getState()
  const own = conversations.find(({ kind, members }) => kind === 'dm' && members.some((member) => member.accountId === accountId))
  if (!own && handle) return writeTo(handle)
  if (own) void setActive(own.id)
  useViewStore.getState().goMessages()
}
