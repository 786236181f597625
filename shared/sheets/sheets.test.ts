// The cell model, its rules and formats, and the aids for writing formulas.
import { expect, test } from 'vitest'
import { formatCellValue } from '../interchange/cells/formatCellValue.ts'
import {
  columnIndexFromLetters,
  columnLetters,
  columnsInUse,
  headerDisplayName,
  parseCellRef,
  parseRange,
  remapColumnNames,
  sheetPrefix,
} from './address.ts'
import { createSheet, type NumberFormat, normalizeSheetBody } from './body.ts'
import { currencyOfRegion } from './currencies.ts'
import { applyFormulaProposal, buildLookupFormula, functionsFor, pickFunction, signatureAt } from './entry.ts'
import { computeSpills, evaluateCellDisplay } from './evaluate.ts'
import { formatWithPattern } from './formatWithPattern.ts'
import { readNumber, roundDecimals } from './numbers.ts'
import { distinctFilterValues, isValidByRule, testValueCondition, validationRuleAt } from './rules.ts'

test('columns, cells and sheet names are written as people know them', () => {
  expect([0, 25, 26, 51, 52, 701, 16383].map(columnLetters)).toEqual(['A', 'Z', 'AA', 'AZ', 'BA', 'ZZ', 'XFD'])
  expect(['aa', 'XFD'].map(columnIndexFromLetters)).toEqual([26, 16383])
  expect(parseCellRef('$b$3')).toEqual({ r: 2, c: 1, absR: true, absC: true })
  expect(['A0', '3B', 'A1B'].map(parseCellRef)).toEqual([undefined, undefined, undefined])
  expect(parseRange('D9:b2')).toEqual({ r1: 1, c1: 1, r2: 8, c2: 3 })
  expect(['Data_2.q1', 'Q3 plan', 'Q3'].map(sheetPrefix)).toEqual(['Data_2.q1!', "'Q3 plan'!", "'Q3'!"])
  expect([headerDisplayName('B', 1), headerDisplayName('Price', 1)]).toEqual(['', 'Price'])
  expect([[['', 'Ink', '']], [], [['', '', '', '7']]].map((rows) => columnsInUse(['A', 'B', 'Price', 'D', 'E'], rows))).toEqual([3, 3, 4])
  expect(remapColumnNames(['A', 'B', 'Price'], [2, 0, -1, 1])).toEqual(['Price', 'B', 'C', 'D'])
})

test('a region has its currency, also where only the language is known', () => {
  expect(['de', 'en-GB', 'de-CH', 'en-US'].map(currencyOfRegion)).toEqual(['€', '£', 'CHF ', undefined])
})

test('every stored body becomes a workbook of texts', () => {
  const old = normalizeSheetBody({
    columns: ['Name', 'Qty'],
    rows: [
      ['Pens', 3],
      ['Ink', null],
    ],
  })
  expect(old).toMatchObject({
    version: 2,
    activeSheet: 0,
    sheets: [
      {
        name: 'Sheet 1',
        columns: ['Name', 'Qty'],
        rows: [
          ['Pens', '3'],
          ['Ink', ''],
        ],
      },
    ],
  })
  expect(normalizeSheetBody({ rows: [['1', '2', '3', '4']] }).sheets[0]).toMatchObject({
    columns: ['A', 'B', 'C'],
    rows: [['1', '2', '3', '4']],
  })
  expect(normalizeSheetBody({ version: 2, sheets: [] }).sheets[0]?.rows).toHaveLength(12)
  const tab = { id: 'st-1-1', name: 'One', columns: ['A'], rows: [[true]], merges: 'no', later: 5 }
  const read = normalizeSheetBody({ version: 2, activeSheet: 7, sheets: [tab, tab], names: { sales: 'A1', bad: 3 } })
  expect(read).toMatchObject({
    activeSheet: 1,
    names: { sales: 'A1' },
    sheets: [{ id: 'st-1-1', rows: [['TRUE']], later: 5 }, { name: 'One' }],
  })
  expect([read.sheets[0]?.merges, new Set(read.sheets.map(({ id }) => id)).size, 'bad' in (read.names ?? {})]).toEqual([
    undefined,
    2,
    false,
  ])
  for (const junk of [null, 5, 'text', [], { version: 2, sheets: [null, 3] }])
    expect(normalizeSheetBody(junk).sheets.length).toBeGreaterThan(0)
  expect(createSheet('New', 2, 1)).toMatchObject({ name: 'New', columns: ['A', 'B'], rows: [['', '']] })
})

test('one reading of numbers', () => {
  expect([' 12 ', '1e3', '0x1F', '-5', '.5'].map(readNumber)).toEqual([12, 1000, 31, -5, 0.5])
  expect(['', '  ', 'Infinity', '1e400', 'Room 12', '1,000', '12px'].map(readNumber)).toEqual(new Array(7).fill(undefined))
  expect([roundDecimals(1.005, 2), roundDecimals(-2.5, 0), roundDecimals(1250, -2), roundDecimals(0.1 + 0.2, 20)]).toEqual([
    1.01,
    -3,
    1300,
    0.1 + 0.2,
  ])
})

test('validation, conditions and filters', () => {
  const list = { kind: 'list', values: ['Open'] } as const
  const near = { kind: 'number', op: 'between', value: 10, value2: 1 } as const
  expect(['', 'Open', ' Open ', 'open'].map((text) => isValidByRule(text, { ...list, values: [...list.values] }))).toEqual([
    true,
    true,
    true,
    false,
  ])
  expect(['5', '10', '11', 'abc', ''].map((text) => isValidByRule(text, near))).toEqual([true, true, false, false, true])
  expect([' ', 'x'].map((text) => isValidByRule(text, { kind: 'textNotEmpty' }))).toEqual([false, true])
  const rules = [
    { id: 'a', range: 'A1:C3', rule: near },
    { id: 'b', range: 'B2', rule: near },
  ]
  expect([validationRuleAt(rules, 1, 1)?.id, validationRuleAt(rules, 0, 0)?.id, validationRuleAt(rules, 9, 9)]).toEqual([
    'b',
    'a',
    undefined,
  ])
  expect(testValueCondition('5.0', { op: 'eq', value: '5' })).toBe(true)
  expect(testValueCondition(' x ', { op: 'eq', value: 'x' })).toBe(true)
  expect(testValueCondition('abc', { op: 'gt', value: '1' })).toBe(false)
  const expires = ['2027-01-31', '2027-02-01', 'soon', ''].map((text) => testValueCondition(text, { op: 'lt', value: '2027-02-01' }))
  expect(expires).toEqual([true, false, false, false])
  expect(testValueCondition('9:30', { op: 'between', value: '8:00', value2: '12:00' })).toBe(true)
  expect(distinctFilterValues(['10', '1a', '9', '', 'b', '9'])).toEqual(['', '9', '10', '1a', 'b'])
})

const number: NumberFormat = { kind: 'number', decimals: 2, thousands: true }
const dollars: NumberFormat = { kind: 'currency', decimals: 2, symbol: '$' }
test.each<[string | number, NumberFormat, string]>([
  ['1234.5', number, '1,234.50'],
  ['-0.001', number, '0.00'],
  [2 / 3, { kind: 'number', decimals: 8 }, '0.66666667'],
  ['0.285', { kind: 'percent', decimals: 0 }, '29%'],
  ['1.005', { kind: 'number', decimals: 2 }, '1.01'],
  ['-5', dollars, '-$5.00'],
  ['-1234567.891', dollars, '-$1,234,567.89'],
  ['abc', dollars, 'abc'],
  ['19,40', dollars, '$19.40'],
  ['#DIV/0!', number, '#DIV/0!'],
  ['', number, ''],
  ['2024-03-05T10:00:00Z', { kind: 'date', pattern: 'YYYY-MM-DD' }, '2024-03-05'],
  ['0', { kind: 'date', pattern: 'YYYY-MM-DD' }, '1970-01-01'],
  ['1700000000000', { kind: 'date', pattern: 'D MMM YY HH:mm:ss' }, '14 Nov 23 22:13:20'],
  ['soon', { kind: 'date', pattern: 'YYYY' }, 'soon'],
  ['1786', { kind: 'date', pattern: 'YYYY-MM-DD' }, '1786'],
  ['30', { kind: 'date', pattern: 'YYYY-MM-DD' }, '30'],
])('%s under %o shows %s', (value, format, shown) => {
  expect(formatCellValue(value, format)).toBe(shown)
})

test.each([
  [1234.567, '#,##0.00', '1,234.57'],
  [0.256, '0%', '26%'],
  [-3, '$0.00', '-$3.00'],
  ['2024-03-05', 'd mmm yyyy', '5 Mar 2024'],
  ['2024-03-05', 'MM/DD/YYYY', '03/05/2024'],
  ['2024-03-05T14:07', 'dddd h:mm AM/PM', 'Tuesday 2:07 PM'],
  [1 / 3, 'General', '0.333333'],
  [1234567, '0.0,,"M"', '1.2M'],
  ['word', '0.00', 'word'],
])('%s by the pattern %s is %s', (value, pattern, written) => {
  expect(formatWithPattern(value, pattern)).toBe(written)
})

test('functions are offered and their arguments shown while a formula is typed', () => {
  expect(functionsFor('=SUM(vl', 7).map(({ name }) => name)).toEqual(['VLOOKUP'])
  expect(functionsFor('=AVERAGEI', 9).map(({ name }) => name)).toEqual(['AVERAGEIF', 'AVERAGEIFS'])
  expect([functionsFor('=A1', 3), functionsFor('="su', 4), functionsFor('su', 2), functionsFor('=$s', 3)]).toEqual([[], [], [], []])
  expect(pickFunction('=1+su', 5, 'SUM')).toEqual({ text: '=1+SUM(', caret: 7 })
  const text = '=IF(SUM(A1, 2)>1, "a,b", '
  expect(signatureAt(text, text.length)).toMatchObject({ argIndex: 2, hint: expect.stringMatching(/^IF\(condition, then, \[else\]\) /) })
  expect(signatureAt(text, 12)).toMatchObject({ argIndex: 1, hint: expect.stringContaining('SUM(') })
})

test('lookups and proposed formulas', () => {
  const request = { key: 'E2', table: 'A2:C50', matchColumn: 1, returnColumn: 3 }
  expect(buildLookupFormula(request)).toBe('=XLOOKUP(E2, A2:A50, C2:C50)')
  expect(buildLookupFormula({ ...request, key: 'Pens', notFound: ' "N/A" ' })).toBe('=XLOOKUP("Pens", A2:A50, C2:C50, " N/A ")')
  expect([buildLookupFormula({ ...request, table: 'here' }), buildLookupFormula({ ...request, key: ' ' })]).toEqual([undefined, undefined])
  const body = normalizeSheetBody({ columns: ['A'], rows: [['1'], ['2']] })
  const after = applyFormulaProposal(body, { formula: '=A1', columnsToAdd: ['Total'], tabsToAdd: [{ name: 'Notes' }] }, 0, 1)
  expect(after.sheets).toMatchObject([
    {
      columns: ['A', 'Total'],
      rows: [
        ['1', '=A1'],
        ['2', ''],
      ],
    },
    { name: 'Notes' },
  ])
})

test('a sheet is evaluated by itself or with its workbook', () => {
  const { sheets } = normalizeSheetBody({
    columns: ['A', 'B', 'C'],
    rows: [
      ['=SEQUENCE(2)', '=SPARKLINE(C1:C2)', '4'],
      ['', '=A1+C1', '6'],
    ],
  })
  const [sheet = createSheet('none')] = sheets
  const spills = computeSpills(sheet, sheets)
  expect(Object.fromEntries(spills)).toEqual({ '0,0': '1', '1,0': '2' })
  expect([evaluateCellDisplay(sheet, 1, 0, sheets, spills), evaluateCellDisplay(sheet, 1, 1, [])]).toEqual(['2', '5'])
})
