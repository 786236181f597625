import { expect, test } from 'vitest'
import { columnShares, shownCells, withCells } from './tables.ts'
import type { TableElement } from './types.ts'

const table: TableElement = {
  id: 't',
  type: 'table',
  x: 0,
  y: 0,
  w: 300,
  h: 90,
  z: 1,
  cells: [
    ['a', 'b', 'c'],
    ['d', 'e', 'f'],
  ],
  merges: [{ r: 0, c: 0, rows: 2, cols: 2 }],
  fills: { '1,2': '#ff0000' },
  looks: { '0,2': { bold: true }, '1,2': { align: 'right' } },
  columnWidths: [1, 1, 2],
}

test('merged cells are drawn once, and stay right when the table shrinks', () => {
  expect(shownCells(table).map((row) => row.map(({ text, rowSpan, colSpan, fill }) => [text, rowSpan, colSpan, fill]))).toEqual([
    [
      ['a', 2, 2, undefined],
      ['c', 1, 1, undefined],
    ],
    [['f', 1, 1, '#ff0000']],
  ])
  expect(columnShares(table)).toEqual([25, 25, 50])
  const shorter = withCells(table, table.cells.slice(0, 1))
  expect(shorter).toMatchObject({ h: 45, merges: [{ rows: 1, cols: 2 }] })
  expect(shorter.fills).toBeUndefined()
  expect(shorter.looks).toEqual({ '0,2': { bold: true } })
  expect(
    withCells(
      table,
      table.cells.map((row) => row.slice(0, 1)),
    ).merges,
  ).toEqual([{ r: 0, c: 0, rows: 2, cols: 1 }])
})
