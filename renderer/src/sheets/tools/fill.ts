// The fill handle: a block of cells goes on in one direction, as the series that it holds, or repeated.
import type { Sheet } from '../../../../shared/sheets/body.ts'
import { formatAt, withNumberFormats } from '../../../../shared/sheets/formats.ts'
import { shiftFormulaRefs } from '../../../../shared/sheets/language/rewrite.ts'
import { isNumeric, readNumber } from '../../../../shared/sheets/numbers.ts'
import { extendFillSeries, writeNumber } from '../../../../shared/sheets/series.ts'
import { growSheet } from '../../../../shared/sheets/structure.ts'
import type { Direction, Selection } from '../grid/types.ts'
import { writeArea } from './cells.ts'

export type FillMode = 'copy' | 'series'

export function numericFill(values: readonly string[], count: number, mode: FillMode): string[] {
  const numbers = values.flatMap((value) => readNumber(value.trim()) ?? [])
  const last = numbers.at(-1)
  if (last === undefined) return new Array<string>(count).fill(values.at(-1) ?? '')
  const step = mode === 'copy' ? 0 : numbers.length < 2 ? 1 : last - (numbers.at(-2) ?? 0)
  return Array.from({ length: count }, (_, index) => writeNumber(last + step * (index + 1)))
}

function directionOf(source: Selection, target: Selection): Direction | null {
  if (target.r1 > source.r1) return 'down'
  if (target.r0 < source.r0) return 'up'
  if (target.c1 > source.c1) return 'right'
  return target.c0 < source.c0 ? 'left' : null
}

/** The range that a drag to a cell would fill: along the side on which it went further. */
export function fillTarget(source: Selection, r: number, c: number): Selection | null {
  const down = r > source.r1 ? r - source.r1 : r < source.r0 ? r - source.r0 : 0
  const right = c > source.c1 ? c - source.c1 : c < source.c0 ? c - source.c0 : 0
  if (!down && !right) return null
  return Math.abs(down) >= Math.abs(right)
    ? { ...source, r0: Math.min(source.r0, r), r1: Math.max(source.r1, r) }
    : { ...source, c0: Math.min(source.c0, c), c1: Math.max(source.c1, c) }
}

export interface FillOptions {
  mode?: FillMode
  /** Rows that keep what they hold. */
  except?: ReadonlySet<number>
}

export function fillCells(given: Sheet, source: Selection, target: Selection, { mode, except }: FillOptions = {}): Sheet {
  const direction = directionOf(source, target)
  if (!direction) return given
  const sheet = growSheet(given, target.r1 + 1, target.c1 + 1)
  const isUpright = direction === 'down' || direction === 'up'
  const sign = direction === 'down' || direction === 'right' ? 1 : -1
  const count = { down: target.r1 - source.r1, up: source.r0 - target.r0, right: target.c1 - source.c1, left: source.c0 - target.c0 }[
    direction
  ]
  const edge = { down: source.r1, up: source.r0, right: source.c1, left: source.c0 }[direction]
  const [from, to] = isUpright ? [source.r0, source.r1] : [source.c0, source.c1]
  // Up and left read their sources backwards, since they go on from the first cell.
  const places = Array.from({ length: to - from + 1 }, (_, index) => (sign > 0 ? from + index : to - index))
  const shift = (text: string, distance: number) =>
    text.trimStart().startsWith('=') ? shiftFormulaRefs(text, isUpright ? sign * distance : 0, isUpright ? 0 : sign * distance) : text

  const lines = new Map<number, string[]>()
  const valuesOf = (line: number) => {
    const known = lines.get(line)
    if (known) return known
    const values = places.map((place) => (isUpright ? sheet.rows[place]?.[line] : sheet.rows[line]?.[place]) ?? '')
    const isNumbers = values.some(isNumeric) && values.every((value) => value.trim() === '' || isNumeric(value))
    const filled = mode && isNumbers ? numericFill(values, count, mode) : extendFillSeries(values, count, shift)
    lines.set(line, filled)
    return filled
  }
  const first = sign > 0 ? edge + 1 : edge - count
  const last = first + count - 1
  const area = isUpright ? { r0: first, r1: last, c0: source.c0, c1: source.c1 } : { r0: source.r0, r1: source.r1, c0: first, c1: last }
  const distance = (r: number, c: number) => Math.abs((isUpright ? r : c) - edge) - 1
  const filled = writeArea(sheet, area, (r, c) => (except?.has(r) ? undefined : valuesOf(isUpright ? c : r)[distance(r, c)]))
  // A price goes on as a price.
  return withNumberFormats(filled, area, (r, c) => {
    if (except?.has(r) || !filled.rows[r]?.[c]) return undefined
    const place = places[distance(r, c) % places.length] ?? edge
    return (isUpright ? formatAt(sheet, place, c) : formatAt(sheet, r, place))?.numFmt
  })
}

/** As far down as the column beside the source has data; without one, the end of the sheet's data. */
export function fillEnd(sheet: Sheet, source: Selection, shown: (r: number, c: number) => string): number {
  for (const beside of [source.c0 - 1, source.c1 + 1]) {
    if (beside < 0 || beside >= sheet.columns.length) continue
    let end = source.r1
    while (end + 1 < sheet.rows.length && shown(end + 1, beside) !== '') end += 1
    if (end > source.r1) return end
  }
  const last = sheet.rows.findLastIndex((row) => row.some((text) => text !== ''))
  return Math.max(source.r1, last)
}
