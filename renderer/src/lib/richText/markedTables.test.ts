import { Editor } from '@tiptap/core'
import { expect, test, vi } from 'vitest'
import { buildDocEditorExtensions } from './extensions.ts'

const TABLE = '<table><tr><td><p>a</p></td><td><p>b</p></td></tr><tr><td><p>c</p></td><td><p>d</p></td></tr></table>'

test.each([
  ['ArrowDown', 1, ['Above', 'a', 'b', 'c', 'd']],
  ['ArrowUp', 'end', ['a', 'b', 'c', 'd', 'Below']],
  ['ArrowRight', 6, ['a', 'b', 'c', 'd']],
] as const)('Shift and %s take a table as a whole, with the words marked before', (key, from, marked) => {
  const editor = new Editor({ extensions: buildDocEditorExtensions(), content: `<p>Above</p>${TABLE}<p>Below</p>` })
  vi.spyOn(editor.view, 'coordsAtPos').mockReturnValue({ left: 0, right: 0, top: 0, bottom: 20 })
  editor.commands.setTextSelection(from === 'end' ? editor.state.doc.content.size - 1 : from)
  const press = new KeyboardEvent('keydown', { key, shiftKey: true })
  expect(editor.view.someProp('handleKeyDown', (take) => take(editor.view, press))).toBe(true)
  const { doc, selection } = editor.state
  expect(doc.textBetween(selection.from, selection.to, ' ').trim().split(' ')).toEqual(marked)
  editor.destroy()
})
