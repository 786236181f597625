import { expect, test } from 'vitest'
import type { Sheet } from '../../../../shared/sheets/body.ts'
import { Calculator } from '../../../../shared/sheets/engine/calculator.ts'
import { Axis } from './axis.ts'
import { colorScaleColor, dataBarFraction, iconForValue } from './colours.ts'
import { Painter } from './painter.ts'
import { fittingText } from './textWidth.ts'

test('an axis finds what lies at a place, over hidden lines and own sizes', () => {
  const axis = new Axis(6, 10, { 1: 30 }, new Set([2, 5]))
  expect([0, 9, 10, 39, 40, 59, 1000].map((place) => axis.at(place))).toEqual([0, 0, 1, 1, 3, 4, 4])
  expect([axis.total, axis.size(2), axis.next(1, 1), axis.next(4, 1), axis.next(3, -1)]).toEqual([60, 0, 3, 4, 1])
})

const rule = { id: 'r', range: 'A1', op: 'notEmpty' } as const
test('scales, bars and icons by where a value lies', () => {
  expect([0, 50, 100].map((value) => colorScaleColor({ ...rule, midColor: '#ffeb84' }, value, 0, 100))).toEqual([
    '#f8696b',
    '#ffeb84',
    '#63be7b',
  ])
  expect([-5, 0, 5].map((value) => dataBarFraction(value, -5, 5))).toEqual([0, 0.5, 1])
  expect([2, 4, 8].map((value) => dataBarFraction(value, 2, 8))).toEqual([0.25, 0.5, 1])
  expect([33, 34, 66, 67].map((value) => iconForValue(rule, value, 0, 100).char)).toEqual(['↓', '→', '→', '↑'])
})

test('a cell shows its result under format and rules, errors in red over every colour', () => {
  const sheet: Sheet = {
    id: 'one',
    name: 'One',
    columns: ['A', 'B'],
    rows: [
      ['7', '=1/0'],
      ['=SEQUENCE(2)', 'abc'],
      ['', ''],
    ],
    formats: { '0,0': { numFmt: { kind: 'currency', decimals: 2, symbol: '£' }, bg: '#ffffff' }, '0,1': { color: '#0000ff' } },
    condRules: [
      { id: '1', range: 'A1:A3', op: 'gt', value: '5', bg: '#fecaca', bold: true },
      { id: '2', range: 'A1', kind: 'dataBar', op: 'notEmpty' },
    ],
    validations: [{ id: 'v', range: 'B2:B3', rule: { kind: 'list', values: ['yes', 'no'] } }],
  }
  const calculator = new Calculator({ sheets: [sheet] })
  calculator.compute()
  calculator.text(0, 0, 0)
  const painter = new Painter(calculator, 0, sheet)
  expect(painter.look(0, 0)).toMatchObject({ text: '£7.00', align: 'right', bg: '#fecaca', format: { bold: true }, bar: { fraction: 1 } })
  expect(painter.look(0, 1)).toMatchObject({ text: '#DIV/0!', color: '#ef4444' })
  expect(painter.look(2, 0)).toMatchObject({ text: '2', color: '#7c6cf0' })
  expect(painter.look(1, 1)).toMatchObject({ invalid: true, choices: ['yes', 'no'] })
  expect(painter.look(2, 1).invalid).toBeUndefined()
  const precise = { ...sheet, rows: [['=2/3']], formats: { '0,0': { numFmt: { kind: 'number', decimals: 8 } } } } satisfies Sheet
  calculator.update({ sheets: [precise] })
  calculator.compute()
  expect(new Painter(calculator, 0, precise).look(0, 0).text).toBe('0.66666667')
})

test.each([
  [
    ['2026-03-01', '5', '10'],
    [undefined, 0.5, 1],
  ],
  [
    ['Shift', '0', '4:00', '8:00'],
    [undefined, undefined, 0.5, 1],
  ],
  [
    ['Cups', '0', '0'],
    [undefined, 0, 0],
  ],
])('bars in %j', (cells, fractions) => {
  const condRules = [{ id: '1', range: 'A1:A9', kind: 'dataBar', op: 'notEmpty' } as const]
  const sheet: Sheet = { id: 'one', name: 'One', columns: ['A'], rows: cells.map((cell) => [cell]), condRules }
  const calculator = new Calculator({ sheets: [sheet] })
  calculator.compute()
  const painter = new Painter(calculator, 0, sheet)
  expect(cells.map((_, r) => painter.look(r, 0).bar?.fraction)).toEqual(fractions)
})

const fixed = { numFmt: { kind: 'number', decimals: 8, thousands: false } } as const
test.each([
  ['3.14159265358979', undefined, '3.1416'],
  ['1999.9996', undefined, '2000'],
  ['3.14159265', fixed, '###'],
  ['1234567.5', undefined, '###'],
  ['0.0000012', undefined, '###'],
  ['2026-01-31', undefined, '###'],
])('where six digits have room, %s reads %s', (text, format, shown) => {
  const look = { text, display: text, format, align: 'right', isNumber: !text.includes('-'), color: undefined, bg: undefined } as const
  expect(fittingText(look, 60)).toBe(shown)
})
