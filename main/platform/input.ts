// Keys and editing commands that a page takes for the user's own.
import type { EditCommand, Guest } from './contract.ts'
import type { Channel } from './pipe.ts'

const keys = {
  Enter: { code: 'Enter', windowsVirtualKeyCode: 13, text: '\r' },
  Tab: { code: 'Tab', windowsVirtualKeyCode: 9 },
  Escape: { code: 'Escape', windowsVirtualKeyCode: 27 },
  Backspace: { code: 'Backspace', windowsVirtualKeyCode: 8 },
} satisfies Record<Parameters<Guest['key']>[0], object>

export async function pressKey(channel: Channel, key: keyof typeof keys): Promise<void> {
  await channel.send('Input.dispatchKeyEvent', { type: 'keyDown', key, ...keys[key] })
  await channel.send('Input.dispatchKeyEvent', { type: 'keyUp', key, ...keys[key], text: undefined })
}

// The key only carries the command: the browser runs the command, not the key.
const commands: Record<EditCommand, { command: string; key: string }> = {
  undo: { command: 'Undo', key: 'z' },
  redo: { command: 'Redo', key: 'y' },
  cut: { command: 'Cut', key: 'x' },
  copy: { command: 'Copy', key: 'c' },
  paste: { command: 'Paste', key: 'v' },
  'paste-plain': { command: 'PasteAndMatchStyle', key: 'v' },
  delete: { command: 'Delete', key: 'Delete' },
  'select-all': { command: 'SelectAll', key: 'a' },
}

export async function editKeys(channel: Channel, edit: EditCommand): Promise<void> {
  const { command, key } = commands[edit]
  const modifiers = key === 'Delete' ? 0 : process.platform === 'darwin' ? 4 : 2
  const code = key === 'Delete' ? 'Delete' : `Key${key.toUpperCase()}`
  await channel.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', key, code, modifiers, commands: [command] })
  await channel.send('Input.dispatchKeyEvent', { type: 'keyUp', key, code, modifiers })
}
