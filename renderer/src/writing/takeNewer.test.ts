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

const paragraph = (text: string): JSONContent => ({ type: 'paragraph', ...(text && { content: [{ type: 'text', text }] }) })
const textOf = (...lines: string[]): JSONContent => ({ type: 'doc', content: lines.map(paragraph) })
const listOf = (...lines: string[]): JSONContent => {
  const content = lines.map((line) => ({ type: 'listItem', content: [paragraph(line)] }))
  return { type: 'doc', content: [{ type: 'bulletList', content }, paragraph('End')] }
}

test.each([
  ['a line in which others write too', textOf('Soup', ''), textOf('Soup', 'Bread'), 'Soup|Bread|Mine'],
  ['a line while others begin one as well', textOf('Soup', '', 'Bread'), textOf('Soup', '', 'Bread, hot', ''), 'Soup|Mine|Bread, hot|'],
  ['an item in which others write too', listOf('Soup', ''), listOf('Soup', 'Bread'), 'Soup|Bread|Mine|End'],
])('whoever has just begun %s goes on there', async (_, shown, body, wanted) => {
  const editor = new Editor({ extensions: buildDocEditorExtensions(), content: shown })
  editor.isFocused = true
  let begun = 0
  editor.state.doc.descendants((node, at) => {
    if (node.isTextblock && !node.childCount) begun = at + 1
  })
  editor.commands.setTextSelection(begun)
  await takeNewer(editor, { shown, body })
  editor.commands.insertContent('Mine')
  const lines: string[] = []
  editor.state.doc.descendants((node) => void (node.isTextblock && lines.push(node.textContent)))
  expect(lines.join('|')).toBe(wanted)
  editor.destroy()
})

test('what others write in several cells of a table stays in its cells', async () => {
  const tableOf = (...cells: string[]): JSONContent => {
    const rows = [cells.slice(0, 3), cells.slice(3)].map((row) => ({
      type: 'tableRow',
      content: row.map((cell) => ({ type: 'tableCell', content: [paragraph(cell)] })),
    }))
    return { type: 'doc', content: [{ type: 'table', content: rows }, paragraph('End')] }
  }
  const editor = new Editor({ extensions: buildDocEditorExtensions(), content: tableOf('', '', '', '', '', '') })
  const written = ['Item', 'Shop', 'Price', 'Flour', '', '2.40']
  await takeNewer(editor, { shown: tableOf('', '', '', '', '', ''), body: tableOf(...written) })
  const cells: string[] = []
  editor.state.doc.descendants((node) => void (node.type.name === 'tableCell' && cells.push(node.textContent)))
  expect(cells).toEqual(written)
  editor.destroy()
})
