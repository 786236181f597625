// The keys that the overlay lists.
import { type CommandId, MENU, shortcutLabel, shortcutOf } from '../../../../shared/commands.ts'
import { api } from '../api/index.ts'

export interface ShortcutRow {
  keys: string
  label: string
}

const keys = (label: string, ...names: string[]): ShortcutRow => ({ keys: shortcutLabel(names, api.platform), label })
const command = (id: CommandId, label: string = MENU[id].label): ShortcutRow => ({ keys: shortcutOf(id, api.platform), label })
const onMac = api.platform === 'darwin'

export const EVERYWHERE: readonly ShortcutRow[] = [
  keys('Find anything, run anything', 'mod', 'k'),
  command('undo'),
  command('redo'),
  keys('Back', onMac ? 'mod' : 'alt', 'left'),
  keys('Forward', onMac ? 'mod' : 'alt', 'right'),
  keys('Larger interface', 'mod', 'plus'),
  keys('Smaller interface', 'mod', 'minus'),
  keys('Memory and speed by work widget', 'mod', 'shift', 'm'),
  keys('Speak instead of typing', 'mod', 'shift', 'space'),
  keys('Settings', 'mod', ','),
  command('keyboardShortcuts', 'This list'),
]

export const ON_THE_CANVAS: readonly ShortcutRow[] = [
  { keys: '← ↑ ↓ →', label: 'To the next work widget' },
  keys('Into the work widget', 'enter'),
  keys('Out of it again', 'escape'),
  command('copy'),
  command('paste'),
  command('duplicate'),
  command('delete'),
  command('selectAll'),
  command('group'),
  command('ungroup'),
  // There the system hides the application with these keys.
  ...(onMac ? [] : [keys('Fit everything into view', 'mod', 'h')]),
  keys('Reset the view', 'mod', '0'),
]
