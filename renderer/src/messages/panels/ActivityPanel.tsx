// Mentions of the user, replies to them and reactions.
import { useEffect } from 'react'
import type { ActivityItem } from '../../../../shared/service/messages.ts'
import { formatMoment } from '../../lib/dates.ts'
import { previewOf } from '../names.ts'
import { useMessagingStore } from '../store/messagingStore.ts'
import { goToMessage } from './goTo.ts'
import { PanelFrame, PanelRow } from './PanelFrame.tsx'

function happened({ kind, fromName, message }: ActivityItem): string {
  const words = previewOf(message)
  if (kind === 'mention') return `${fromName} mentioned you: ${words}`
  return kind === 'reply' ? `${fromName} replied: ${words}` : `${message.reactions.map(({ emoji }) => emoji).join(' ')} on “${words}”`
}

export default function ActivityPanel() {
  const activity = useMessagingStore((state) => state.activity)
  useEffect(() => void useMessagingStore.getState().loadActivity(), [])
  return (
    <PanelFrame title="Mentions, replies and reactions">
      {!activity.length && <p>Nothing yet. Mentions of you, replies and reactions show here.</p>}
      {activity.map((item) => (
        <PanelRow
          key={`${item.kind} ${item.message.id} ${item.at}`}
          title={happened(item)}
          detail={`${item.conversationTitle} · ${formatMoment(item.at)}`}
          onClick={() => goToMessage(item.conversationId, item.message)}
        />
      ))}
    </PanelFrame>
  )
}
