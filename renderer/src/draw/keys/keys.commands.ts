/*
 * Offers the shortcuts dialog in the edit menu, opening it by setting its id on the editor.
 */
import type { DrawCommand } from '../core/commands.ts'

export const commands: readonly DrawCommand[] = [
  {
    id: 'edit.keyboardShortcuts',
    label: 'Keyboard shortcuts…',
    icon: 'keyboard',
    menu: { path: 'edit', order: 500 },
    run: (editor) => editor.set({ dialog: { id: 'keyboard-shortcuts' } }),
  },
]
