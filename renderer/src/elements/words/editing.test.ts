import { DOMParser as DocParser } from '@tiptap/pm/model'
import { EditorState, TextSelection } from '@tiptap/pm/state'
import { EditorView } from '@tiptap/pm/view'
import { expect, test } from 'vitest'
import { pastedEnd } from '../../lib/richText/pastedEnd.ts'
import { keepsLooks, plainLines } from './editing.ts'
import { docOf, paragraphsOf, wordsSchema } from './schema.ts'

test('plain text comes and goes line for line, and looks like the line that it comes into', () => {
  const doc = docOf([{ listStyle: 'bullet', runs: [{ text: 'Kiln', bold: true }] }])
  const lines = plainLines.clipboardTextParser(' one\r\n\nTwo', doc.resolve(5))
  const after = doc.replace(5, 5, lines)
  expect(paragraphsOf(after)).toEqual([
    { listStyle: 'bullet', runs: [{ text: 'Kiln one', bold: true }] },
    { listStyle: 'bullet', runs: [{ text: '', bold: true }] },
    { listStyle: 'bullet', runs: [{ text: 'Two', bold: true }] },
  ])
  expect(plainLines.clipboardTextSerializer(after.slice(0, after.content.size))).toBe('Kiln one\n\nTwo')
})

test('rows of a pasted table stay lines, and a list keeps its numbers and levels', () => {
  const html = `<table data-pm-slice="1 1 -2 []"><tr><td><p>Gate</p></td><td></td><td><p>3,875.00</p></td></tr>
    <tr><td colspan="2"><b>Balance</b></td><td>−2,634.50</td></tr></table>
    <ol start="4"><li><p>Oak</p></li><li>Ash</li></ol><ul><li><p>Leeks</p><ul><li><p>clean</p></li></ul></li></ul>`
  const place = document.createElement('div')
  place.innerHTML = plainLines.transformPastedHTML(html)
  const lines = paragraphsOf(DocParser.fromSchema(wordsSchema).parse(place))
  expect(lines.map(({ runs, listStyle, bulletLevel }) => [runs.map(({ text }) => text).join(''), listStyle, bulletLevel])).toEqual([
    ['Gate\t\t3,875.00', undefined, undefined],
    ['Balance\t\t−2,634.50', undefined, undefined],
    ['4. Oak', undefined, undefined],
    ['5. Ash', undefined, undefined],
    ['Leeks', 'bullet', undefined],
    ['clean', 'bullet', 1],
  ])
})

test('lines with signs are copied as lists, and come back as they were', () => {
  const line = (text: string, listStyle?: 'bullet' | 'number', bulletLevel?: number) => ({
    runs: [{ text }],
    ...(listStyle && { listStyle }),
    ...(bulletLevel && { bulletLevel }),
  })
  const lines = [
    line('Menu'),
    line('Soup', 'bullet'),
    line('leek', 'number', 1),
    line('Bread', 'bullet'),
    line('Pay', 'number'),
    line('End'),
  ]
  const place = document.createElement('div')
  place.append(plainLines.clipboardSerializer.serializeFragment(docOf(lines).content))
  expect(place.innerHTML.replace(/<(\/?)(\w+)[^>]*>/g, (_, end, tag) => (/p|span/.test(tag) ? '' : `<${end}${tag}>`))).toBe(
    'Menu<ul><li>Soup<ol><li>leek</li></ol></li><li>Bread</li></ul><ol><li>Pay</li></ol>End',
  )
  expect(paragraphsOf(DocParser.fromSchema(wordsSchema).parse(place))).toEqual(lines)
})

test('a line that is moved up leaves the others as they are', () => {
  const line = (text: string, listStyle?: 'bullet') => ({ runs: [{ text }], ...(listStyle && { listStyle }) })
  const doc = docOf([line('Menu'), line('Soup', 'bullet'), line('Bread', 'bullet')])
  const view = new EditorView(null, { state: EditorState.create({ doc, plugins: [pastedEnd(), keepsLooks] }), ...plainLines })
  const select = (from: number, to = from) => view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, from, to)))
  select(7, 13)
  const { dom } = view.serializeForClipboard(view.state.selection.content())
  view.dispatch(view.state.tr.deleteSelection())
  select(1)
  view.pasteHTML(dom.innerHTML)
  expect(paragraphsOf(view.state.doc)).toEqual([line('Soup', 'bullet'), line('Menu'), line('Bread', 'bullet')])
  // Both points, to the end of the second: they don't take the line that they come before.
  view.updateState(EditorState.create({ doc, plugins: view.state.plugins }))
  select(7, 18)
  const both = view.serializeForClipboard(view.state.selection.content()).dom.innerHTML
  select(1)
  view.pasteHTML(both)
  expect(paragraphsOf(view.state.doc).slice(0, 3)).toEqual([line('Soup', 'bullet'), line('Bread', 'bullet'), line('Menu')])
  view.destroy()
})
