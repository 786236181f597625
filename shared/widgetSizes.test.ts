import { expect, test } from 'vitest'
import { clampToKindMin, measureTableWidgetWidth, startSizeFor, zoneFor } from './widgetSizes.ts'

test('a size is raised to the least its kind can be shown in', () => {
  expect(clampToKindMin('doc', { width: 200, height: 100 })).toEqual({ width: 320, height: 240 })
  expect(clampToKindMin('sticky', { width: 10 })).toEqual({ width: 180 })
  expect(clampToKindMin('section', { width: 10, height: 10 })).toEqual({ width: 10, height: 10 })
})

test('kinds that nobody listed have no start size and no zone', () => {
  expect([startSizeFor('constructor'), zoneFor('constructor'), zoneFor('meeting-record')]).toEqual([null, null, null])
  expect(startSizeFor('meeting-record')).toEqual({ width: 420, height: 440 })
})

test.each([
  [3, 580],
  [1, 280],
  [10, 1280],
  [[{ widthHint: 100 }, { widthHint: 125 }, {}], 500],
])('a table of %j columns is %i wide', (columns, width) => {
  expect(measureTableWidgetWidth(columns)).toBe(width)
})
