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
