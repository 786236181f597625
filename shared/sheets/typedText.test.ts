import { expect, test } from 'vitest'
import { readAmount } from './numbers.ts'
import { withPlainAmounts } from './plainAmounts.ts'
import { writeRows } from './region.ts'
import { regionOf, settleBlock, settleTyped } from './typedText.ts'

const now = new Date(2026, 5, 1)
const [american, german] = [regionOf('en-US'), regionOf('de-DE')]

test.each([
  ['1/5/2026', '2026-01-05', '2026-05-01'],
  ['1/15/26', '2026-01-15', '2026-01-15'],
  ['15.01.2026', '2026-01-15', '2026-01-15'],
  ['2026/3/1 9:30', '2026-03-01T09:30:00', '2026-03-01T09:30:00'],
  ['5 Jan', '2026-01-05', '2026-01-05'],
  ['€ 1.200', '€ 1.200', '€ 1200'],
  ['1.200.000', '1.200.000', '1200000'],
  ['1,200', '1,200', '1.200'],
])('%s is kept as %s or %s, by region', (text, there, here) => {
  expect([settleTyped(text, american, now), settleTyped(text, german, now)]).toEqual([there, here])
})

test('what is no date or amount stays as typed', () => {
  for (const text of [
    '1-2',
    '12-34-56',
    '1.2.10',
    '555 123',
    '12,50',
    '5 marbles',
    'Jan 26',
    '31/2/2026',
    '=A1/5/2026',
    '0.125',
    '17:30',
    '192.168.1.1',
  ])
    expect(settleTyped(text, german, now)).toBe(text)
})

test.each([
  ['=B1*10%', '=B1*(10/100)'],
  ['=.5*2', '=0.5*2'],
  ['=SUM(A:B)', '=SUM(A$1:B$1048576)'],
  ['=IF(A1>5,"a",)', '=IF(A1>5, "a", 0)'],
  ['=SUM(B2:M2', '=SUM(B2:M2)'],
  ['=IF(A1="(",ROUND(B1,2', '=IF(A1="(",ROUND(B1,2))'],
  ['=ROUND(B1*1,19;2)', '=ROUND(B1*1.19,2)'],
  ['=SUM(B1:B3)*1,19', '=SUM(B1:B3)*1.19'],
  ['=(B1+1)*1,5+MAX(2,3)', '=(B1+1)*1.5+MAX(2,3)'],
  ['=IF(A1="a;b";C1;"2,5")', '=IF(A1="a;b",C1,"2,5")'],
  ['=sum(a1:a2)', '=sum(a1:a2)'],
  ['="open', '="open'],
])('the formula %s is kept as %s', (typed, kept) => {
  expect(settleTyped(typed, american, now)).toBe(kept)
})

test.each([
  ['=COUNTIF(A1:A9,">=3/1/2026")', '=COUNTIF(A1:A9,">=2026-03-01")', '=COUNTIF(A1:A9,">=3/1/2026")'],
  ['=SUMIF(A1:A9,">1.200")', '=SUMIF(A1:A9,">1.200")', '=SUMIF(A1:A9,">1200")'],
  ['="1.200"&A1', '="1.200"&A1', '="1.200"&A1'],
])('what %s looks for is kept as the region means it', (typed, there, here) => {
  expect([settleTyped(typed, american, now), settleTyped(typed, german, now)]).toEqual([there, here])
})

test('one date of a column tells how the others are meant', () => {
  expect(settleBlock([['Day'], ['1/5/2026'], ['1/15/2026']], german, now)).toEqual([['Day'], ['2026-01-05'], ['2026-01-15']])
})

test('one amount tells how the others are meant, whoever reads them', () => {
  const settled = (rows: string[][]) => [american, german].map((region) => settleBlock(rows, region).flat().map(readAmount))
  expect(settled([['1.200', '1,5']])).toEqual(Array(2).fill([1200, 1.5]))
  expect(settled([['1.234', '0.125', '2,000']])).toEqual(Array(2).fill([1.234, 0.125, 2000]))
  expect(settled([['1.200']])).toEqual([[1.2], [1200]])
  expect(settled([['1.200'], ['12.500'], ['1.000.000']])).toEqual(Array(2).fill([1200, 12500, 1_000_000]))
  expect(settled([['1,200'], ['1,000,000']])).toEqual(Array(2).fill([1200, 1_000_000]))
  expect(settled([['USB 3.0', '1.200']])).toEqual([
    [undefined, 1.2],
    [undefined, 1200],
  ])
  expect(settleBlock([['612.345.678'], ['912.345.678']], american).flat(), 'telephones').toEqual(['612.345.678', '912.345.678'])
})

test('workbook files get plain numbers that show the same, and telephone numbers as they are', () => {
  const rows = [
    ['$45.20', '(555)'],
    ['(50)', '555 123'],
    ['8%', '=A1'],
    ['+34 612 345 678', ''],
    ['030 123 456', ''],
  ]
  const told = withPlainAmounts({ id: 'a', name: 'A', columns: ['A', 'B'], rows, formats: { '2,0': { bold: true } } })
  expect(told.rows).toEqual([
    ['45.2', '(555)'],
    ['-50', '555 123'],
    ['0.08', '=A1'],
    ['+34 612 345 678', ''],
    ['030 123 456', ''],
  ])
  expect(told.formats).toEqual({
    '0,0': { numFmt: { kind: 'currency', decimals: 2, symbol: '$' } },
    '1,0': { numFmt: { kind: 'number', decimals: 0, thousands: true } },
    '2,0': { bold: true, numFmt: { kind: 'percent', decimals: 0 } },
  })
})

test('amounts as people write them', () => {
  const texts = ['1,200', '$45.20', '45,20 €', '8%', '(50)', '-61,01', '1.234,56', "CHF 1'200.50", '1 200,5', '1.250,00-', '9,50- €']
  expect(texts.map(readAmount)).toEqual([1200, 45.2, 45.2, 0.08, -50, -61.01, 1234.56, 1200.5, 1200.5, -1250, -9.5])
  expect(['12,-', '1.250,- €', "CHF 1'250.–", '-5,--'].map(readAmount)).toEqual([12, 1250, 1250, -5])
  expect(['Food', '555-123', '1,2,3', '12.5.2026', '192.168.100.200', '(8%', '$', '50-', '5-,'].map(readAmount)).toEqual(
    Array(9).fill(undefined),
  )
})

// What rows of cells hold, and what their copy says where the comma parts decimals.
test.each([
  ['1.125', '1,125'],
  ['$1,234 / -1.125 / 2.125% / 1,234,567', '$1.234 / -1,125 / 2,125% / 1.234.567'],
  ['12,50 / 1.125 / 13.625', '12,50 / 1,125 / 13,625'],
  // All else stays as it is, whatever it would tell.
  ['1.1 1.125 / 1.2 2,5', '1.1 1,125 / 1.2 2,5'],
  ['14.30 1.125 1,234', '14.30 1,1250 1234'],
  ['1.125 1.125 / 14.30 12.5', '1,1250 1,125 / 14.30 12,5'],
  ['0,125 1.125', '0,125 1,125'],
  ['14.30 v1.125 1.234,50 0.125 2027-04-03', '14.30 v1.125 1.234,50 0.125 2027-04-03'],
])('a copy of %s says the same amounts', (held, copied) => {
  const rowsIn = (text: string) => text.split(' / ').map((row) => row.split(' '))
  const amounts = (rows: readonly (readonly string[])[]) => rows.map((row) => row.map(readAmount))
  const written = writeRows(rowsIn(held), german)
  expect(written).toEqual(rowsIn(copied))
  expect(amounts(settleBlock(written, german))).toEqual(amounts(rowsIn(held)))
  // Where the point does, a comma beside it must not turn it.
  const there = writeRows(rowsIn(held), american)
  expect(amounts(settleBlock(there, american))).toEqual(amounts(rowsIn(held)))
  expect(amounts(written.map((row) => row.map((text) => settleTyped(text, german))))).toEqual(amounts(rowsIn(held)))
})

test('where the point parts decimals, a copy changes only a figure that a comma beside it would turn', () => {
  const usual = [['1.125', '$1,234.50', '1,234', '01067', '14.30', '1.2.3', '+1 555 123 4567', '1/5/2027']]
  expect(writeRows(usual, american)).toEqual(usual)
  expect(writeRows([['3,4', '1,234', '0.125', '1.125']], american)).toEqual([['3,4', '1234', '0.125', '1.1250']])
})
