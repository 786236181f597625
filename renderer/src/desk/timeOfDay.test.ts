import { expect, test } from 'vitest'
import { timeOfDayTint } from './timeOfDay.ts'

const at = (hour: number, minute = 0) => timeOfDayTint(new Date(2026, 5, 1, hour, minute))

test.each([
  [6, 0, { hue: 210, warmth: 0.25, sunX: 0, sunOpacity: 0, label: 'Dawn' }],
  [13, 0, { warmth: 0.9, sunX: 50, sunOpacity: 0.45, label: 'Midday' }],
  [20, 0, { hue: 15, warmth: 0.4, label: 'Dusk' }],
  [20, 30, { hue: 250, label: 'Evening' }],
  [23, 30, { label: 'Night' }],
  [4, 0, { label: 'Late night' }],
  [5, 30, { label: 'Night' }],
] as const)('the light at %i:%i', (hour, minute, tint) => {
  expect(at(hour, minute)).toMatchObject(tint)
})
