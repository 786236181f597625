// Which panel lies over the messages.
import { createWindowStore } from '../../lib/storeKit/createWindowStore.ts'

export type ChatPanel = 'briefing' | 'pulse' | 'recall' | 'schedules' | 'channels' | 'members' | 'pins' | 'search' | 'activity'

interface PanelState {
  panel: ChatPanel | null
  conversationId: string | null
}
export const useChatPanel = createWindowStore<PanelState>(() => ({ panel: null, conversationId: null }))

export const openChatPanel = (panel: ChatPanel, conversationId: string | null = null): void =>
  useChatPanel.setState({ panel, conversationId })
export const closeChatPanel = (): void => useChatPanel.setState({ panel: null, conversationId: null })
