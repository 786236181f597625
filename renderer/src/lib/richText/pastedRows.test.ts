import { Editor } from '@tiptap/core'
import { CellSelection } from '@tiptap/pm/tables'
import { expect, test } from 'vitest'
import { buildDocEditorExtensions } from './extensions.ts'

const tableOf = (...rows: string[][]) =>
  `<table>${rows.map((row) => `<tr>${row.map((cell) => `<td>${cell}</td>`).join('')}</tr>`).join('')}</table>`
const MILK = tableOf(['Milk', '1'])

test.each([
  [
    'above the row that the caret stands in',
    MILK,
    [
      ['Eggs', '3'],
      ['|Tea', '4'],
    ],
    'Eggs 3/Milk 1/Tea 4',
  ],
  [
    'below it behind its words',
    MILK,
    [
      ['Eggs', '3'],
      ['Tea', '4|'],
    ],
    'Eggs 3/Tea 4/Milk 1',
  ],
  [
    'in the place of an empty one',
    MILK,
    [
      ['Eggs', '3'],
      ['|', ''],
    ],
    'Eggs 3/Milk 1',
  ],
  [
    'above one that holds only a picture',
    MILK,
    [
      ['Eggs', '3'],
      ['|', '<img src="data:image/png;base64,AA==">'],
    ],
    'Eggs 3/Milk 1/ ',
  ],
  ['single cells over others, as in a sheet', '<table><tr><td>5</td></tr></table>', [['Eggs', '|3']], 'Eggs 5'],
])('copied rows go %s', (_, copied, rows, expected) => {
  const editor = new Editor({ extensions: buildDocEditorExtensions(), content: tableOf(...rows) })
  let at = 0
  editor.state.doc.descendants((node, pos) => {
    if (node.text?.includes('|')) at = pos + node.text.indexOf('|')
  })
  editor.commands.deleteRange({ from: at, to: at + 1 })
  editor.commands.setTextSelection(at)
  editor.view.pasteHTML(copied)
  const shown = editor.state.doc.firstChild?.children.map((row) => row.children.map(({ textContent }) => textContent).join(' ')).join('/')
  expect(shown).toBe(expected)
  editor.destroy()
})

test('a row goes before a heading, and leaves no empty one above', () => {
  const editor = new Editor({ extensions: buildDocEditorExtensions(), content: '<h2>After</h2><p>Z</p>' })
  editor.commands.setTextSelection(1)
  editor.view.pasteHTML('<table data-pm-slice="1 1 -2 []"><tbody><tr><td><p>Milk</p></td><td><p>1</p></td></tr></tbody></table>')
  expect(editor.state.doc.children.map(({ type, textContent }) => `${type.name} ${textContent}`)).toEqual([
    'table Milk1',
    'heading After',
    'paragraph Z',
  ])
  editor.destroy()
})

test('cells that are cut stay chosen, also past the edge, and come back to where they were', () => {
  const editor = new Editor({ extensions: buildDocEditorExtensions(), content: tableOf(['E', '3'], ['T', '4'], ['M', '1']) })
  const { view } = editor
  const before = view.state.doc
  view.dispatch(view.state.tr.setSelection(CellSelection.create(before, 2, 14)))
  view.dom.dispatchEvent(new KeyboardEvent('keydown', { key: 'ArrowLeft', shiftKey: true, cancelable: true }))
  view.dom.dispatchEvent(Object.assign(new Event('cut', { cancelable: true }), { clipboardData: new DataTransfer() }))
  expect(view.state.doc.textContent).toBe('34M1')
  view.pasteHTML(tableOf(['E'], ['T']))
  expect(view.state.doc.textContent).toBe(before.textContent)
  editor.destroy()
})
