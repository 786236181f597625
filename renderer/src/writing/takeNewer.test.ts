import { Editor, type JSONContent } from '@tiptap/core'
import { expect, test } from 'vitest'
import { textToPage } from '../../../shared/markdown/pageText.ts'
import { buildDocEditorExtensions } from '../lib/richText/extensions.ts'
import { takeNewer } from './takeNewer.ts'
import { treeOfDoc } from './textBody.ts'

const rule: JSONContent = { type: 'horizontalRule' }

test.each([
  ['words', []],
  // The editor adds a line behind it.
  ['a rule at the end', [rule]],
])('another text takes the whole place of %s, and goes again', async (_, end) => {
  const editor = new Editor({
    extensions: buildDocEditorExtensions(),
    content: { type: 'doc', content: [...(textToPage('One\nTwo').content ?? []), ...end] },
  })
  const own = { type: 'doc', content: [...(treeOfDoc(editor.state.doc).content ?? []).slice(0, 2), ...end] }
  const theirs = textToPage('Doors at 11')
  await takeNewer(editor, { shown: own, body: theirs })
  expect(editor.getText().trim()).toBe('Doors at 11')
  await takeNewer(editor, { shown: theirs, body: own })
  expect(editor.getText({ blockSeparator: '|' })).toMatch(/^One\|Two\|*$/)
  editor.destroy()
})

test('what was typed since stands beside what another hand wrote at the same place', async () => {
  const editor = new Editor({ extensions: buildDocEditorExtensions(), content: textToPage('Soup of the day is hot') })
  await takeNewer(editor, { shown: textToPage('Soup of the day'), body: textToPage('Our Soup of the day and bread') })
  expect(editor.getText()).toBe('Our Soup of the day and bread is hot')
  editor.destroy()
})
