import { Editor } from '@tiptap/core'
import { afterEach, expect, test } from 'vitest'
import { buildDocEditorExtensions } from './extensions.ts'

let editor: Editor
afterEach(() => editor.destroy())

function type(text: string) {
  for (const letter of text) {
    const { from, to } = editor.state.selection
    const insert = () => editor.state.tr.insertText(letter, from, to)
    if (!editor.view.someProp('handleTextInput', (take) => take(editor.view, from, to, letter, insert))) editor.view.dispatch(insert())
  }
}

test.each<[string, () => unknown]>([
  ['"- "', () => type('- ')],
  ['"1. "', () => type('1. ')],
  ['"- [ ] "', () => type('- [ ] ')],
  ['"> "', () => type('> ')],
  ['a button for a list', () => editor.commands.toggleBulletList()],
  ['an alignment', () => editor.commands.setTextAlign('center')],
  ['the end of a list', () => editor.chain().toggleTaskList().liftListItem('taskItem').run()],
  ['words that come elsewhere', () => editor.view.dispatch(editor.state.tr.insertText('Before ', 1))],
])('letters chosen bold on an empty line are so after %s', (_, change) => {
  editor = new Editor({ extensions: buildDocEditorExtensions(), content: '<p>First</p><p></p>' })
  editor.commands.focus('end')
  editor.commands.toggleBold()
  change()
  type('so')
  expect(editor.getHTML()).toContain('<strong>so</strong>')
})

test('the look of words that are taken back is not chosen', () => {
  editor = new Editor({ extensions: buildDocEditorExtensions(), content: '<p></p>' })
  editor.commands.insertContent('<strong>pasted</strong>')
  editor.commands.undo()
  type('so')
  expect(editor.getText()).toBe('so')
  expect(editor.getHTML()).not.toContain('<strong>')
})

test('they are not where the caret has gone since', () => {
  editor = new Editor({ extensions: buildDocEditorExtensions(), content: '<p></p><p></p>' })
  editor.chain().setTextSelection(1).toggleBold().run()
  editor.chain().setTextAlign('center').setTextSelection(3).run()
  type('so')
  expect(editor.getHTML()).not.toContain('<strong>')
})

test('a comment stays on what is typed over its words, and on nothing that is typed beside them', () => {
  const comment = (words: string) => `<span data-comment-id="c" class="zv-comment">${words}</span>`
  editor = new Editor({ extensions: buildDocEditorExtensions(), content: `<p>The ${comment('price')} is high</p>` })
  editor.commands.setTextSelection({ from: 5, to: 10 })
  type('new cost')
  expect(editor.getHTML()).toBe(`<p>The ${comment('new cost')} is high</p>`)
  editor.commands.setTextSelection(1)
  editor.commands.setTextSelection(13)
  type(', too,')
  expect(editor.getHTML()).toBe(`<p>The ${comment('new cost')}, too, is high</p>`)
})
