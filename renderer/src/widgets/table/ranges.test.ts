import { expect, test } from 'vitest'
import { withWrittenNumbers } from '../../../../shared/cellValues.ts'
import { splitTextRows } from '../../../../shared/interchange/textRows.ts'
import type { TableColumn, TableRow } from '../../../../shared/records/table.ts'
import { readAmount } from '../../../../shared/sheets/numbers.ts'
import { regionOf } from '../../../../shared/sheets/region.ts'
import { settleBlock } from '../../../../shared/sheets/typedText.ts'
import { cellsAsHtml, cellsAsText } from './cellClipboard.ts'
import { columnsForRest, fillTarget, planFill, planPaste, type Range, textsOf } from './ranges.ts'

const column = (id: string, type: TableColumn['type']): TableColumn => ({ id, type, label: id, config: {} })
const columns = [column('name', 'text-short'), column('cost', 'number'), column('files', 'attachment')]
const rows = [1, 2, 3].map(
  (n): TableRow => ({
    id: `r${n}`,
    tableId: 't',
    sortOrder: n,
    createdAt: 0,
    updatedAt: 0,
    cells: { name: `Item ${n}`, cost: n, files: ['f'] },
  }),
)
const range = (r0: number, c0: number, r1 = r0, c1 = c0): Range => ({ r0, c0, r1, c1 })

test('one value fills the range, a block makes the rows it needs, and files are never overwritten by text', () => {
  const one = planPaste([['7']], range(0, 0, 1, 2), rows, columns)
  expect([one.cells, one.count]).toEqual([['r1', 'r2'].map((id) => ({ id, cells: { name: '7', cost: 7 } })), 4])
  const block = [
    ['a', '1', 'x', 'y'],
    ['b', 'two', 'x', 'y'],
  ]
  expect(planPaste(block, range(2, 0), rows, columns)).toEqual({
    cells: [{ id: 'r3', cells: { name: 'a', cost: 1 } }],
    create: [{ name: 'b' }],
    count: 3,
    selection: range(2, 0, 3, 2),
    unread: ['x', 'two', 'x'],
  })
})

test('a copied row is repeated over all marked ones, and a block that does not fit them is written once', () => {
  const written = (block: string[][], to: Range) => planPaste(block, to, rows, columns).cells.map(({ id, cells }) => [id, cells.name])
  const row = ['Tea', '4']
  expect(written([row], range(0, 0, 2, 1))).toEqual([1, 2, 3].map((n) => [`r${n}`, 'Tea']))
  expect(written([row, ['Cake', '5']], range(0, 0, 2, 1))).toEqual(Object.entries({ r1: 'Tea', r2: 'Cake' }))
})

test('amounts are pasted as their writers mean them, and what a column cannot take leaves its cells alone', () => {
  const german = regionOf('de-DE')
  const pasted = (texts: string[]) => {
    const { cells, unread } = planPaste(
      texts.map((text) => [text]),
      range(0, 1),
      rows,
      columns,
      german,
    )
    return [cells.map((row) => row.cells.cost), unread]
  }
  expect(pasted(['1.250', '-3,5', '9,00-'])).toEqual([[1250, -3.5, -9], []])
  expect(pasted(['1.250', '3.5', 'ca. 60'])).toEqual([[1.25, 3.5], ['ca. 60']])
  const [row] = rows
  const copied = textsOf(row ? [{ ...row, cells: { cost: 1.125 } }] : [], columns, range(0, 1), german)
  expect([copied, pasted(copied.flat())]).toEqual([[['1,125']], [[1.125], []]])
  // A time beside it would make it a thousand.
  const besideTime = withWrittenNumbers([['14.30', '1.125']], [{ type: 'text-short' }, { type: 'number' }], german)
  expect(settleBlock(besideTime, german).flat().map(readAmount)).toEqual([14.3, 1.125])
})

test('what is wider than the table gets columns of its own', () => {
  const block = [
    ['a', '1', '7'],
    ['b', '2', '8'],
  ]
  const added = columnsForRest(block, range(0, 1), columns)
  expect(added.map(({ label, type }) => [label, type])).toEqual([['Column 4', 'number']])
  const { cells } = planPaste(block, range(0, 1), rows, [...columns, ...added])
  expect(cells.map((row) => row.cells[added[0]?.id ?? ''])).toEqual([7, 8])
  expect(columnsForRest([['7']], range(0, 0, 2, 2), columns)).toEqual([])
})

test('names bring their records along, and what refers to something is filled down as it is', () => {
  const linked = [column('name', 'text-short'), column('who', 'relation')]
  const own = rows.map((row, at) => ({ ...row, cells: { name: 'x', who: at ? ['old'] : ['id9'] } }))
  const idsNamed = (_: TableColumn, text: string) => (text === 'Ada Berg' ? ['ada'] : null)
  const block = [
    ['a', 'Ada Berg'],
    ['b', 'Nobody'],
    ['c', ''],
  ]
  const pasted = planPaste(block, range(0, 0), own, linked, undefined, idsNamed)
  expect(pasted.cells.map(({ cells }) => cells)).toEqual([{ name: 'a', who: ['ada'] }, { name: 'b' }, { name: 'c' }])
  expect(pasted.unread).toEqual(['Nobody'])
  const down = fillTarget(range(0, 1), { r: 2, c: 1 })
  expect(down && planFill(range(0, 1), down, own, linked).cells.map(({ cells }) => cells)).toEqual([{ who: ['id9'] }, { who: ['id9'] }])
})

test('filling goes on with what stands there, in every direction', () => {
  const down = fillTarget(range(0, 0, 1, 1), { r: 2, c: 1 })
  expect(down?.direction).toBe('down')
  const filled = down && planFill(range(0, 0, 1, 1), down, rows, columns)
  expect([filled?.cells, filled?.count]).toEqual([[{ id: 'r3', cells: { name: 'Item 3', cost: 3 } }], 2])
  const up = fillTarget(range(1, 1, 2, 1), { r: 0, c: 1 })
  expect(up && planFill(range(1, 1, 2, 1), up, rows, columns).cells).toEqual([{ id: 'r1', cells: { cost: 1 } }])
  const right = fillTarget(range(0, 1), { r: 0, c: 2 })
  expect(right && planFill(range(0, 1), right, rows, columns).count).toBe(0)
  expect(fillTarget(range(0, 0, 2, 2), { r: 1, c: 1 })).toBeNull()
})

test('copied cells come back as they were', () => {
  const texts = [
    ['a\tb', 'say "hi"', ''],
    ['line\nbreak', '<b>', '3'],
  ]
  expect(splitTextRows(cellsAsText(texts))).toEqual(texts)
  expect(cellsAsHtml([['a & b', '<i>']])).toBe('<table><tr><td>a &amp; b</td><td>&lt;i&gt;</td></tr></table>')
  expect(cellsAsHtml([['01067']])).toContain('mso-number-format')
  expect(textsOf(rows, columns, range(0, 0, 0, 1))).toEqual([['Item 1', '1']])
  const rates = columns.map((column) => (column.id === 'cost' ? { ...column, config: { suffix: '%' } } : column))
  expect(textsOf(rows, rates, range(0, 0, 0, 1))).toEqual([['Item 1', '1%']])
  expect(planPaste([['8%']], range(0, 1), rows, rates).cells).toEqual([{ id: 'r1', cells: { cost: 8 } }])
})
