import { expect, test } from 'vitest'
import { clickedBox } from './gestures.ts'

test.each([
  ['words begin at the click', 'text', { x: 20, y: 30 }, { x: 20, y: 30 }],
  ['and stay on the page', 'text', { x: 700, y: 990 }, { x: 200, y: 900 }],
  ['a shape has its middle there', 'rect', { x: 400, y: 500 }, { x: 100, y: 450 }],
])('%s', (_, kind, click, at) => {
  expect(clickedBox(kind, click, { w: 600, h: 100 }, { w: 800, h: 1000 })).toEqual({ ...at, w: 600, h: 100 })
})
