// An area of a tab as a block of its own, with the styles, merges and rules that lie in it.
import { cellKey, parseRange, type Rect } from '../../sheets/address.ts'
import type { CellFormat, Merge, Sheet } from '../../sheets/body.ts'
import { withCellFormats } from '../../sheets/formats.ts'
import type { CellsBody } from './block.ts'

function hasFields(format: CellFormat): boolean {
  for (const _ in format) return true
  return false
}
const holds = (area: Rect, merge: Merge) => merge.r1 >= area.r1 && merge.r2 <= area.r2 && merge.c1 >= area.c1 && merge.c2 <= area.c2

/** Null when there is nothing in it. Merges that stick out are left out. */
export function cellsOfSheet(sheet: Sheet, area: Rect): CellsBody | null {
  const { r1, c1, r2, c2 } = area
  if (r1 < 0 || c1 < 0) return null
  const width = c2 - c1 + 1
  const rows = Array.from({ length: r2 - r1 + 1 }, (_, r) => {
    const row = sheet.rows[r1 + r] ?? []
    return row.length > c2 ? row.slice(c1, c2 + 1) : Array.from({ length: width }, (__, c) => row[c1 + c] ?? '')
  })
  const formats: Record<string, CellFormat> = {}
  const known = withCellFormats(sheet, r1, r2).formats ?? {}
  const isAll = r1 === 0 && c1 === 0
  for (const key in known) {
    const comma = key.indexOf(',')
    const [r, c] = [Number(key.slice(0, comma)), Number(key.slice(comma + 1))]
    const format = known[key]
    if (format && r >= r1 && r <= r2 && c >= c1 && c <= c2 && hasFields(format)) formats[isAll ? key : cellKey(r - r1, c - c1)] = format
  }
  const moved = (rect: Rect): Rect => ({ r1: rect.r1 - r1, c1: rect.c1 - c1, r2: rect.r2 - r1, c2: rect.c2 - c1 })
  const merges = (sheet.merges ?? []).filter((merge) => holds(area, merge)).map(moved)
  const validations = (sheet.validations ?? []).flatMap(({ range, rule, strict }) => {
    const rect = parseRange(range)
    if (!rect) return []
    const met = { r1: Math.max(rect.r1, r1), c1: Math.max(rect.c1, c1), r2: Math.min(rect.r2, r2), c2: Math.min(rect.c2, c2) }
    return met.r1 > met.r2 || met.c1 > met.c2 ? [] : [{ ...moved(met), rule, ...(strict && { strict: true }) }]
  })
  const hasFormats = Object.keys(formats).length > 0
  if (!hasFormats && !merges.length && !validations.length && rows.every((row) => row.every((text) => !text.trim()))) return null
  return {
    kind: 'sheet',
    rows,
    origin: { r: r1, c: c1 },
    ...(hasFormats && { formats }),
    ...(merges.length && { merges }),
    ...(validations.length && { validations }),
  }
}

/** From the first cell to the last one that holds something. */
export function usedCells(sheet: Sheet): CellsBody | null {
  const r2 = sheet.rows.findLastIndex((row) => row.some((text) => text.trim()))
  const c2 = sheet.rows.reduce(
    (last, row) =>
      Math.max(
        last,
        row.findLastIndex((text) => text.trim() !== ''),
      ),
    -1,
  )
  if (r2 < 0) return null
  const body = cellsOfSheet(sheet, { r1: 0, c1: 0, r2, c2 })
  const widths = Object.entries(sheet.colWidths ?? {}).filter(([c, width]) => Number(c) <= c2 && Number.isFinite(width) && width > 0)
  return body && { ...body, ...(widths.length && { colWidths: Object.fromEntries(widths) }) }
}
