// Work on the plain pixels of a painted layer.
import type { DrawBox } from '../doc/types.ts'
export type Rgba = readonly [r: number, g: number, b: number, a: number]
export const FILL_TOLERANCE = 0.12

export function parseHexColour(text: string): { r: number; g: number; b: number } | undefined {
  const digits = /^#?([\da-f]{3}|[\da-f]{6})$/i.exec(text.trim())?.[1]
  if (!digits) return undefined
  const whole = digits.length === 3 ? [...digits].map((digit) => digit + digit).join('') : digits
  const value = Number.parseInt(whole, 16)
  return { r: value >> 16, g: (value >> 8) & 255, b: value & 255 }
}

interface Pixels {
  data: Uint8ClampedArray | Uint8Array
  width: number
  height: number
}

/** Fills what hangs together with the start, run by run and without recursion, so that no area is too large. */
export function floodFillPixels({ data, width, height }: Pixels, x: number, y: number, fill: Rgba, tolerance = FILL_TOLERANCE): boolean {
  if (x < 0 || y < 0 || x >= width || y >= height) return false
  const start = (y * width + x) * 4
  const seed: Rgba = [data[start] ?? 0, data[start + 1] ?? 0, data[start + 2] ?? 0, data[start + 3] ?? 0]
  if (seed.every((channel, at) => channel === fill[at])) return false
  const most = tolerance ** 2 * 4 * 255 ** 2
  const visited = new Uint8Array(width * height)
  const isOpen = (column: number, row: number): boolean => {
    const pixel = row * width + column
    if (visited[pixel]) return false
    let off = 0
    for (let channel = 0; channel < 4; channel++) off += ((data[pixel * 4 + channel] as number) - (seed[channel] as number)) ** 2
    return off <= most
  }
  const seeds = [x, y]
  let hasChanged = false
  while (seeds.length) {
    const row = seeds.pop() as number
    let column = seeds.pop() as number
    while (column > 0 && isOpen(column - 1, row)) column--
    let isAbove = false
    let isBelow = false
    for (; column < width && isOpen(column, row); column++) {
      const pixel = row * width + column
      visited[pixel] = 1
      data.set(fill, pixel * 4)
      hasChanged = true
      const opensAbove = row > 0 && isOpen(column, row - 1)
      if (opensAbove && !isAbove) seeds.push(column, row - 1)
      isAbove = opensAbove
      const opensBelow = row < height - 1 && isOpen(column, row + 1)
      if (opensBelow && !isBelow) seeds.push(column, row + 1)
      isBelow = opensBelow
    }
  }
  return hasChanged
}

/** A line has a soft edge, which the filling stops at: without the colour below it a light seam would be left between the two. */
export function fillBelowEdges({ data, width, height }: Pixels, before: Pixels['data'], fill: Rgba): void {
  const isFilled = (pixel: number) => [0, 1, 2, 3].some((channel) => data[pixel * 4 + channel] !== before[pixel * 4 + channel])
  const edges: number[] = []
  for (let pixel = 0; pixel < width * height; pixel++) {
    const alpha = data[pixel * 4 + 3] as number
    if (alpha === 0 || alpha === 255 || isFilled(pixel)) continue
    const x = pixel % width
    const beside = [
      x > 0 && pixel - 1,
      x < width - 1 && pixel + 1,
      pixel >= width && pixel - width,
      pixel < width * (height - 1) && pixel + width,
    ]
    if (beside.some((other) => other !== false && isFilled(other))) edges.push(pixel)
  }
  for (const pixel of edges) {
    const share = (data[pixel * 4 + 3] as number) / 255
    for (let channel = 0; channel < 3; channel++)
      data[pixel * 4 + channel] = Math.round((data[pixel * 4 + channel] as number) * share + (fill[channel] as number) * (1 - share))
    data[pixel * 4 + 3] = 255
  }
}

/** What of a picture is not wholly transparent, in whole pixels. */
export function paintedPart({ data, height, width }: { data: Uint8ClampedArray; width: number; height: number }): DrawBox | undefined {
  let [left, top, right, bottom] = [width, height, -1, -1]
  for (let at = 3, y = 0; y < height; y++)
    for (let x = 0; x < width; x++, at += 4) {
      if (!data[at]) continue
      if (x < left) left = x
      if (x > right) right = x
      if (y < top) top = y
      bottom = y
    }
  return right < 0 ? undefined : { x: left, y: top, w: right + 1 - left, h: bottom + 1 - top }
}
