import { Editor } from '@tiptap/core'
import { expect, test } from 'vitest'
import { buildDocEditorExtensions } from '../lib/richText/extensions.ts'
import { trackChanges } from './extensions/trackChanges.ts'
import { comingPaste, storePaste, takeLongText } from './pasteLongText.ts'

test('a long text that is still coming in is stored whole before it is drawn, and stands there once', async () => {
  const extensions = buildDocEditorExtensions({ more: [trackChanges] })
  const editor = new Editor({ element: document.createElement('div'), extensions })
  const data = new DataTransfer()
  data.setData('text/plain', `${'Some **words**.\n\n'.repeat(6000)}The very end`)
  expect(takeLongText(editor, data)).toBe(true)
  let drawn = 0
  await storePaste(editor, async (doc) => {
    drawn = editor.state.doc.childCount
    expect([doc.childCount, doc.lastChild?.textContent]).toEqual([6001, 'The very end'])
  })
  expect(drawn).toBeLessThan(6001)
  await comingPaste(editor)
  expect(editor.state.doc.childCount).toBe(6001)
  editor.destroy()
})
