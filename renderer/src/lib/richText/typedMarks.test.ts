import { Editor } from '@tiptap/core'
import { expect, test } from 'vitest'
import { buildDocEditorExtensions } from './extensions.ts'

function write(text: string, isPasted: boolean): string {
  const editor = new Editor({ extensions: buildDocEditorExtensions() })
  if (isPasted) editor.view.pasteText(text, new Event('paste') as ClipboardEvent)
  else
    for (const letter of text) {
      const { from, to } = editor.state.selection
      const insert = () => editor.state.tr.insertText(letter, from, to)
      if (!editor.view.someProp('handleTextInput', (take) => take(editor.view, from, to, letter, insert))) editor.view.dispatch(insert())
    }
  const markup = editor.getHTML()
  editor.destroy()
  return markup
}

test.each([
  ['2 * 3 * 4 = 24, 5 ** 2 ** 1, a _ b _ c, ~~ x ~~, i == j == k', undefined],
  ['so 2 * 3 and *slanted* or _too_', 'so 2 * 3 and <em>slanted</em> or <em>too</em>'],
  [
    'now **two words** and __b__, ~~gone~~ ==seen==',
    'now <strong>two words</strong> and <strong>b</strong>, <s>gone</s> <mark>seen</mark>',
  ],
  ['"*"', undefined],
])('%s', (text, marked = text) => {
  expect(write(text, false)).toBe(`<p>${marked}</p>`)
  expect(write(text, true)).toBe(`<p>${marked}</p>`)
})
