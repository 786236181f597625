import { Editor } from '@tiptap/core'
import { NodeSelection, TextSelection } from '@tiptap/pm/state'
import { expect, test } from 'vitest'
import { buildDocEditorExtensions } from '../../lib/richText/extensions.ts'
import { docSearch } from './docSearch.ts'
import { trackChanges } from './trackChanges.ts'

const PICTURE = 'data:image/gif;base64,R0lGODlhAQABAAAAACw='
const TEXT = `<h2>Head line</h2><p>some <strong>bold</strong> text<sup data-footnote="note"></sup> and more</p>
<ul data-type="taskList"><li data-type="taskItem" data-checked="true"><p>done</p></li><li data-type="taskItem"><p>open</p></li></ul>
<blockquote><p>said this</p><p>and that</p></blockquote><ol><li><p>first</p><ul><li><p>inner</p></li></ul></li><li><p>second</p></li></ol>
<table><tbody><tr><th><p>Name</p></th><th><p>Cost</p></th></tr><tr><td><p>Clay</p></td><td><p style="text-align: right">640</p></td></tr></tbody></table>
<p>line<br>break</p><pre><code>code\nhere</code></pre><hr><img src="${PICTURE}"><h3>Second</h3><p>last words</p>`
const make = (content = TEXT) => new Editor({ extensions: buildDocEditorExtensions({ more: [docSearch, trackChanges] }), content })

const key =
  (name: string, times = 1) =>
  (editor: Editor) => {
    for (let press = 0; press < times; press++) {
      const event = new KeyboardEvent('keydown', { key: name, bubbles: true, cancelable: true })
      editor.view.someProp('handleKeyDown', (run) => run(editor.view, event))
    }
  }
const type = (editor: Editor) => {
  const { from, to } = editor.state.selection
  const write = () => editor.state.tr.insertText('x', from, to)
  if (!editor.view.someProp('handleTextInput', (run) => run(editor.view, from, to, 'x', write))) editor.view.dispatch(write())
}
const paste = (editor: Editor) => editor.view.pasteHTML('<h2>h</h2><p>t</p><ul><li><p>a</p></li></ul>')
const EDITS: readonly ((editor: Editor, random: (below: number) => number) => unknown)[] = [
  type,
  key('Backspace', 3),
  key('Delete'),
  key('Enter'),
  paste,
  (editor) => editor.view.pasteText('two\nlines'),
  (editor) => editor.commands.deleteSelection(),
  (editor) => editor.commands.insertContent('rewritten'),
  (editor) => editor.commands.setImage({ src: PICTURE }),
  (editor) => editor.commands.insertTable({ rows: 2, cols: 2 }),
  (editor) => editor.commands.addRowAfter(),
  (editor) => editor.commands.deleteRow(),
  (editor) => editor.commands.addColumnBefore(),
  (editor) => editor.commands.deleteColumn(),
  (editor) => editor.commands.toggleBold(),
  (editor) => editor.commands.setSearch('e') && editor.commands.replaceAllMatches('X') && editor.commands.clearSearch(),
  (editor) => editor.commands.undo(),
  (editor) => editor.commands.redo(),
  (editor, random) => {
    const { selection, doc } = editor.state
    if (selection.empty) return
    const at = random(doc.content.size)
    editor.view.dragging = { slice: selection.content(), move: true }
    editor.view.posAtCoords = () => ({ pos: at, inside: -1, affinity: 1 })
    const dropped = Object.assign(new Event('drop', { bubbles: true, cancelable: true }), { dataTransfer: new DataTransfer() })
    editor.view.dom.dispatchEvent(dropped)
  },
]
function select(editor: Editor, random: (below: number) => number): void {
  const { doc, tr } = editor.state
  const places: number[] = []
  doc.descendants((node, at) => {
    if (node.isTextblock) places.push(at + 1, at + 1 + random(node.content.size + 1), at + 1 + node.content.size)
  })
  const from = places[random(places.length)] ?? 1
  const to = [from, from + random(9), places[random(places.length)] ?? from][random(3)] ?? from
  const end = doc.resolve(Math.min(to, doc.content.size))
  editor.view.dispatch(tr.setSelection(TextSelection.between(doc.resolve(from), end)))
}
/** Every line with words, and what it stands in. */
function linesIn({ state }: Editor): string[] {
  const lines: string[] = []
  state.doc.descendants((node, at) => {
    if (!node.content.size && !node.isAtom) return
    const around = Array.from({ length: state.doc.resolve(at).depth }, (_, depth) => state.doc.resolve(at).node(depth + 1).type.name)
    if (node.isTextblock || (node.isAtom && node.isBlock)) lines.push(`${around.join(' ')} ${node}`)
  })
  return lines
}

test('whatever is suggested, refusing all of it, or one after the other, brings back the text that was there', () => {
  const judge = make()
  const before = linesIn(judge)
  const faults: string[] = []
  for (let run = 1; run <= 120; run++) {
    let seed = run * 7919
    const random = (below: number) => {
      seed = (seed * 1103515245 + 12345) % 2147483648
      return Math.floor((seed / 2147483648) * below)
    }
    const editor = make()
    editor.commands.setSuggesting(true)
    const done: number[] = []
    for (let step = 0; step < 3; step++) {
      select(editor, random)
      done.push(random(EDITS.length))
      EDITS[done.at(-1) ?? 0]?.(editor, random)
    }
    editor.state.doc.check()
    const text = editor.getJSON()
    judge.commands.setContent(text)
    judge.commands.rejectAllChanges()
    if (linesIn(judge).join('\n') !== before.join('\n')) faults.push(`${run}: ${done}`)
    editor.destroy()
  }
  judge.destroy()
  expect(faults).toEqual([])
})

const TWO = '<p>one two</p><p>three four</p>'
test.each<[string, string, (editor: Editor) => unknown, string]>([
  [
    'a deletion from one line into the next',
    TWO,
    (editor) => editor.chain().setTextSelection({ from: 5, to: 16 }).deleteSelection().run(),
    '<p>one four</p>',
  ],
  ['words typed over it', TWO, (editor) => editor.commands.setTextSelection({ from: 5, to: 16 }) && type(editor), '<p>one xfour</p>'],
  [
    'words left out on two lines',
    '<p>one x</p><p>x two</p>',
    (editor) => editor.commands.setSearch('x') && editor.commands.replaceAllMatches(''),
    '<p>one </p><p> two</p>',
  ],
  [
    'a picture within a line',
    '<p>one two</p>',
    (editor) => editor.chain().setTextSelection(4).setImage({ src: PICTURE }).run(),
    `<p>one</p><img src="${PICTURE}"><p> two</p>`,
  ],
  [
    'a column taken away',
    '<table><tr><td>a</td><td>b</td></tr><tr><td>c</td><td>d</td></tr></table><p></p>',
    (editor) => editor.chain().setTextSelection(4).deleteColumn().run(),
    'b|d',
  ],
])('%s: accepted, it is what was meant, and refused, nothing has happened', (_, text, edit, meant) => {
  const editor = make(text)
  const before = editor.getHTML()
  editor.commands.setSuggesting(true)
  edit(editor)
  const suggested = editor.getJSON()
  editor.commands.acceptAllChanges()
  const { doc } = editor.state
  expect(meant.startsWith('<') ? editor.getHTML() : doc.textBetween(0, doc.content.size, '|').replace(/\|$/, '')).toBe(meant)
  editor.commands.undo()
  expect(editor.getJSON()).toEqual(suggested)
  editor.commands.rejectAllChanges()
  expect(editor.getHTML()).toBe(before)
  editor.destroy()
})

test('a new line is accepted with its beginning, the width of a picture is no suggestion, and another one in its place is none either', () => {
  const editor = make(`<p>one</p><img src="${PICTURE}"><p>two</p>`)
  editor.commands.setSuggesting(true)
  editor.commands.setTextSelection(4)
  key('Enter')(editor)
  type(editor)
  editor.commands.acceptChange()
  let at = -1
  editor.state.doc.descendants((node, place) => {
    if (node.type.name === 'image') at = place
  })
  editor.view.dispatch(editor.state.tr.setNodeMarkup(at, undefined, { ...editor.state.doc.nodeAt(at)?.attrs, width: 90 }))
  editor.view.dispatch(editor.state.tr.setSelection(NodeSelection.create(editor.state.doc, at)))
  editor.commands.setImage({ src: `${PICTURE}=` })
  editor.commands.rejectAllChanges()
  expect(editor.getHTML()).toBe(`<p>one</p><p>x</p><img src="${PICTURE}" width="90"><p>two</p>`)
  editor.destroy()
})
