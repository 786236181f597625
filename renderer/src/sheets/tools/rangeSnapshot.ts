// A selection in every form that its copy offers.
import { writeCellsPayload } from '../../../../shared/interchange/cells/block.ts'
import { cellsMarkup, filledCells, shownRows } from '../../../../shared/interchange/cells/look.ts'
import { guessHeaderRow, writeTextRows } from '../../../../shared/interchange/textRows.ts'
import type { Sheet } from '../../../../shared/sheets/body.ts'
import { regionOf, writeRows } from '../../../../shared/sheets/region.ts'
import type { Cell, Selection } from '../grid/types.ts'
import { buildCellsSnippetBody } from './cellsPayload.ts'

export interface RangeCopySnapshot {
  /** The cells as typed, with tabs between them. */
  tsv: string
  /** For other sheets; null when the range holds nothing worth it. */
  json: string | null
  origin: Cell
  /** What each cell shows. */
  values: string[][]
  /** Values and looks for every other program; empty for nothing, and for more than one of them reads in a moment. */
  markup: string
}

const MOST_MARKED_UP = 20_000

export function buildRangeCopySnapshot(
  sheet: Sheet,
  { r0, c0, r1, c1 }: Selection,
  shown: (r: number, c: number) => string,
): RangeCopySnapshot {
  // A cell shows what was typed, unless that is a formula; an empty one may show the result of another.
  const shownAt = (text: string, r: number, c: number) => (text === '' || text.startsWith('=') ? shown(r, c) : text)
  const shownIn = (rows: readonly (readonly string[])[], from: Cell) =>
    rows.map((row, r) => row.map((text, c) => shownAt(text, from.r + r, from.c + c)))
  const origin = { r: r0, c: c0 }
  const [height, width] = [r1 - r0 + 1, c1 - c0 + 1]
  const typed = Array.from({ length: height }, (_, r) => {
    const row = sheet.rows[r0 + r] ?? []
    if (c0 === 0 && row.length === width) return row
    return row.length > c1 ? row.slice(c0, c1 + 1) : Array.from({ length: width }, (__, c) => row[c0 + c] ?? '')
  })
  const tsv = writeTextRows(typed)
  const values = shownIn(typed, origin)
  const body = buildCellsSnippetBody(sheet, { r0, c0, r1, c1 })
  if (!body) return { tsv, json: null, origin, values, markup: '' }
  const block = body.origin ?? origin
  const blockWidth = body.rows[0]?.length ?? 0
  const widths = Array.from({ length: blockWidth }, (_, c) => [c, sheet.colWidths?.[block.c + c] ?? 0] as const).filter(
    ([, size]) => size > 0,
  )
  if (widths.length) body.colWidths = Object.fromEntries(widths)
  const isSame = block.r === r0 && block.c === c0 && body.rows.length === height && blockWidth === width
  const display = isSame ? values : shownIn(body.rows, block)
  const differs = display.some((row, r) => row.some((text, c) => text !== body.rows[r]?.[c]))
  const filled = filledCells(display)
  const isSmall = filled.length > 0 && filled.length * (filled[0]?.length ?? 0) <= MOST_MARKED_UP
  const rows = isSmall ? writeRows(shownRows(body, filled), regionOf()) : []
  const markup = isSmall ? cellsMarkup({ rows, header: guessHeaderRow(rows), body }) : ''
  return { tsv, json: writeCellsPayload({ body, ...(differs && { values: display }) }), origin, values, markup }
}
