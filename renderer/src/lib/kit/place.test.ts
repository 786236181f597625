import { expect, test } from 'vitest'
import { placeBeside, type Side } from './place.ts'

const size = { width: 200, height: 100 }

test.each<[string, [number, number], Side, [number, number, Side]]>([
  ['where it fits', [300, 100], 'below', [300, 136, 'below']],
  ['above, when there is no room below', [300, 700], 'below', [300, 594, 'above']],
  ['within the right edge', [990, 100], 'below', [816, 136, 'below']],
  ['to the left, when there is no room at the right', [900, 100], 'right', [694, 100, 'left']],
])('something floating stands %s', (_name, [left, top], side, [x, y, chosen]) => {
  // The window of the test is 1024 by 768.
  expect([innerWidth, innerHeight]).toEqual([1024, 768])
  expect(placeBeside({ left, top, width: 30, height: 30 }, size, side)).toEqual({ left: x, top: y, side: chosen })
})
