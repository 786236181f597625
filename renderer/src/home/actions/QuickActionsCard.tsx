import { useCaptureConsoleStore } from '../../lib/services/captureConsole.ts'
import { startNewDeskFlow } from '../../lib/services/newDesk.ts'
import { startBlankDocument } from '../../lib/services/newDocument.ts'
import { hasScreen } from '../../lib/view/screen.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import type { ViewKind } from '../../lib/view/views.ts'
import { HomeCard } from '../cards/HomeCard.tsx'
import type { HomeSize } from '../types.ts'
import { type ActionTile, ActionTiles } from './ActionTiles.tsx'

const go = () => useViewStore.getState()
const ACTIONS: readonly (ActionTile & { screen: ViewKind })[] = [
  { screen: 'document', label: 'Create', tip: 'New document', icon: 'note_add', tone: 'purple', run: () => startBlankDocument('doc') },
  {
    screen: 'projects',
    label: 'Plan',
    tip: 'Plans and tasks',
    icon: 'account_tree',
    tone: 'violet',
    run: () => go().goOmbriDesk('plans'),
  },
  { screen: 'collaborations', label: 'Collaborate', tip: 'Shared work', icon: 'groups', tone: 'teal', run: () => go().goCollaborations() },
  {
    screen: 'flows',
    label: 'Automate',
    tip: 'OmbrixBrain flow',
    icon: 'neurology',
    tone: 'indigo',
    run: () => go().goZuderUvoze('flows'),
  },
]
/** Take the places of those whose screens this build does not have yet. */
const OTHERS: readonly (ActionTile & { screen?: ViewKind })[] = [
  { label: 'New desk', tip: 'An empty desk', icon: 'add_circle', tone: 'sky', run: () => startNewDeskFlow() },
  {
    label: 'New task',
    tip: 'Write down a task',
    icon: 'check_circle',
    tone: 'emerald',
    run: () => useCaptureConsoleStore.getState().openConsole(),
  },
  { screen: 'rooms', label: 'Rooms', tip: 'Every room with its desks', icon: 'meeting_room', tone: 'teal', run: () => go().goRooms() },
  {
    screen: 'attention',
    label: 'Focus',
    tip: 'Everything that needs you',
    icon: 'notifications',
    tone: 'amber',
    run: () => go().goAttention(),
  },
]

export function QuickActionsCard({ size = 'md' }: { size?: HomeSize }) {
  const ready = [...ACTIONS, ...OTHERS].filter(({ screen }) => !screen || hasScreen(screen)).slice(0, 4)
  return (
    <HomeCard title="Quick actions" icon="bolt" tone="amber">
      <ActionTiles tiles={ready} wide={size === 'md'} />
    </HomeCard>
  )
}
