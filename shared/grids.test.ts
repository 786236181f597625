import { expect, test } from 'vitest'
import { guessColumn } from './grids.ts'

test.each([
  [['€980', '-€1,240.50', '0'], { type: 'number', config: { prefix: '€' } }],
  [['12,50 €', '1.250,00 €'], { type: 'number', config: { suffix: '€' } }],
  [['8%', '12,5%'], { type: 'number', config: { suffix: '%' } }],
  [['-543,72', '1.250,00-'], { type: 'number', config: {} }],
  [['12,- €', '1.250,– €', '9,50 €'], { type: 'number', config: { suffix: '€' } }],
  [['$5', '€5'], { type: 'text-short' }],
  [['555 123', '030 1234'], { type: 'text-short' }],
  [['007', '12'], { type: 'text-short' }],
  [['2026-01-05 00:00', '2026-01-06 10:30'], { type: 'date', config: { withTime: true } }],
  [['5.1.2026'], { type: 'date', config: { withTime: false } }],
])('%j asks for the column %j', (texts, column) => {
  expect(guessColumn(texts)).toEqual(column)
})
