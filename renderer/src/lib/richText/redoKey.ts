import { Extension } from '@tiptap/core'

/** With Caps Lock the library takes the key for the one without Shift as soon as nothing is left to redo, and takes a step back instead. */
export const redoKey = Extension.create({
  name: 'redoKey',
  priority: 1000,
  addKeyboardShortcuts: () => ({
    'Shift-Mod-z': ({ editor }) => {
      editor.commands.redo()
      return true
    },
  }),
})
