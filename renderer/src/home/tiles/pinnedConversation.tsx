// One person or conversation, always at hand.

import { Avatar } from '../../lib/kit/Avatar.tsx'
import { Badge } from '../../lib/kit/Badge.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { Row } from '../../lib/kit/Row.tsx'
import { useAccountStore } from '../../lib/stores/account.ts'
import { usePresenceStore } from '../../lib/stores/presence.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { conversationTitle, previewOf, useMessagingStore, writeTo } from '../../messages/index.ts'
import { Empty, HomeCard } from '../cards/HomeCard.tsx'
import { chooseTarget } from '../grid/setUp.ts'
import type { TileProps } from '../types.ts'

const textOf = (value: unknown) => (typeof value === 'string' && value ? value : null)

export default function PinnedConversation({ size, config, setConfig }: TileProps) {
  const { conversations, listState, setActive } = useMessagingStore()
  const myId = useAccountStore(({ account }) => account?.id)
  const personId = textOf(config.personId)
  const handle = textOf(config.personHandle)
  const conversationId = textOf(config.conversationId)
  const isOnline = usePresenceStore(({ peers }) => personId !== null && personId in peers)
  const conversation = conversationId
    ? conversations.find(({ id }) => id === conversationId)
    : conversations.find(({ kind, members }) => kind === 'dm' && members.some(({ accountId }) => accountId === personId))
  const choose = async () => {
    const chosen = await chooseTarget('pinned-conversation')
    if (chosen) setConfig(chosen)
  }
  const open = async () => {
    if (!conversation && handle) return writeTo(handle)
    if (conversation) void setActive(conversation.id)
    useViewStore.getState().goMessages()
  }
  const name = conversation ? conversationTitle(conversation, myId) : (textOf(config.personName) ?? handle ?? 'Conversation')
  const unread = conversation?.unreadCount ?? 0
  const last = size === 'md' && conversation?.lastMessage ? previewOf(conversation.lastMessage) : ''
  const detail = last || (conversation ? (unread ? `${unread} unread` : 'All caught up') : 'Say hello')
  const isGone = conversationId !== null && !conversation && listState === 'ready'
  const isChosen = conversationId !== null || personId !== null
  return (
    <HomeCard title="Pinned conversation" icon="forum" tone="sky">
      {isGone && <Empty>This conversation is gone. Remove the widget or pin another.</Empty>}
      {!isChosen && <Empty>Somebody you talk to every day belongs here.</Empty>}
      {(isGone || !isChosen) && (
        <Button style={{ margin: 'auto auto 0 0' }} onClick={() => void choose()}>
          Choose
        </Button>
      )}
      {isChosen && !isGone && (
        <Row
          lead={<Avatar name={name} named={false} />}
          label={isOnline ? `${name} · online` : name}
          detail={detail}
          end={unread > 0 && <Badge count={unread} />}
          onClick={() => void open()}
        />
      )}
    </HomeCard>
  )
}
