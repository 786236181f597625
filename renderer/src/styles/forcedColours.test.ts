import { expect, test } from 'vitest'
import { outlineFor } from './forcedColours.ts'

test.each([
  ['var(--shadow-paper)', '1px solid ButtonBorder'],
  ['inset 0 0 0 1px var(--edge-field)', '1px solid ButtonBorder'],
  ['inset 0 0 0 1.5px var(--accent-edge)', '2px solid Highlight'],
  ['0 0 0 2px color-mix(in srgb, var(--load) 40%, transparent)', '1px solid ButtonBorder'],
  ['none', null],
  ['', null],
])('the shadow “%s” becomes the outline %s', (shadow, outline) => {
  expect(outlineFor(shadow)).toBe(outline)
})
