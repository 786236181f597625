import { expect, test } from 'vitest'
import { normalizeSheetBody, type Sheet, type SheetBody } from '../../../../shared/sheets/body.ts'
import { Calculator } from '../../../../shared/sheets/engine/calculator.ts'
import { bandOrder, deleteLines, insertLines, moveLines } from '../../../../shared/sheets/structure.ts'
import { fillRangeWith, growRangeToMerges, pasteBlockIntoRange, toggleMerge, writeBlockAt } from './cells.ts'
import { buildCellsSnippetBody, insertCellsPayload } from './cellsPayload.ts'
import { fillCells, numericFill } from './fill.ts'
import { computePivot, type PivotSpec, pivotPrintHtml, togglePivotExclusion } from './pivot.ts'
import { buildSheetPrintModel, sheetUsedRange } from './printModel.ts'
import { applyQuery, describeQueryStep, type QueryStep, readQuery } from './query.ts'
import { buildRangeCopySnapshot } from './rangeSnapshot.ts'
import { dataRegion } from './region.ts'
import { sortSheet, withoutTotals } from './sort.ts'

/** Rows are written as "a|b|c". */
const sheet = (rows: readonly string[], more: Partial<Sheet> = {}): Sheet => {
  const cells = rows.map((row) => row.split('|'))
  const width = Math.max(...cells.map((row) => row.length))
  const columns = Array.from({ length: width }, (_, c) => String.fromCharCode(65 + c))
  return { id: more.name ?? 'one', name: 'Data', columns, rows: cells.map((row) => columns.map((_, c) => row[c] ?? '')), ...more }
}
const book = (...sheets: Sheet[]): SheetBody => normalizeSheetBody({ version: 2, sheets, activeSheet: 0 })
const written = ({ rows }: Pick<Sheet, 'rows'>) => rows.map((row) => row.join('|'))
const reader = (one: Sheet) => (r: number, c: number) => new Calculator(book(one)).text(0, r, c)
const area = (text: string) => {
  const [r0 = 0, c0 = 0, r1 = r0, c1 = c0] = text.split(' ').map(Number)
  return { r0, c0, r1, c1 }
}

const everything: Partial<Sheet> = {
  formats: { '0,0': { bold: true }, '2,1': { italic: true } },
  merges: [{ r1: 1, c1: 0, r2: 2, c2: 0 }],
  rowHeights: { 2: 40 },
  colWidths: { 1: 200 },
  freeze: { rows: 1, cols: 1 },
  rowGroups: [{ start: 1, end: 2, collapsed: false }],
  filters: { 1: ['x'] },
  condRules: [{ id: 'c', range: 'A1:B3', op: 'notEmpty' }],
  validations: [{ id: 'v', range: 'B3', rule: { kind: 'textNotEmpty' } }],
  charts: [{ id: 'h', type: 'bar', range: 'A2:B3' }],
  pivots: [{ id: 'p', range: 'A1:B3', rowField: 0, valueField: 1, agg: 'sum' }],
  widgets: [{ id: 'w', widgetId: 'w', mode: 'cell', r: 2, c: 1, x: 0, y: 0, w: 10, h: 10 }],
  printArea: 'A1:B3',
  repeatRows: '1:1',
}

test('all that belongs to a row or column goes with it when others are inserted, deleted or moved', () => {
  const before = book(sheet(['1|2', '3|=A1+A3', '5|6'], everything), sheet(['=Data!A3'], { name: 'Other', id: 'two' }))
  const inserted = insertLines(before, 0, 'row', 1)
  expect(written(inserted.sheets[0] ?? sheet(['']))).toEqual(['1|2', '|', '3|=A1+A4', '5|6'])
  expect(inserted.sheets[1]?.rows).toEqual([['=Data!A4']])
  expect(inserted.sheets[0]).toMatchObject({
    formats: { '0,0': { bold: true }, '3,1': { italic: true } },
    merges: [{ r1: 2, c1: 0, r2: 3, c2: 0 }],
    rowHeights: { 3: 40 },
    colWidths: { 1: 200 },
    freeze: { rows: 1, cols: 1 },
    rowGroups: [{ start: 2, end: 3 }],
    condRules: [{ range: 'A1:B4' }],
    validations: [{ range: 'B4' }],
    charts: [{ range: 'A3:B4' }],
    pivots: [{ range: 'A1:B4' }],
    widgets: [{ r: 3, c: 1 }],
    printArea: 'A1:B4',
    repeatRows: '1:1',
  })
  const wider = insertLines(before, 0, 'col', 1).sheets[0]
  expect(wider?.columns).toEqual(['A', 'B', 'C'])
  expect(wider).toMatchObject({ filters: { 2: ['x'] }, pivots: [{ range: 'A1:C3', rowField: 0, valueField: 2 }], freeze: { cols: 1 } })

  const less = deleteLines(before, 0, 'row', 2)
  expect(written(less.sheets[0] ?? sheet(['']))).toEqual(['1|2', '3|=A1+#REF!'])
  expect(less.sheets[0]).toMatchObject({ merges: [], validations: [], rowHeights: {}, charts: [{ range: 'A2:B2' }], printArea: 'A1:B2' })
  expect(deleteLines(before, 0, 'row', 0, 2)).toBe(before)
})

test('a dragged band lands before the head it is dropped on, and formulas can follow', () => {
  expect(bandOrder(5, [1, 2], 4)).toEqual([0, 3, 1, 2, 4])
  expect(bandOrder(5, [3, 4], 0)).toEqual([3, 4, 0, 1, 2])
  expect(bandOrder(5, [1, 2], 2)).toBeNull()
  const before = book(sheet(['=C1|3|5']))
  const { moved, fixed, affectsFormulas } = moveLines(before, 0, 'col', [2, 0, 1])
  expect([affectsFormulas, moved.sheets[0]?.rows, fixed.sheets[0]?.rows]).toEqual([true, [['5', '=C1', '3']], [['5', '=A1', '3']]])
  expect(moveLines(book(sheet(['1|2|3'])), 0, 'col', [2, 0, 1]).affectsFormulas).toBe(false)
})

test.each([
  ['down, each column by itself', ['1|Mon', '3|Tue'], '0 0 1 1', '0 0 3 1', ['1|Mon', '3|Tue', '5|Wed', '7|Thu']],
  ['up, from the first cell', ['', '', '5', '6'], '2 0 3 0', '0 0 3 0', ['3', '4', '5', '6']],
  ['right, beyond the last column', ['a1'], '0 0', '0 0 0 2', ['a1|a2|a3']],
  ['formulas move along', ['2|=A1*2', '3|', '4|'], '0 1', '0 1 2 1', ['2|=A1*2', '3|=A2*2', '4|=A3*2']],
])('the fill handle: %s', (_, rows, source, target, after) => {
  expect(written(fillCells(sheet(rows), area(source), area(target)))).toEqual(after)
})

test('a price goes on as a price, in filled cells and in a new row', () => {
  const numFmt = { kind: 'currency', decimals: 2, symbol: '€' } as const
  const prices = { ...sheet(['Price', '12.5', '']), formats: { '0,0': { bold: true }, '1,0': { bold: true, numFmt } } }
  const filled = fillCells(prices, area('1 0'), area('1 0 2 0'))
  expect(filled.formats?.['2,0']).toEqual({ numFmt })
  const [longer] = insertLines(book(filled), 0, 'row', 1).sheets
  expect(longer?.formats).toEqual({ '0,0': { bold: true }, '1,0': { numFmt }, '2,0': { bold: true, numFmt }, '3,0': { numFmt } })
})

test('numbers fill by their last step, or as copies', () => {
  expect(numericFill(['1', '3'], 3, 'series')).toEqual(['5', '7', '9'])
  expect(numericFill(['1', '3'], 2, 'copy')).toEqual(['3', '3'])
})

test('a block is repeated over whole multiples and written once elsewhere', () => {
  const empty = sheet(['|||', '|||', '|||', '|||'])
  const block = [
    ['a', 'b'],
    ['c', 'd'],
  ]
  expect(written(pasteBlockIntoRange(empty, area('0 0 3 3'), block))).toEqual(['a|b|a|b', 'c|d|c|d', 'a|b|a|b', 'c|d|c|d'])
  const once = pasteBlockIntoRange(empty, area('0 0 2 2'), block)
  expect(written(once)).toEqual(['a|b||', 'c|d||', '|||', '|||'])
  // Rows that nothing was written into are the same arrays: the calculator passes them over.
  expect(once.rows[3]).toBe(empty.rows[3])
})

test('merging keeps the first text, takes the place of merges it touches, and comes apart again', () => {
  const merged = toggleMerge(sheet(['a|b', 'c|d'], { merges: [{ r1: 0, c1: 1, r2: 1, c2: 1 }] }), area('0 0 1 1'))
  expect([written(merged), merged.merges]).toEqual([['a|', '|'], [{ r1: 0, c1: 0, r2: 1, c2: 1 }]])
  expect(growRangeToMerges(merged, area('1 1'))).toEqual(area('0 0 1 1'))
  expect(toggleMerge(merged, area('0 0 1 1')).merges).toEqual([])
})

test('cells go from one sheet to another with their formats, and refuse where they would do harm', () => {
  const source = sheet(['x|=A1', 'y|2'], { formats: { '0,0': { bold: true } }, merges: [{ r1: 1, c1: 0, r2: 1, c2: 1 }] })
  const snapshot = buildRangeCopySnapshot(source, area('0 0 1 0'), reader(source))
  expect([snapshot.tsv, snapshot.values]).toEqual(['x\ny', [['x'], ['y']]])
  const body = buildCellsSnippetBody(source, area('0 0 1 1'))
  if (!body) throw new Error('There is something to copy.')
  const there = insertCellsPayload(sheet(['||', '||', '||']), { body }, { r: 1, c: 1 })
  expect(there).toMatchObject({ sheet: { formats: { '1,1': { bold: true } }, merges: [{ r1: 2, c1: 1, r2: 2, c2: 2 }] } })
  expect('sheet' in there && written(there.sheet)).toEqual(['||', '|x|=B2', '|y|2'])
  const held = sheet(['||', '||', '||'], { merges: [{ r1: 0, c1: 0, r2: 1, c2: 0 }] })
  expect(insertCellsPayload(held, { body }, { r: 1, c: 0 })).toEqual({
    declined: 'The block at A2:B3 would cut through the merged cells A1:A2. Unmerge them or choose another cell.',
  })
  expect(buildCellsSnippetBody(sheet(['|']), area('0 0 0 1'))).toBeNull()
})

const ascending = { column: 0, direction: 'asc', selection: area('0 0') } as const

test('sorting takes whole rows along, keeps frozen headings above and blanks below', () => {
  const before = sheet(['Name|Price|Twice', 'b|10|=B2*2', '|1|', 'a|9|=B4*2'], {
    freeze: { rows: 1, cols: 0 },
    formats: { '3,0': { bold: true } },
  })
  const sorted = sortSheet(before, ascending, reader(before))
  expect('sheet' in sorted && written(sorted.sheet)).toEqual(['Name|Price|Twice', 'a|9|=B2*2', 'b|10|=B3*2', '|1|'])
  expect(sorted).toMatchObject({ sheet: { formats: { '1,0': { bold: true } } } })
  for (const [rows, after] of [
    [
      ['Name|Price', 'b|10', 'a|9'],
      ['Name|Price', 'a|9', 'b|10'],
    ],
    [
      ['c|x', 'b|y', 'a|z'],
      ['a|z', 'b|y', 'c|x'],
    ],
    // Years over amounts are names, and a total may stand beside them; years among years are records.
    [
      ['Kind|2025|2026|=SUM(B2:B3)', 'b|90|80|', 'a|30|20|'],
      ['Kind|2025|2026|=SUM(B2:B3)', 'a|30|20|', 'b|90|80|'],
    ],
    [
      ['b|1999', 'c|2001', 'a|1987'],
      ['a|1987', 'b|1999', 'c|2001'],
    ],
    // Lists without any figure.
    [
      ['Name|Town', 'Zoë|Ulm', 'Adam|Bonn'],
      ['Name|Town', 'Adam|Bonn', 'Zoë|Ulm'],
    ],
    [
      ['Guest|Reach', 'Zoë|z@mail.test', 'Eve|0171/55 66 77', 'Adam|Elm Road 3'],
      ['Guest|Reach', 'Adam|Elm Road 3', 'Eve|0171/55 66 77', 'Zoë|z@mail.test'],
    ],
    [
      ['Introduction|Zoë', 'Chapter 1|Eve', 'Chapter 2|Adam', 'Chapter 3|Ben'],
      ['Chapter 1|Eve', 'Chapter 2|Adam', 'Chapter 3|Ben', 'Introduction|Zoë'],
    ],
  ] as const) {
    const plain = sheet(rows)
    const answer = sortSheet(plain, ascending, reader(plain))
    expect('sheet' in answer && written(answer.sheet)).toEqual(after)
  }
  const named = (columns: string[]) => {
    const list = sheet(['Name|Price', 'b|10', 'a|9'], { columns })
    const sorted = sortSheet(list, ascending, reader(list))
    return 'sheet' in sorted && written(sorted.sheet)[0]
  }
  expect([named(['', 'Euro']), named(['Who', 'Euro'])]).toEqual(['Name|Price', 'a|9'])
  expect(sortSheet(sheet(['a|', 'b|']), { ...ascending, column: 1 }, (_, c) => (c ? '' : 'a'))).toHaveProperty('refused')
  expect(sortSheet(sheet(['a', 'b'], { merges: [{ r1: 0, c1: 0, r2: 1, c2: 0 }] }), ascending, () => 'a')).toHaveProperty('refused')
  const frozen = sheet(['b|2', 'a|', '|', '|'], { freeze: { rows: 2, cols: 0 } })
  expect(sortSheet(frozen, { ...ascending, column: 1 }, reader(frozen))).toHaveProperty('refused')
})

test.each([
  [
    'a figure beside the headings',
    ['Name|Price||=SUM(B2:B4)', 'c|1||', 'b|2||', 'a|3||'],
    '1 0',
    ['Name|Price||=SUM(B2:B4)', 'a|3||', 'b|2||', 'c|1||'],
  ],
  [
    'a total below and one beside',
    ['Name|Price|Share||All', 'b|2|=B2/SUM(B2:B3)||', 'a|1|=B3/$E$3||=SUM(B2:B3)', 'Total|=SUM(B2:B3)|||'],
    '2 0',
    ['Name|Price|Share||All', 'a|1|=B2/$E$3||', 'b|2|=B3/SUM(B2:B3)||=SUM(B2:B3)', 'Total|=SUM(B2:B3)|||'],
  ],
  [
    'an offer with its title above and net, tax and sum below',
    ['Offer||', 'Item|Hours|Price', 'b|2|=B3*9', 'a|1|=B4*9', 'Net||=SUM(C3:C4)', 'Tax|19%|=C5*B5', 'Sum||=C5+C6'],
    '2 0',
    ['Offer||', 'Item|Hours|Price', 'a|1|=B3*9', 'b|2|=B4*9', 'Net||=SUM(C3:C4)', 'Tax|19%|=C5*B5', 'Sum||=C5+C6'],
  ],
  [
    'a balance that begins above the records',
    ['Day|Paid|Left', 'c|1|=C1+B2', 'a|2|=C2+B3', 'b|3|=C3+B4'],
    '1 0',
    ['Day|Paid|Left', 'a|2|=C1+B2', 'b|3|=C2+B3', 'c|1|=C3+B4'],
  ],
  [
    'a balance that begins with the first record',
    ['Day|Paid|Left', 'c|1|=B2', 'a|2|=C2+B3', 'b|3|=C3+B4'],
    '1 0',
    ['Day|Paid|Left', 'a|2|=B2', 'b|3|=C2+B3', 'c|1|=C3+B4'],
  ],
  [
    'what has come since the row above',
    ['Day|Read|Used', 'c|1|', 'a|2|=B3-B2', 'b|4|=B4-B3'],
    '1 0',
    ['Day|Read|Used', 'a|2|', 'b|4|=B3-B2', 'c|1|=B4-B3'],
  ],
  [
    'records with a gap, and a sum that grows from row to row',
    ['Name|Paid||Day|So far', 'c|1||Mo|=SUM(B$2:B2)', 'a|2||Tu|=SUM(B$2:B3)', 'b|3||We|=SUM(B$2:B4)'],
    '1 0',
    ['Name|Paid||Day|So far', 'a|2||Tu|=SUM(B$2:B2)', 'b|3||We|=SUM(B$2:B3)', 'c|1||Mo|=SUM(B$2:B4)'],
  ],
  [
    'rates beside the records, which are looked up by their place',
    [
      'Name|Kind|Rate|||',
      'c|x|=VLOOKUP(B2, E$2:F$3, 2, FALSE)||x|1',
      'a|y|=VLOOKUP(B3, E$2:F$3, 2, FALSE)||y|2',
      'b|x|=VLOOKUP(B4, E$2:F$3, 2, FALSE)|||',
    ],
    '1 0',
    [
      'Name|Kind|Rate|||',
      'a|y|=VLOOKUP(B2, E$2:F$3, 2, FALSE)||x|1',
      'b|x|=VLOOKUP(B3, E$2:F$3, 2, FALSE)||y|2',
      'c|x|=VLOOKUP(B4, E$2:F$3, 2, FALSE)|||',
    ],
  ],
  [
    'headings with a gap, and a rate beside them',
    ['Name|Kind||Days|Paid||19%', 'b|x||5|2||', 'a|y||4|1||'],
    '1 0',
    ['Name|Kind||Days|Paid||19%', 'a|y||4|1||', 'b|x||5|2||'],
  ],
  [
    'a total that adds up only what is behind a gap',
    ['Name|Paid||Days', 'b|1||2', 'a|2||3', 'Total|||=SUM(D2:D3)'],
    '1 0',
    ['Name|Paid||Days', 'a|2||3', 'b|1||2', 'Total|||=SUM(D2:D3)'],
  ],
  [
    'a column behind a gap, with the shares of each record before it',
    ['Name|Paid|Share||Days', 'a|1|=B2/SUM(B$2:B$4)||9', 'b|2|=B3/SUM(B$2:B$4)||8', 'c|3|=B4/SUM(B$2:B$4)||7'],
    '1 4',
    ['Name|Paid|Share||Days', 'c|3|=B2/SUM(B$2:B$4)||7', 'b|2|=B3/SUM(B$2:B$4)||8', 'a|1|=B4/SUM(B$2:B$4)||9'],
  ],
  [
    'a title with a rate far beside it',
    ['Offer|||19%', 'Item|Price||', 'b|2||', 'a|1||'],
    '2 0',
    ['Offer|||19%', 'Item|Price||', 'a|1||', 'b|2||'],
  ],
  [
    'what belongs to a row behind a gap, and another table below',
    ['b|2||late', 'a|1||soon', '|||', 'z|1||', 'y|2||'],
    '0 0',
    ['a|1||soon', 'b|2||late', '|||', 'z|1||', 'y|2||'],
  ],
  [
    'what each row adds up of those above it, and words that look like a range',
    ['Name|Paid|Before|Days', 'a|1||', 'd|2||', 'c|3|=SUM(B$2:B3)|', 'b|4|=SUM(B$2:B4)|Mo:Fr'],
    '2 0',
    ['Name|Paid|Before|Days', 'a|1||', 'b|4|=SUM(B$2:B2)|Mo:Fr', 'c|3|=SUM(B$2:B3)|', 'd|2||'],
  ],
  [
    'each group between its headings and its subtotal, and none of the totals',
    ['Item|Cost', 'Fruit|', 'b|2', 'a|1', 'Sum|=SUM(B3:B4)', 'Tools|', 'd|4', 'c|3', 'Sum|=SUM(B7:B8)', 'All|=B5+B9', 'Tax|=B10*0.1'],
    '6 0',
    ['Item|Cost', 'Fruit|', 'a|1', 'b|2', 'Sum|=SUM(B3:B4)', 'Tools|', 'c|3', 'd|4', 'Sum|=SUM(B7:B8)', 'All|=B5+B9', 'Tax|=B10*0.1'],
  ],
  [
    'groups without headings, one of them a single record, and a total over all',
    ['b|2|x', 'a|1|y', 'z|=SUM(B1:B2)|', 'c|3|', 'z|=B4|', 'e|5|=B6*2', 'd|4|=B7*2', 'z|=SUM(B6:B7)|', 'y|=SUM(B1:B8)/2|'],
    '0 0',
    ['a|1|y', 'b|2|x', 'z|=SUM(B1:B2)|', 'c|3|', 'z|=B4|', 'd|4|=B6*2', 'e|5|=B7*2', 'z|=SUM(B6:B7)|', 'y|=SUM(B1:B8)/2|'],
  ],
  [
    'a record without an amount, which the total leaves out',
    ['Item|Cost|Day', 'd||Mon', 'c|3|Tue', 'a|1|Wed', 'b|2|Thu', 'Sum|=SUM(B3:B5)|'],
    '1 0',
    ['Item|Cost|Day', 'a|1|Wed', 'b|2|Thu', 'c|3|Tue', 'd||Mon', 'Sum|=SUM(B2:B5)|'],
  ],
  [
    'amounts, one of which is a word, and a name below their total',
    ['Source|€', 'c|3', 'b|open', 'd|4', 'a|1', 'Total|=SUM(B2:B5)', 'Most|=INDEX(A2:A5, 3)'],
    '1 1',
    ['Source|€', 'a|1', 'c|3', 'd|4', 'b|open', 'Total|=SUM(B2:B5)', 'Most|=INDEX(A2:A5, 3)'],
  ],
  [
    'amounts that are mostly words yet, above their total',
    ['Source|€', 'c|asked', 'b|open', 'a|1', 'Total|=SUM(B2:B4)'],
    '1 0',
    ['Source|€', 'a|1', 'b|open', 'c|asked', 'Total|=SUM(B2:B4)'],
  ],
  [
    'records alone, the first of them with a word',
    ['d|open', 'c|3', 'b|Open', 'a|1', 'e|5'],
    '0 0',
    ['a|1', 'b|Open', 'c|3', 'd|open', 'e|5'],
  ],
  ['selected rows alone', ['d|=A1&F1', 'c|', 'b|', 'a|'], '1 0 2 0', ['d|=A1&F1', 'b|', 'c|', 'a|']],
])('sorting: %s', (_, rows, selection, after) => {
  const before = sheet(rows)
  const calculator = new Calculator({ sheets: [before] })
  const chosen = area(selection)
  const sorted = sortSheet(before, { ...ascending, column: chosen.c0, selection: chosen }, (r, c) => calculator.text(0, r, c))
  expect('sheet' in sorted && written(sorted.sheet)).toEqual(after)
})

test.each([
  [['Item|Cost', 'b|2', 'a|1', 'Total|=SUM(B2:B3)', 'Tax|=B4*0.2'], 2],
  [['Item|Cost', 'b|2', 'a|1'], 2],
  [['Month|Cost|So far', 'Jan|2|', 'Feb|1|', 'Mar|5|=SUM(B2:B3)', 'Apr|6|'], 4],
  [['Fruit|', 'b|2', 'a|1', 'Sum|=SUM(B2:B3)', 'Tools|', 'd|4', 'c|3', 'Sum|=SUM(B6:B7)'], 7],
])('records end above their total: %j', (rows, last) => {
  const list = sheet(rows)
  const calculator = new Calculator({ sheets: [list] })
  const block = { r0: 0, c0: 0, r1: rows.length - 1, c1: 2 }
  expect(withoutTotals(list, block, (r, c) => calculator.text(0, r, c))).toEqual({ ...block, r1: last })
})

test('sorting a list from a file, whose rows end with their last cell, keeps the sums beside it', () => {
  const sums = ['b|=SUMIF(A$1:A$9,D2,B$1:B$9)', 'a|=SUMIF(A$1:A$9,D3,B$1:B$9)']
  const rows = ['Kind|Paid||Kind|Sum', `b|2||${sums[0]}`, `c|3||${sums[1]}`, 'a|1', 'a|4'].map((row) => row.split('|'))
  const before = { ...sheet(['||||']), rows }
  const calculator = new Calculator({ sheets: [before] })
  const sorted = sortSheet(before, ascending, (r, c) => calculator.text(0, r, c))
  const after = 'sheet' in sorted && written(sorted.sheet).map((row) => row.replace(/\|+$/, ''))
  expect(after).toEqual(['Kind|Paid||Kind|Sum', `a|1||${sums[0]}`, `a|4||${sums[1]}`, 'b|2', 'c|3'])
})

const sales = sheet(['Region|Product|Sales', 'North|Pens|3', 'South|Pens|4', 'North|Ink|5', 'North|Pens|x', 'South|Ink|1'])
const pivot: PivotSpec = { id: 'p', range: 'A1:C6', rowField: 0, colField: 1, valueField: 2, agg: 'sum' }

test('a pivot adds up by row and column, and its slicers go on offering what they leave out', () => {
  const read = reader(sales)
  expect(computePivot(read, pivot)).toMatchObject({
    colKeys: ['Ink', 'Pens'],
    rows: [
      { key: 'North', cells: [5, 3], total: 8 },
      { key: 'South', cells: [1, 4], total: 5 },
    ],
    grandTotal: 13,
  })
  expect(computePivot(read, { ...pivot, agg: 'count' })?.rows[0]).toEqual({ key: 'North', cells: [1, 2], total: 3 })
  const without = computePivot(read, togglePivotExclusion(pivot, 0, 'North'))
  expect([without?.rows.map(({ key }) => key), without?.rowFieldValues]).toEqual([['South'], ['North', 'South']])
  expect(computePivot(read, { ...pivot, range: '#REF!' })).toBeNull()
  expect(pivotPrintHtml((r, c) => (r === 1 && c === 0 ? '<b>' : read(r, c)), pivot)?.html).toContain('&#60;b&#62;')
  const amounts = pivotPrintHtml((r, c) => (r === 1 && c === 2 ? '3.5' : read(r, c)), pivot)?.html
  expect([amounts?.includes('<td>3.50</td>'), amounts?.includes('<td>5.00</td>')]).toEqual([true, true])
  // The last row is not filled in yet.
  const hours = sheet(['Name|Worked', 'Jana|8:30', 'Ben|7:00', 'Jana|0:45', 'Ben|0'])
  expect(pivotPrintHtml(reader(hours), { id: 'p', range: 'A1:B5', rowField: 0, valueField: 1, agg: 'sum' })?.html).toContain(
    '<td>Jana</td><td>9:15</td>',
  )
})

test('pivots on one page keep their own widths', () => {
  const read = reader(sheet(['Who|Month|Paid', 'Ann|1|3', 'Ben|2|4']))
  const pivot: PivotSpec = { id: 'p', range: 'A1:C3', rowField: 0, valueField: 2, agg: 'sum' }
  const blocks = [pivot, { ...pivot, colField: 1 }].map((spec) => pivotPrintHtml(read, spec))
  const page = document.createElement('div')
  page.innerHTML = blocks.map((block) => block?.html).join('')
  document.body.append(page)
  const widths = [...page.querySelectorAll('table')].map((table) => getComputedStyle(table).width)
  page.remove()
  expect(widths).toEqual(blocks.map((block) => `${block?.w}px`))
  expect(new Set(widths).size).toBe(2)
})

test.each([
  ['sum', '27:45', '31:45'],
  ['average', '13:52:30', '10:35'],
  ['max', '23:15', '23:15'],
  ['count', '2', '3'],
] as const)('a pivot over times reads as times: %s', (agg, ann, all) => {
  const read = reader(sheet(['Who|Hours', 'Ann|4:30', 'Ben|4:00', 'Ann|23:15']))
  const html = pivotPrintHtml(read, { id: 'p', range: 'A1:B4', rowField: 0, valueField: 1, agg })?.html
  expect([html?.includes(`<td>Ann</td><td>${ann}</td>`), html?.includes(`<td>Grand total</td><td>${all}</td>`)]).toEqual([true, true])
  const mixed = reader(sheet(['Who|Hours', 'Ann|4:30', 'Ben|4', 'Ann|2']))
  expect(computePivot(mixed, { id: 'p', range: 'A1:B4', rowField: 0, valueField: 1, agg: 'sum' })?.grandTotal).toBe(6)
})

test('a stored query keeps the steps that can be read', () => {
  const kept = { kind: 'keepTop', n: 1 }
  const steps = [{ kind: 'pivot' }, { kind: 'removeColumns' }, { kind: 'filter', col: 0, op: 'like' }, null, kept]
  const query = readQuery({ source: { columns: ['A'], rows: [['1'], ['2']] }, steps })
  expect(query?.steps).toEqual([kept])
  expect(applyQuery(query?.source ?? { columns: [], rows: [] }, query?.steps ?? []).rows).toEqual([['1']])
})

test('query steps shape a copy, each named by the columns it receives', () => {
  const source = {
    columns: ['A', 'B'],
    rows: [
      ['Name', ''],
      ['x', '2'],
      ['a,b', '1'],
      ['x', '2'],
    ],
  }
  const steps: QueryStep[] = [
    { kind: 'promoteHeaders' },
    { kind: 'removeDuplicates' },
    { kind: 'sort', col: 1, dir: 'asc' },
    { kind: 'filter', col: 1, op: 'eq', value: '2.0' },
    { kind: 'changeCase', col: 0, to: 'upper' },
  ]
  expect(applyQuery(source, steps)).toEqual({ columns: ['Name', 'B'], rows: [['X', '2']] })
  expect(describeQueryStep({ kind: 'filter', col: 0, op: 'empty' }, ['Name'])).toBe('Filter Name empty')
  expect(applyQuery(source, [{ kind: 'keepColumns', cols: [1, 0, 7] }]).columns).toEqual(['B', 'A'])
})

test('what prints is what the screen shows: without hidden rows, with repeated ones once, and placeholders for the rest', () => {
  const printed = sheet(['Head|', 'a|=1/0', 'b|2', 'c|3'], {
    repeatRows: '1:1',
    filters: { 0: ['b'] },
    formats: { '3,1': { numFmt: { kind: 'currency', decimals: 2, symbol: '$' } } },
    charts: [{ id: 'h', type: 'bar', range: 'A1:B2' }],
    pivots: [{ id: 'p', range: '#REF!' }],
  })
  const model = buildSheetPrintModel(book(printed))
  expect(model.rows.map(({ r }) => r)).toEqual([1, 3])
  expect(model.repeatRows?.map(({ r }) => r)).toEqual([0])
  expect(model.cells).toEqual({
    '0,0': { text: 'Head', align: 'left' },
    '1,0': { text: 'a', align: 'left' },
    '1,1': { text: '#DIV/0!', color: '#ef4444', align: 'left' },
    '3,0': { text: 'c', align: 'left' },
    '3,1': { text: '$3.00', align: 'right' },
  })
  expect(model.blocks).toEqual([
    { label: 'Bar chart · chart not on screen, not printed', w: 480, h: 220 },
    { label: 'Pivot table · its source range is not valid, not printed', w: 480, h: 80 },
  ])
  const titled = sheet(['Prices of the spring|||x', 'b|c||'])
  expect(buildSheetPrintModel(book(titled)).cells['0,0']).toEqual({ text: 'Prices of the spring', align: 'left', room: 300 })
  // Words that run on behind the last column are not cut off; others bring no blank one.
  const columnsOf = (text: string) => buildSheetPrintModel(book(sheet([`${text}|||`, 'b|||']))).cols.length
  expect(['Who signs for it?', 'Who signs the application?', 'Who'].map(columnsOf)).toEqual([2, 2, 1])
  // As on the screen, where a high row has room for more lines.
  const high = sheet(['Prices of the spring and the summer|', 'up|'], { rowHeights: { 0: 60 }, merges: [{ r1: 1, c1: 0, r2: 2, c2: 0 }] })
  expect(buildSheetPrintModel(book(high)).cells).toEqual({
    '0,0': { text: 'Prices of the spring and the summer', align: 'left', wraps: 60 },
    '1,0': { text: 'up', align: 'left' },
  })
  expect(sheetUsedRange(sheet(['|', '|x'], { formats: { '0,0': { bg: '#ffffff' } } }))).toEqual({ r1: 0, c1: 0, r2: 1, c2: 1 })
  expect(buildSheetPrintModel(book(sheet(['|'], { charts: [{ id: 'h', type: 'bar' }] })))).not.toHaveProperty('blocks')
})

test.each([
  ['1 1', '0 0 2 2', 'a cell stands for the block around it'],
  ['4 4', '4 4', 'an empty cell for itself'],
  ['0 0 5 1', '0 0 2 1', 'whole columns end with the data'],
  ['1 0 1 1', '1 0 1 1', 'a chosen block is meant as it is'],
])('%s means %s: %s', (chosen, meant) => {
  const one = sheet(['a|b|', '1|2|', '3||4', '||||', '||||', '||||'])
  expect(dataRegion(one, area(chosen), (r, c) => one.rows[r]?.[c] ?? '')).toEqual(area(meant))
})

test('nothing is written where a merge would hide it', () => {
  const merged = sheet(['a||c', '||'], { merges: [{ r1: 0, c1: 0, r2: 0, c2: 1 }] })
  const one = fillRangeWith(merged, area('0 0 0 2'), '5')
  expect([written(one), one.merges?.length]).toEqual([['5||5', '||'], 1])
  const block = writeBlockAt(merged, 0, 0, [['1', '2']])
  expect([written(block), block.merges]).toEqual([['1|2|c', '||'], []])
})
