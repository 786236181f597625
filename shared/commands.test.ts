import { expect, it } from 'vitest'
import { AI_TEXT_ACTIONS, resolveTextAction } from './aiTextActions.ts'
import { acceleratorFor, acceleratorOf, editableFieldItems, keysOfAccelerator, MENU, shortcutLabel, shortcutOf } from './commands.ts'

it.each([
  [['shift', 'mod', 'z'], '⇧⌘Z', 'Ctrl+Shift+Z', 'Shift+CommandOrControl+Z'],
  [['mod', 'ctrl', 'k'], '⌃⌘K', 'Ctrl+K', 'CommandOrControl+Control+K'],
  [['mod', '\\'], '⌘\\', 'Ctrl+\\', 'CommandOrControl+\\'],
  [['mod', 'minus'], '⌘−', 'Ctrl+-', 'CommandOrControl+-'],
  [['hyper', 'Enter'], '↩', 'Enter', 'hyper+Enter'],
  [['F5'], 'F5', 'F5', 'F5'],
])('writes %j for each system', (keys, mac, other, accelerator) => {
  expect([shortcutLabel(keys, 'darwin'), shortcutLabel(keys, 'linux'), acceleratorFor(keys)]).toEqual([mac, other, accelerator])
})

it.each(['Shift+CommandOrControl+z', 'CommandOrControl+plus', 'CommandOrControl++', 'F11'])('reads %s back', (text) => {
  const keys = keysOfAccelerator(text)
  expect(keysOfAccelerator(acceleratorFor(keys))).toEqual(keys)
})

it('knows where plain pasting has other keys', () => {
  expect([shortcutOf('pasteAsPlainText', 'mac'), shortcutOf('pasteAsPlainText', 'win32')]).toEqual(['⌥⇧⌘V', 'Ctrl+Shift+V'])
  expect(acceleratorOf('pasteAsPlainText', 'darwin')).toBe('Alt+Shift+CommandOrControl+V')
  expect(acceleratorOf('pasteAsPlainText', 'linux')).toBe('Shift+CommandOrControl+V')
  expect(acceleratorOf('rename', 'linux')).toBeUndefined()
  expect(Object.keys(MENU)).toHaveLength(45)
})

it('offers a text field what it can do', () => {
  const ids = (context: Parameters<typeof editableFieldItems>[0]) => editableFieldItems(context, 'linux').map((item) => item.id)
  const full = { hasSelection: true, canPaste: true, isEditable: true, assistantOffered: true }
  expect(ids(full)).toEqual(['cut', 'copy', 'paste', 'pasteAsPlainText', 'selectAll', 'askAssistAboutThis', 'saveAsSnippet'])
  const readOnly = editableFieldItems({ ...full, hasSelection: false, isEditable: false }, 'linux')
  expect(readOnly.map((item) => [item.id, item.enabled, item.hint])).toEqual([
    ['copy', false, 'Select some text first'],
    ['selectAll', true, undefined],
  ])
})

it.each<[string, string, boolean]>([
  ['tone:Formal', 'Tone Formal', false],
  ['translate:German', 'Translate to German', false],
  ['custom-language', 'Translate', true],
  ['custom', 'Custom prompt', true],
  ...AI_TEXT_ACTIONS.map((action): [string, string, boolean] => [action.id, action.label, false]),
])('reads the assistant action %s', (id, label, awaitsInput) => {
  expect(resolveTextAction(id)).toMatchObject({ label, awaitsInput })
})

it.each(['tone:Angry', 'tone:Formal:x', 'tone', 'translate:Klingon', 'custom:x', ''])('starts nothing for %j', (id) => {
  expect(resolveTextAction(id)).toBeNull()
})
