// From a panel to a message.
import type { TeamMessage } from '../../../../shared/service/messages.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { jumpToMessage, useMessagingStore } from '../store/messagingStore.ts'
import { closeChatPanel } from './panelStore.ts'

export function goToMessage(conversationId: string, message?: Pick<TeamMessage, 'id' | 'parentId'>): void {
  closeChatPanel()
  const { view, goMessages } = useViewStore.getState()
  if (view.kind !== 'messages') goMessages()
  const { activeId, openConversation } = useMessagingStore.getState()
  const land = () => message && jumpToMessage(message.id, message.parentId)
  if (activeId === conversationId) return void land()
  void openConversation(conversationId).then(land)
}
