// The panels that lie over the messages, one at a time.
import { type ComponentType, lazy } from 'react'
import { LateDialog } from '../../lib/kit/LateDialog.tsx'
import { useMessagingStore } from '../store/messagingStore.ts'
import { type ChatPanel, useChatPanel } from './panelStore.ts'

const panels: Readonly<Record<ChatPanel, ComponentType<{ conversationId: string }>>> = {
  briefing: lazy(() => import('./BriefingPanel.tsx')),
  pulse: lazy(() => import('./PulsePanel.tsx')),
  recall: lazy(() => import('./RecallPanel.tsx')),
  schedules: lazy(() => import('./SchedulesPanel.tsx')),
  channels: lazy(() => import('./ChannelBrowser.tsx')),
  members: lazy(() => import('./MembersPanel.tsx')),
  pins: lazy(() => import('./PinsPanel.tsx')),
  search: lazy(() => import('./SearchPanel.tsx')),
  activity: lazy(() => import('./ActivityPanel.tsx')),
}

export function ChatPanels() {
  const { panel, conversationId } = useChatPanel()
  const token = useMessagingStore((state) => state.token)
  const Panel = panel && token ? panels[panel] : null
  return <LateDialog>{Panel && <Panel key={`${panel} ${conversationId}`} conversationId={conversationId ?? ''} />}</LateDialog>
}
