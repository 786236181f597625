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
  ['<h2>Two more</h2><p>A</p>', 'Two', ' more', 'A', false, '<h2> more</h2><p>TwoA</p>'],
  [
    `<h2>H</h2><p>a</p>${LIST}<h3>B</h3>`,
    'H',
    'two',
    'B',
    false,
    '<ul><li><p>two</p></li><li><p>three</p></li></ul><h2>H</h2><p>a</p><ul><li><p>one</p></li></ul><h3>B</h3>',
  ],
  [LIST, 'one', 'two', 'three', false, '<ul><li><p>two</p></li><li><p>one</p></li><li><p>three</p></li></ul>'],
])('in %s, from %s to %s goes to %s (behind: %s)', (content, from, to, place, isBehind, moved) => {
  expect(move(content, from, to, place, isBehind, false)).toBe(`${moved}<p>Z</p>`)
  expect(move(content, from, to, place, isBehind, true)).toBe(`${moved}<p>Z</p>`)
})

const TASKS =
  '<ul data-type="taskList"><li data-type="taskItem" data-checked="true"><p>done</p></li><li data-type="taskItem"><p>open</p></li></ul>'
const KINDS = `<h2>Head</h2><p>text</p>${TASKS}<blockquote><p>said</p></blockquote><ol><li><p>first</p><ul><li><p>inner</p></li></ul></li><li><p>second</p><ul><li><p>deep</p></li></ul></li></ol><p>last</p>`
/** Every line with what it is. */
function linesIn({ state }: Editor): string {
  const lines: string[] = []
  state.doc.descendants(({ type, isTextblock, textContent }, _, parent) => {
    if (isTextblock && textContent) lines.push(`${type.name}${parent?.attrs.checked ? ' ticked' : ''} ${textContent}`)
  })
  return lines.sort().join()
}

test('lines that are cut and put anywhere else stay lines, and what they are', () => {
  const editor = new Editor({ extensions: buildDocEditorExtensions(), content: KINDS })
  const { view, state: before } = editor
  const all = linesIn(editor)
  const lines: { start: number; end: number }[] = []
  before.doc.descendants((node, at) => {
    if (node.isTextblock) lines.push({ start: at + 1, end: at + 1 + node.content.size })
  })
  const faults: string[] = []
  for (const [index, { start: from }] of lines.entries()) {
    for (const to of [lines[index + 1]?.start, lines[index + 1]?.end, lines[index + 3]?.start]) {
      if (!to) continue
      view.updateState(before)
      editor.commands.setTextSelection({ from, to })
      const { dom } = view.serializeForClipboard(editor.state.selection.content())
      editor.commands.deleteSelection()
      const cut = editor.state
      const marked = before.doc.textBetween(from, to, '|')
      const isPlain = /^(?:text|last)/.test(marked)
      for (const place of lines.flatMap(({ start, end }) => [start, end])) {
        // Words go on in the line before them, as everywhere.
        if ((place >= from && place <= to) || (isPlain && lines.some(({ end }) => end === place))) continue
        view.updateState(cut)
        editor.commands.setTextSelection(place > to ? place - before.doc.content.size + cut.doc.content.size : place)
        view.pasteHTML(dom.innerHTML)
        editor.state.doc.check()
        if (linesIn(editor) !== all) faults.push(`${marked} at ${place}: ${editor.getHTML()}`)
      }
    }
  }
  editor.destroy()
  expect(faults).toEqual([])
})

const bullets = (...items: string[]) => `<ul>${items.map((item) => `<li><p>${item}</p></li>`).join('')}</ul>`
test.each([
  ['words of a heading go into a paragraph', '<h2>Honey</h2>', '<p>@ sells</p>', '<p>Honey^ sells</p>'],
  ['lines of plain text are an item each', 'milk\n\nbread', bullets('tea', '@'), bullets('tea', 'milk', 'bread^')],
  ['and go on in the one they stand in', 'milk\nbread', bullets('tea @', 'jam'), bullets('tea milk', 'bread^', 'jam')],
  ['items come into another list', '<ol><li>milk</li><li>bread</li></ol>', bullets('@', 'jam'), bullets('milk', 'bread^', 'jam')],
  [
    'a section parts a list',
    '<h2>Two</h2><p>b</p>',
    '<ol><li>a</li><li>@c</li></ol>',
    '<ol><li><p>a</p></li></ol><h2>Two</h2><p>b^</p><ol start="2"><li><p>c</p></li></ol>',
  ],
  ['paragraphs go on in one another', '<p>a</p><p>b</p>', '<p>x @y</p>', '<p>x a</p><p>b^y</p>'],
])('%s', (_, copied, target, expected) => {
  const editor = new Editor({ extensions: buildDocEditorExtensions(), content: `${target}<p>Z</p>` })
  const { doc } = editor.state
  let at = 0
  doc.descendants((node, pos) => {
    if (node.text?.includes('@')) at = pos + node.text.indexOf('@')
  })
  editor.commands.deleteRange({ from: at, to: at + 1 })
  editor.commands.setTextSelection(at)
  if (copied.startsWith('<')) editor.view.pasteHTML(copied)
  else editor.view.pasteText(copied)
  editor.commands.insertContent('^')
  expect(editor.getHTML()).toBe(`${expected}<p>Z</p>`)
  editor.destroy()
})

test.each([
  ['5. May', 'by @, please', '<p>by 5. May, please</p>'],
  ['- 3 °C and **snow**', 'from @ on', '<p>from - 3 °C and <strong>snow</strong> on</p>'],
  ['5. May\n6. June', '@', '<ol start="5"><li><p>May</p></li><li><p>June</p></li></ol>'],
])('what is copied as plain text keeps its number or sign among words: %s', (copied, target, expected) => {
  const editor = new Editor({ extensions: buildDocEditorExtensions(), content: `<p>${target}</p><p>Z</p>` })
  const at = target.indexOf('@') + 1
  editor.commands.deleteRange({ from: at, to: at + 1 })
  editor.commands.setTextSelection(at)
  const clipboardData = new DataTransfer()
  clipboardData.setData('text/plain', copied)
  editor.view.dom.dispatchEvent(Object.assign(new Event('paste', { bubbles: true, cancelable: true }), { clipboardData }))
  expect(editor.getHTML()).toBe(`${expected}<p>Z</p>`)
  editor.destroy()
})

test('the line of a heading that was cut with its section is one to write on', () => {
  const editor = new Editor({ extensions: buildDocEditorExtensions(), content: '<h2>A</h2><p>a</p><h2>B</h2>' })
  editor.commands.setTextSelection({ from: 1, to: 5 })
  editor.view.dom.dispatchEvent(Object.assign(new Event('cut', { bubbles: true, cancelable: true }), { clipboardData: new DataTransfer() }))
  expect(editor.getHTML()).toBe('<p></p><h2>B</h2><p></p>')
  editor.commands.undo()
  expect(editor.getHTML()).toContain('<h2>A</h2><p>a</p>')
  editor.destroy()
})

test.each([
  ['the last line', '<p>A</p><p></p>', 4, '<p>A</p>IMG<p>next</p>'],
  ['an empty line', '<p>A</p><p></p><h2>B</h2>', 4, '<p>A</p>IMG<p>next</p><h2>B</h2><p></p>'],
  ['the end of a line', '<p>A</p><h2>B</h2>', 2, '<p>A</p>IMG<p>next</p><h2>B</h2><p></p>'],
  ['the middle of a line', '<p>AB</p>', 2, '<p>A</p>IMG<p>nextB</p>'],
])('one writes on behind a picture that was pasted at %s', (_place, content, at, written) => {
  const editor = new Editor({ extensions: buildDocEditorExtensions(), content: '<img src="ombrix://asset/a">' })
  editor.commands.setNodeSelection(0)
  const { dom } = editor.view.serializeForClipboard(editor.state.selection.content())
  editor.commands.setContent(content)
  editor.commands.setTextSelection(at)
  editor.view.pasteHTML(dom.innerHTML)
  editor.view.dispatch(editor.state.tr.insertText('next'))
  expect(editor.getHTML().replace(/<img[^>]*>/, 'IMG')).toBe(written)
  editor.destroy()
})
