/*
 * Draws each shape at its default size and at extreme ones, then holds the registry's lookup,
 * search and category order to fixed answers. Paths are checked as text, so broken numbers are
 * caught without rendering. Several tests pin exact strings or counts, which means that a change
 * in path format, list order or number of shapes fails here even if the pictures look right.
 */
import { describe, expect, test } from 'vitest'
import { getShape, SHAPE_CATEGORIES, SHAPE_LIST, searchShapes, shapePorts, shapesInCategory } from '../registry.ts'
import { ALL } from './index.ts'
import { DEFAULT_PORTS, rect } from './kit.ts'
import { LEGACY_SHAPES } from './legacy.ts'

/**
 * At 1 by 1 fixed insets exceed the box; the two long sizes pull apart measures taken from the
 * width and from the height.
 */
const SIZES: [w: number, h: number][] = [
  [1, 1],
  [4000, 20],
  [20, 4000],
]

describe('every shape', () => {
  // Membership is by object identity. These shapes still have their paths checked but skip the
  // text area checks below.
  const older = new Set(LEGACY_SHAPES)
  test.each(ALL.map((shape) => [shape.id, shape] as const))('%s can be drawn at any size', (_, shape) => {
    for (const [w, h] of [[shape.w, shape.h] as const, ...SIZES]) {
      const { parts, text } = shape.draw(w, h)
      expect(parts.length).toBeGreaterThan(0)
      // A bare "M" passes the patterns below, so a shape without an outline needs no branch of its
      // own.
      for (const d of [...parts.map((part) => part.d), shape.outline?.(w, h) ?? 'M']) {
        expect(d).toMatch(/^M/)
        // Two spaces in a row would betray an empty piece joined into a path.
        expect(d).not.toMatch(/NaN|Infinity|undefined| {2}/)
        // A negative radius is drawn, but not as meant.
        expect(d).not.toMatch(/A-|A[\d.]+,-/)
      }
      if (older.has(shape)) continue
      expect(Math.min(text.x, text.y, text.w, text.h)).toBeGreaterThanOrEqual(0)
      // The small tolerance absorbs floating point error in sums of fractions.
      expect(text.x + text.w).toBeLessThanOrEqual(w + 1e-6)
      expect(text.y + text.h).toBeLessThanOrEqual(h + 1e-6)
    }
    for (const fraction of shapePorts(shape.id).flat()) expect(fraction >= 0 && fraction <= 1).toBe(true)
    expect(SHAPE_CATEGORIES).toContain(shape.category)
  })

  test('has an id of its own', () => expect(SHAPE_LIST).toHaveLength(ALL.length))
})

test('the palette', () => {
  // Counts follow the order of SHAPE_CATEGORIES, so moving a category fails this as well.
  const counts = SHAPE_CATEGORIES.map((category) => shapesInCategory(category).length)
  expect(counts).toEqual([62, 38, 30, 14, 12, 10, 8, 41, 15, 43, 16, 46, 9, 8, 51, 6])
  expect(SHAPE_LIST.slice(0, 3).map((shape) => shape.id)).toEqual(['process', 'decision', 'terminator'])
})

// The grid is the last part drawn. Rows of two and one cells count as two columns, the longest
// row; four empty rows still make one column, hence three lines across and none down.
test('a table follows its cells', () => {
  const draw = (cells?: string[][]) => getShape('table-2x2').draw(100, 100, { cells }).parts.at(-1)?.d
  expect(draw()).toBe('M50,0 L50,100 M0,50 L100,50')
  expect(draw([['a', 'b'], ['c']])).toBe(draw())
  expect(draw([[], [], [], []])).toBe('M0,25 L100,25 M0,50 L100,50 M0,75 L100,75')
})

// Radius 0 is a real choice and must give square corners, whereas undefined must act as if no
// style had been passed.
test('a box has the corners that it was given', () => {
  const draw = (radius?: number) => getShape('process').draw(100, 40, { style: { radius } }).parts[0]?.d
  expect([draw(0), draw(12)]).toEqual([rect(0, 0, 100, 40), rect(0, 0, 100, 40, 12)])
  expect(draw()).toBe(getShape('process').draw(100, 40).parts[0]?.d)
})

test.each([
  [5, 'M5,0 H15 A5,5 0 0 1 20,5 V5 A5,5 0 0 1 15,10 H5 A5,5 0 0 1 0,5 V5 A5,5 0 0 1 5,0 Z'],
  [0, 'M0,0 H20 V10 H0 Z'],
])('a rectangle with radius %s', (radius, d) => expect(rect(0, 0, 20, 10, radius)).toBe(d))

// "constructor" guards against finding a member inherited from Object.prototype, and "Process"
// shows that ids are case sensitive.
test('an unknown shape is a process', () => {
  for (const id of [undefined, '', 'constructor', 'Process']) expect(getShape(id).id).toBe('process')
  expect(shapePorts('nothing')).toBe(DEFAULT_PORTS)
})

// Case and surplus white space are ignored, and all words must match: "sticky yellow" leaves out
// the other stickies.
test.each([
  ['  sticky \t YELLOW ', ['sticky-yellow']],
  ['table 3x3', ['table-3x3']],
  ['yes no', ['decision']],
  ['zebra', []],
])('search for %j', (query, ids) => expect(searchShapes(query).map((shape) => shape.id)).toEqual(ids))
test('an empty search gives every shape', () => expect(searchShapes('  ')).toEqual(SHAPE_LIST))
