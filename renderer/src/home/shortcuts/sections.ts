// The places of the application that a shortcut can name.
import type { Tone } from '../../lib/kit/tones.ts'
import { hasScreen } from '../../lib/view/screen.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import type { ViewKind } from '../../lib/view/views.ts'

const go = () => useViewStore.getState()

interface HomeSection {
  id: string
  label: string
  icon: string
  tint: Tone
  screen: ViewKind
  open: () => void
}
const section = (id: string, label: string, icon: string, tint: Tone, screen: ViewKind, open: () => void): HomeSection => ({
  id,
  label,
  icon,
  tint,
  screen,
  open,
})

export const HOME_SECTIONS: readonly HomeSection[] = [
  section('rooms', 'Rooms', 'meeting_room', 'teal', 'rooms', () => go().goRooms()),
  section('desks', 'Desks', 'desk', 'sky', 'desks', () => go().goDesks()),
  section('shared', 'Shared', 'folder_shared', 'indigo', 'shared', () => go().goShared()),
  section('plans', 'Plans', 'account_tree', 'violet', 'projects', () => go().goProjects()),
  section('tasks', 'Tasks', 'checklist', 'emerald', 'all-tasks', () => go().goAllTasks()),
  section('calendar', 'Calendar', 'calendar_month', 'violet', 'calendar', () => go().goCalendar()),
  section('documents', 'Documents', 'description', 'purple', 'documents', () => go().goDocuments()),
  section('files', 'Files', 'folder', 'sky', 'files', () => go().goFiles()),
  section('vault', 'OmbrixVault', 'ombrix:vault', 'stone', 'vault', () => go().goVault()),
]

export const findHomeSection = (id: string) => HOME_SECTIONS.find((one) => one.id === id)
export const openHomeSection = (id: string) => findHomeSection(id)?.open()
export const offeredSections = () => HOME_SECTIONS.filter(({ screen }) => hasScreen(screen))
