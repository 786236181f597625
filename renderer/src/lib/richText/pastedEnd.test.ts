import { Editor } from '@tiptap/core'
import { expect, test } from 'vitest'
import { buildDocEditorExtensions } from './extensions.ts'

/** Moves what stands between two words to before, or behind, a third: by cutting and pasting, and by dragging. */
function move(content: string, from: string, to: string, place: string, isBehind: boolean, isDragged: boolean): string {
  const editor = new Editor({ extensions: buildDocEditorExtensions(), content: `${content}<p>Z</p>` })
  const { view } = editor
  const find = (word: string) => {
    let at = -1
    editor.state.doc.descendants((node, pos) => {
      if (node.isText && node.text?.includes(word)) at = pos + node.text.indexOf(word)
    })
    return at
  }
  const target = () => find(place) + (isBehind ? place.length : 0)
  editor.commands.setTextSelection({ from: find(from), to: find(to) })
  const { dom, slice } = view.serializeForClipboard(editor.state.selection.content())
  if (isDragged) {
    view.dragging = { slice, move: true }
    view.posAtCoords = () => ({ pos: target(), inside: -1, affinity: 1 })
    const { from: start, to: end } = editor.state.selection
    const marked = editor.state.doc.textBetween(start, end)
    view.dom.dispatchEvent(Object.assign(new Event('drop', { bubbles: true, cancelable: true }), { dataTransfer: new DataTransfer() }))
    const { selection } = editor.state
    expect(editor.state.doc.textBetween(selection.from, selection.to)).toBe(marked)
  } else {
    editor.commands.deleteSelection()
    editor.commands.setTextSelection(target())
    view.pasteHTML(dom.innerHTML)
  }
  const markup = editor.getHTML()
  editor.destroy()
  return markup
}

const LIST = '<ul><li><p>one</p></li><li><p>two</p></li><li><p>three</p></li></ul>'
test.each([
  ['<p>A</p><p>B</p><h2>C</h2>', 'B', 'C', 'A', false, '<p>B</p><p>A</p><h2>C</h2>'],
  ['<h2>A</h2><p>a</p><h3>B</h3><h2>C</h2>', 'A', 'B', 'C', false, '<h3>B</h3><h2>A</h2><p>a</p><h2>C</h2>'],
  ['<h3>A</h3><h2>B</h2><p>b</p><h2>C</h2>', 'B', 'C', 'A', false, '<h2>B</h2><p>b</p><h3>A</h3><h2>C</h2>'],
  ['<p>A</p><h2>B</h2><p>b</p><h2>C</h2>', 'B', 'C', 'A', false, '<h2>B</h2><p>b</p><p>A</p><h2>C</h2>'],
  ['<p>A</p><p>B</p><h2>C</h2>', 'B', 'C', 'A', true, '<p>AB</p><p></p><h2>C</h2>'],
  [`<p>A</p>${LIST}`, 'one', 'two', 'A', false, '<ul><li><p>one</p></li></ul><p>A</p><ul><li><p>two</p></li><li><p>three</p></li></ul>'],
  [LIST, 'one', 'two', 'three', false, '<ul><li><p>two</p></li><li><p>one</p></li><li><p>three</p></li></ul>'],
])('in %s, from %s to %s goes to %s (behind: %s)', (content, from, to, place, isBehind, moved) => {
  expect(move(content, from, to, place, isBehind, false)).toBe(`${moved}<p>Z</p>`)
  expect(move(content, from, to, place, isBehind, true)).toBe(`${moved}<p>Z</p>`)
})
