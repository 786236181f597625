import { expect, test } from 'vitest'
import type { SheetBody } from './body.ts'
import { insertLines, type Line, moveLines } from './structure.ts'

const HEAD = ['Item', 'June', 'July', 'Both']
const bodyOf = (last: string, other: string, wide: string): SheetBody => ({
  version: 2,
  activeSheet: 0,
  sheets: [
    {
      id: 'a',
      name: 'Plan',
      columns: ['A', 'B', 'C', 'D'],
      rows: [HEAD, ['Rent', '5', '6', wide], ['Food', '3', '4', ''], ['Total', last, '', other]],
    },
    { id: 'b', name: 'Sum', columns: ['A'], rows: [['=MAX(Plan!B2:B3)'], ['=sum( B2:B3 )']] },
  ],
})

test.each<[what: string, kind: Line, at: number, formulas: string[], after: string[]]>([
  ['a row above a total', 'row', 3, ['=SUM(B$2:B3)', '=AVERAGE(B2:B3)', ''], ['=SUM(B$2:B4)', '=AVERAGE(B2:B4)', '', '=MAX(Plan!B2:B4)']],
  ['a row above others', 'row', 3, ['=B3+1', '=SUM(B2:C2)', ''], ['=B3+1', '=SUM(B2:C2)', '', '=MAX(Plan!B2:B3)']],
  ['a row between a total and what is above it', 'row', 2, ['=SUM(B1:B2)', '', ''], ['=SUM(B1:B2)', '', '', '=MAX(Plan!B2:B4)']],
  ['a column before a total', 'col', 3, ['', '', '=SUM(B2:C2)'], ['', '', '=SUM(B2:D2)', '=MAX(Plan!B2:B3)']],
  ['a column before shares', 'col', 3, ['', '', '=C2/SUM(C2:C3)'], ['', '', '=C2/SUM(C2:C3)', '=MAX(Plan!B2:B3)']],
  ['a column behind a sum that grows from row to row', 'col', 3, ['', '', '=SUM(C$2:C2)'], ['', '', '=SUM(C$2:C2)', '=MAX(Plan!B2:B3)']],
])('%s', (_, kind, at, [last = '', other = '', wide = ''], after) => {
  const [plan, sum] = insertLines(bodyOf(last, other, wide), 0, kind, at).sheets
  const end = plan?.rows.at(-1) ?? []
  expect([end[1], end.at(-1), plan?.rows[1]?.at(-1), sum?.rows[0]?.[0]]).toEqual(after)
  expect(sum?.rows[1]).toEqual(['=sum( B2:B3 )'])
})

test.each([
  ['=SUMIFS(B2:B3, A2:A3, "Rent")', '=SUMIFS(B2:B4, A2:A4, "Rent")'],
  ['=SUMPRODUCT(B2:B3, C2:C3)', '=SUMPRODUCT(B2:B4, C2:C4)'],
  ['=SUMPRODUCT(B2:B3, Sum!B2:B3)', '=SUMPRODUCT(B2:B3, Sum!B2:B3)'],
])('after a row above a total %s still has ranges of one length', (formula, after) => {
  const [plan] = insertLines(bodyOf('=SUM(B2:B3)', formula, formula), 0, 'row', 3).sheets
  expect([plan?.rows[1]?.at(-1), plan?.rows.at(-1)]).toEqual([after, ['Total', '=SUM(B2:B4)', '', after]])
})

test('a row above a total leaves the balance of the last row as it is, and the shares count it', () => {
  const rows = [
    ['5', '=SUM(A$1:A1)', '=A1/SUM(A$1:A$2)'],
    ['3', '=SUM(A$1:A2)', '=A2/SUM(A$1:A$2)'],
    ['=SUM(A1:A2)', '', ''],
  ]
  const [sheet] = insertLines(
    { version: 2, activeSheet: 0, sheets: [{ id: 'a', name: 'A', columns: ['A', 'B', 'C'], rows }] },
    0,
    'row',
    2,
  ).sheets
  expect(sheet?.rows).toEqual([
    ['5', '=SUM(A$1:A1)', '=A1/SUM(A$1:A$3)'],
    ['3', '=SUM(A$1:A2)', '=A2/SUM(A$1:A$3)'],
    ['', '', ''],
    ['=SUM(A1:A3)', '', ''],
  ])
})

test('a total goes on counting all its lines when the last of them is moved to the top', () => {
  const [plan, sum] = moveLines(bodyOf('=SUM(B2:B3)', '=B3', ''), 0, 'row', [0, 2, 1, 3]).fixed.sheets
  expect([plan?.rows[3], sum?.rows[0]]).toEqual([['Total', '=SUM(B2:B3)', '', '=B2'], ['=MAX(Plan!B2:B3)']])
})
