// The pinned messages of a conversation.
import { formatMoment } from '../../lib/dates.ts'
import { memberName, memberOf, previewOf } from '../names.ts'
import { useMessagingStore } from '../store/messagingStore.ts'
import { goToMessage } from './goTo.ts'
import { PanelFrame, PanelRow } from './PanelFrame.tsx'

export default function PinsPanel({ conversationId }: { conversationId: string }) {
  const conversation = useMessagingStore((state) => state.conversations).find(({ id }) => id === conversationId)
  const pins = useMessagingStore((state) => state.pinsByConv[conversationId])
  return (
    <PanelFrame title="Pinned messages">
      {!pins?.length && <p>Nothing is pinned here. Point at a message and press the pin.</p>}
      {pins?.map((message) => (
        <PanelRow
          key={message.id}
          title={previewOf(message)}
          detail={`${memberName(memberOf(conversation, message.fromAccount))} · ${formatMoment(message.createdAt)}`}
          onClick={() => goToMessage(conversationId, message)}
        />
      ))}
    </PanelFrame>
  )
}
