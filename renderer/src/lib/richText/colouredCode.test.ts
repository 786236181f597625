import { Editor } from '@tiptap/core'
import { expect, test } from 'vitest'
import { buildDocEditorExtensions } from './extensions.ts'

test('code keeps its colours while words are typed above it, and gets new ones when it changes', () => {
  const code = { type: 'codeBlock', attrs: { language: 'js' }, content: [{ type: 'text', text: 'const a = 1' }] }
  const content = { type: 'doc', content: [{ type: 'paragraph', content: [{ type: 'text', text: 'Words' }] }, code] }
  const editor = new Editor({ element: document.createElement('div'), extensions: buildDocEditorExtensions(), content })
  const coloured = () => [...editor.view.dom.querySelectorAll('pre [class*=hljs]')].map((one) => one.textContent)
  expect(coloured()).toEqual(['const', '1'])
  editor.view.dispatch(editor.state.tr.insertText('More ', 1))
  expect(coloured()).toEqual(['const', '1'])
  editor.commands.setTextSelection(editor.state.doc.child(0).nodeSize + 'const a = 1'.length + 1)
  editor.view.dispatch(editor.state.tr.insertText('23'))
  expect(coloured()).toEqual(['const', '123'])
  editor.commands.setTextSelection(3)
  editor.commands.toggleCodeBlock()
  expect(coloured()).toContain('const')
  editor.destroy()
})

test('a line that becomes code by what is typed before it keeps the words of its footnote', () => {
  const content = '<p>```one<sup data-footnote="two"></sup></p>'
  const editor = new Editor({ extensions: buildDocEditorExtensions(), content })
  editor.commands.setTextSelection(4)
  editor.view.someProp('handleTextInput', (take) => take(editor.view, 4, 4, ' ', () => editor.state.tr))
  expect(editor.getJSON().content?.[0]).toMatchObject({ type: 'codeBlock', content: [{ text: 'one (two)' }] })
  editor.destroy()
})
