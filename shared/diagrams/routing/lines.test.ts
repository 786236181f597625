/*
 * Pins the geometry helpers to exact results: path text, cleaned points, angles, crossings,
 * samples and arrow heads. Inputs are mostly written as flat lists of coordinates, which a helper
 * turns into points. Paths are compared as whole strings, so a change in number format or command
 * order fails here just as a wrong shape does.
 */
import { describe, expect, test } from 'vitest'
import { arrowHeadPath } from './arrowHeads.ts'
import {
  buildLinePath,
  countCrossings,
  cubicPath,
  fractionNear,
  lineAngles,
  pointAlong,
  sampleCubics,
  segmentCrossing,
  simplifyPoints,
  splineSegments,
} from './lines.ts'

/**
 * Reads the numbers two by two as x and y; an odd number left over at the end is dropped.
 */
const points = (...xy: number[]) => Array.from({ length: xy.length / 2 }, (_, i) => ({ x: xy[2 * i] ?? 0, y: xy[2 * i + 1] ?? 0 }))

test.each([
  ['a corner', points(0, 0, 100, 0, 100, 100), 10, undefined, 'M0,0 L90,0 Q100,0 100,10 L100,100'],
  ['a corner wider than its segments', points(0, 0, 100, 0, 100, 100), 80, undefined, 'M0,0 L50,0 Q100,0 100,50 L100,100'],
  ['a hop to the right', points(0, 0, 100, 0), 0, [50], 'M0,0 L45,0 A5,5 0 0 1 55,0 L100,0'],
  ['a hop to the left', points(100, 0, 0, 0), 0, [50], 'M100,0 L55,0 A5,5 0 0 0 45,0 L0,0'],
  ['one point', points(5, 5), 0, undefined, ''],
  ['two equal points', points(5, 5, 5, 5), 0, undefined, 'M5,5 L5,5'],
])('the path of %s', (_, line, radius, hops, path) => {
  // The hops go on segment 0 with the default radius of 5, so a hop at 50 spans 45 to 55.
  expect(buildLinePath(line, radius, hops && new Map([[0, hops]]))).toBe(path)
})

test('needless points go, a turning back stays', () => {
  expect(simplifyPoints(points(0, 0, 0, 0, 5, 0, 10, 0, 10, 5))).toEqual(points(0, 0, 10, 0, 10, 5))
  // 10 back to 5 lies on the same straight line but reverses, so the middle point has to stay.
  expect(simplifyPoints(points(0, 0, 10, 0, 5, 0))).toHaveLength(3)
})

test('a line runs into its ends at these angles', () => {
  // Angles point towards the end in question: from (10,0) back to (0,0) is 180. With y downwards,
  // running down is 90.
  expect(lineAngles(points(0, 0, 10, 0))).toEqual({ start: 180, end: 0 })
  expect(lineAngles(points(0, 0, 0, 0, 0, 10))).toEqual({ start: -90, end: 90 })
  expect(lineAngles(points(3, 3))).toEqual({ start: 0, end: 0 })
})

test('only segments that cross inside both count as crossing', () => {
  const [a, b, c, d, e] = points(0, 0, 10, 0, 5, -5, 5, 5, 10, -5)
  if (!a || !b || !c || !d || !e) throw new Error('points')
  expect(segmentCrossing(a, b, c, d)).toEqual({ x: 5, y: 0 })
  // This segment passes through b itself, and touching an end does not count.
  expect(segmentCrossing(a, b, e, { x: 10, y: 5 })).toBeUndefined()
  expect(countCrossings([a, b], points(2, 0, 8, 0))).toBe(0)
})

describe('curves', () => {
  test('pass through all points, each joint listed once', () => {
    const segments = splineSegments(points(0, 0, 10, 10, 20, 0))
    const samples = sampleCubics(segments, 12)
    // Two segments of 12 steps share their joint: 12 + 12 + 1 = 25.
    expect(samples).toHaveLength(25)
    expect([samples[0], samples[12], samples[24]]).toEqual(points(0, 0, 10, 10, 20, 0))
  })
  test('are written with hundredths', () => {
    const [a, c1, c2, b] = points(-0.001, 0, 12.3456, -0.125, 20, 5, 30, 5)
    if (!a || !b || !c1 || !c2) throw new Error('points')
    // -0.001 must come out as 0 without a minus sign, or equal paths would differ as text.
    expect(cubicPath([{ a, c1, c2, b }])).toBe('M0,0 C12.35,-0.12 20,5 30,5')
    expect(cubicPath([])).toBe('')
  })
})

test('a label dragged to a point of the line is found there again', () => {
  const line = points(0, 0, 100, 0, 100, 50)
  // The line is 150 long, so 0.9 means 135: 35 down the second piece, at (100,35).
  for (const at of [0, 0.2, 0.5, 0.9, 1]) expect(fractionNear(line, pointAlong(line, at))).toBeCloseTo(at)
})

test('arrow heads', () => {
  const tip = { x: 100, y: 50 }
  expect(arrowHeadPath('arrow', tip, 0, 10)).toEqual([{ d: 'M100,50 L90,45.5 L90,54.5 Z', fill: 'stroke' }])
  // A size of 0 counts as none given.
  expect(arrowHeadPath('arrow', tip, 0, 0)).toEqual(arrowHeadPath('arrow', tip, 0))
  expect(arrowHeadPath('crowZeroOrOne', tip, 90).map((part) => part.fill)).toEqual(['none', 'background'])
  expect(arrowHeadPath('none', tip, 0)).toEqual([])
  expect(arrowHeadPath('unheard-of', tip, 0)).toEqual([])
})
