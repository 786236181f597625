import { expect, test } from 'vitest'
import type { WorkcentreLayout } from './layout.ts'
import { arrangementFor, noteArrangementLeft } from './workcentre.ts'

const layout = (tiles: Record<string, number>): WorkcentreLayout => ({
  cols: 12,
  items: Object.fromEntries(Object.entries(tiles).map(([id, y]) => [id, { x: 0, y, w: 4, h: 4 }])),
})

test('widgets that come back find the tiles as they were, unless somebody has moved one since', () => {
  const [all, two, one] = [layout({ a: 0, b: 4, c: 8 }), layout({ a: 0, c: 4 }), layout({ c: 0 })]
  noteArrangementLeft('desk', all, two)
  noteArrangementLeft('desk', two, one)
  expect(arrangementFor('desk', one, ['c'])).toBe(one)
  expect(arrangementFor('desk', one, ['a', 'c'])).toBe(two)
  expect(arrangementFor('desk', layout({ a: 0, c: 4 }), ['c', 'a', 'b'])).toBe(all)
  const moved = layout({ a: 4, c: 0 })
  expect([arrangementFor('desk', moved, ['a', 'b', 'c']), arrangementFor('other', two, ['a', 'b', 'c'])]).toEqual([moved, two])
})
