import { expect, test } from 'vitest'
import { fillBelowEdges, floodFillPixels, paintedPart } from './pixels.ts'

const row = (...pixels: number[][]) => ({ data: new Uint8ClampedArray(pixels.flat()), width: pixels.length, height: 1 })
const RED = [255, 0, 0, 255] as const

test('a filled area meets the soft edge of a line without a seam', () => {
  const pixels = row([0, 0, 0, 0], [0, 0, 0, 0], [0, 0, 0, 128], [0, 0, 0, 255], [0, 0, 0, 128])
  const before = pixels.data.slice()
  expect(floodFillPixels(pixels, 0, 0, RED)).toBe(true)
  fillBelowEdges(pixels, before, RED)
  expect([...pixels.data]).toEqual([...RED, ...RED, 127, 0, 0, 255, 0, 0, 0, 255, 0, 0, 0, 128])
})

test('of a picture only what is painted counts', () => {
  expect(paintedPart(row([0, 0, 0, 0], [9, 9, 9, 1], [9, 9, 9, 9], [0, 0, 0, 0]))).toEqual({ x: 1, y: 0, w: 2, h: 1 })
  expect(paintedPart(row([0, 0, 0, 0]))).toBeUndefined()
})
