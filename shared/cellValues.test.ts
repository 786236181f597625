import { afterAll, beforeAll, expect, test } from 'vitest'
import { coerceCellValue, convertCellValue, mapRowSpecToCells, readCell, readNumber } from './cellValues.ts'
import type { TableColumn } from './records/table.ts'
import { regionOf } from './sheets/region.ts'

const config = {
  options: [
    { id: 'o1', label: 'A' },
    { id: 'o2', label: 'b ' },
    { id: 'o3', label: 'CV, references' },
  ],
}

test.each([
  ['checkbox', 'Done', true],
  ['checkbox', 'no', false],
  ['checkbox', false, false],
  ['number', '1,200', 1200],
  ['number', '1,2', 1.2],
  ['number', '€1,240.50', 1240.5],
  ['number', 'ca. 60', null],
  ['number', ' ', null],
  ['number', Number.NaN, null],
  ['single-select', 'B', 'o2'],
  ['single-select', 'o1', 'o1'],
  ['single-select', 'zz', null],
  ['multi-select', 'a, b, zz', ['o1', 'o2']],
  ['multi-select', ['o2', 'B'], ['o2']],
  ['multi-select', 'A, cv, references, b', ['o1', 'o3', 'o2']],
  ['number', '4111111111111111234', null],
  ['number', '100,000,000,000,000,000', 1e17],
  ['date', '2024-03-05T10:00:00Z', Date.UTC(2024, 2, 5, 10)],
  ['date', 'Room 12', null],
  ['text-short', null, ''],
  ['relation', 'x', []],
])('a %s column takes %j', (type, value, expected) => {
  expect(coerceCellValue(type, value, config)).toEqual(expected)
})

test('a word that is no yes and no no ticks nothing, and whoever writes it is told', () => {
  const read = (given: unknown) => readCell({ type: 'checkbox', config: {} }, given)
  for (const yes of ['Yes', 'true', 1, true]) expect(read(yes)).toEqual({ value: true, isWhole: true })
  for (const no of ['No', 'false', 0, false, ' ']) expect(read(no)).toEqual({ value: false, isWhole: true })
  for (const word of ['ja', 'x', 'paid']) expect(read(word)).toEqual({ isWhole: false })
})

test.each([
  ['500 kr', { suffix: ' kr' }, 500],
  ['Rs 1,250', { prefix: 'Rs' }, 1250],
  ['12.5 KG', { suffix: 'kg' }, 12.5],
  ['8 %', { suffix: '%' }, 8],
  ['12 kg', { suffix: 'kr' }, null],
])('"%s" in a column with signs of its own', (text, signs, expected) => {
  expect(coerceCellValue('number', text, signs)).toBe(expected)
})

const zone = process.env.TZ
beforeAll(() => {
  process.env.TZ = 'America/New_York'
})
afterAll(() => {
  process.env.TZ = zone
})

test('a time is that of the clock beside whoever wrote it, unless it names a zone', () => {
  const read = (text: string) => coerceCellValue('date', text, { withTime: true })
  expect([read('2026-03-01 10:00'), read('2026-03-01 10:00Z')]).toEqual([new Date(2026, 2, 1, 10).getTime(), Date.UTC(2026, 2, 1, 10)])
})

test.each([
  ['date', 'text-short', 0, '1970-01-01'],
  ['checkbox', 'text-long', false, ''],
  ['text-short', 'number', '12.5 kg', 12.5],
  ['text-short', 'number', '1,240 €', 1240],
  ['text-short', 'number', 'kg', null],
  ['text-rich', 'text-short', 'abc', 'abc'],
  ['text-long', 'text-rich', 'abc', 'abc'],
  ['text-short', 'multi-select', 'a', []],
  ['number', 'checkbox', 0, false],
  ['number', 'date', 5, 5],
  ['date', 'number', null, null],
])('%s to %s', (from, to, value, expected) => {
  expect(convertCellValue(from, to, value)).toEqual(expected)
})

test.each([
  ['de-DE', '1.250', 1250],
  ['de-DE', '1,125', 1.125],
  ['de-DE', '1.250,75', 1250.75],
  ['en-US', '1.250', 1.25],
  ['en-US', '1,125', 1125],
])('in %s "%s" is %d', (locale, text, expected) => {
  expect(readNumber(text, regionOf(locale))).toBe(expected)
})

test.each([
  ['en-US', Date.UTC(2026, 2, 4)],
  ['de-DE', Date.UTC(2026, 3, 3)],
])('in %s the text "3/4/2026" becomes that day', (locale, expected) => {
  expect(convertCellValue('text-short', 'date', '3/4/2026', regionOf(locale))).toBe(expected)
})

test.each([
  ['date', '20260105', Date.UTC(2026, 0, 5)],
  ['date', '2026', undefined],
  ['date', '2026-03-05T23:30:00-05:00', Date.UTC(2026, 2, 5, 23, 30)],
  ['number', 'ca. 60', undefined],
  ['number', '', null],
] as const)('for a column of the type %s "%s" is %j, and undefined leaves the cell alone', (type, text, expected) => {
  expect(readCell({ type, config: {} }, text).value).toBe(expected)
})

test('a row is mapped by column ids, then by labels, and tells what it could not place', () => {
  const column = (id: string, label: string, type: TableColumn['type']): TableColumn => ({ id, label, type, config: {} })
  const columns = [column('c1', 'Name', 'text-short'), column('c2', 'Amount', 'number'), column('c3', 'Name', 'text-short')]
  const row = JSON.parse('{"c1":"Ann"," amount ":"3","Colour":"red","__proto__":1}')
  expect(mapRowSpecToCells(columns, row)).toEqual({ cells: { c1: 'Ann', c2: 3 }, unrecognised: ['Colour', '__proto__'] })
})
