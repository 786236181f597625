import { Editor } from '@tiptap/core'
import { expect, test } from 'vitest'
import { insertNodes } from '../lib/pastePayload/intoText.ts'
import { buildDocEditorExtensions } from '../lib/richText/extensions.ts'
import { keepPlace } from '../lib/richText/keepPlace.ts'
import { buildWriteCommands, type DocActions } from './commands.ts'
import { takeTexts } from './drops.ts'
import { insertParts } from './extensions/tableOfContents.ts'
import { embedPlaces } from './nodes/embeds.tsx'

const PICTURE = { type: 'image', attrs: { src: 'zv-file://a' } }
const command = (id: string) => (editor: Editor) =>
  void buildWriteCommands({ editor, readOnly: false, pageView: false, actions: {} as DocActions })
    .get(`doc-${id}`)
    ?.run()

test.each([
  ['a picture', (editor: Editor) => void insertNodes(editor, [PICTURE])],
  ['a picture that comes late', (editor: Editor) => void keepPlace(editor).insert([PICTURE, { type: 'paragraph' }])],
  ['a table', command('insert-table')],
  ['a table of contents', command('insert-toc')],
  ['a line', command('divider')],
  ['a widget', (editor: Editor) => void editor.commands.insertWidgetEmbed('w')],
])('%s tears no word, and parts a paragraph between two', (_what, insert) => {
  const extensions = buildDocEditorExtensions({ more: [insertParts, embedPlaces] })
  const textsOf = (caret: number) => {
    const editor = new Editor({ element: document.createElement('div'), extensions, content: '<p>The courier came.</p>' })
    editor.commands.setTextSelection(caret)
    insert(editor)
    editor.state.doc.check()
    const shown = editor.state.doc.content.content.map((node) => (node.type.name === 'paragraph' ? node.textContent : '*'))
    editor.destroy()
    return shown.filter(Boolean).join('|')
  }
  expect([7, 13, 17].map(textsOf)).toEqual(['*|The courier came.', 'The courier |*|came.', 'The courier came.|*'])
})

test('a text without blanks is parted where the caret is, but not before a footnote', () => {
  const content = '<p>今天下雨。明天<sup data-footnote="Said"></sup>晴。</p>'
  const partsAt = (caret: number) => {
    const editor = new Editor({ extensions: buildDocEditorExtensions(), content })
    editor.commands.setTextSelection(caret)
    command('divider')(editor)
    const parts = editor.state.doc.children.map(({ textContent }) => textContent)
    editor.destroy()
    return parts.filter(Boolean)
  }
  expect([6, 8, 9].map(partsAt)).toEqual([['今天下雨。', '明天晴。'], ['今天下雨。明天晴。'], ['今天下雨。明天', '晴。']])
})

test.each([
  [7, '<p>One</p><p>Two</p><p>The courier came.</p>'],
  [17, '<p>The courier came.</p><p>One</p><p>Two</p>'],
])('lines of a file that is let go over a word stand beside its paragraph (%s)', async (at, html) => {
  const editor = new Editor({
    element: document.createElement('div'),
    extensions: buildDocEditorExtensions({}),
    content: '<p>The courier came.</p>',
  })
  takeTexts(editor, { files: [new File(['One\n\nTwo'], 'a.md')], getData: () => '' } as unknown as DataTransfer, at)
  await expect.poll(() => editor.getHTML().replaceAll('<p></p>', '')).toBe(html)
  editor.destroy()
})
