// Digits are wider here than in other programs: a column of their files, as narrow as there, would round its figures or hide them.

const DIGIT_WIDTH = { here: 8.4, there: 6 } as const
/** Pixels: in a row as high as two lines a text wraps; in less, more of it shows on one. */
export const TWO_LINES = 40

/** Left and right of a figure. */
const PADDING = 12

/** Of a long column the first rows tell how long its figures are. */
export const MEASURED_ROWS = 1000

/** How wide such a column is here. What had no room there either needs none. */
export function widthForFigures(width: number, figures: Iterable<string>): number {
  let longest = 0
  for (const { length } of figures) if (length > longest && length * DIGIT_WIDTH.there <= width) longest = length
  return Math.max(width, Math.ceil(longest * DIGIT_WIDTH.here + PADDING))
}
