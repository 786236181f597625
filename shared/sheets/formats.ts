// The look of cells: each has a format of its own or that of its whole column, so that a format for a million cells is stored once.
import { cellKey } from './address.ts'
import type { CellFormat, NumberFormat, Sheet } from './body.ts'

type Formatted = Pick<Sheet, 'formats' | 'columnFormats'>

export const formatAt = ({ formats, columnFormats }: Formatted, r: number, c: number): CellFormat | undefined =>
  formats?.[cellKey(r, c)] ?? columnFormats?.[c]

export interface FormattedArea {
  r0: number
  c0: number
  r1: number
  c1: number
}

/**
 * Gives every cell of an area the format that `change` makes of its own; null takes it away. The rows in `except` keep theirs, unless
 * whole columns are meant.
 */
export function changeFormats(
  sheet: Sheet,
  area: FormattedArea,
  change: (before: CellFormat | undefined) => CellFormat | null,
  except?: ReadonlySet<number>,
): Sheet {
  const { r0, c0, r1, c1 } = area
  const columnFormats = { ...sheet.columnFormats }
  const formats = { ...sheet.formats }
  const put = (key: string, c: number, next: CellFormat | null) => {
    if (next) formats[key] = next
    // Without a format of its own the cell would take that of its column.
    else if (columnFormats[c]) formats[key] = {}
    else delete formats[key]
  }
  if (r0 === 0 && r1 > 0 && r1 >= sheet.rows.length - 1) {
    for (let c = c0; c <= c1; c++) {
      const next = change(columnFormats[c])
      if (next) columnFormats[c] = next
      else delete columnFormats[c]
    }
    for (const [key, before] of Object.entries(formats)) {
      const c = Number(key.slice(key.indexOf(',') + 1))
      if (c >= c0 && c <= c1) put(key, c, change(before))
    }
    return { ...sheet, formats, columnFormats }
  }
  for (let r = r0; r <= r1; r++) {
    if (except?.has(r)) continue
    for (let c = c0; c <= c1; c++) put(cellKey(r, c), c, change(formatAt(sheet, r, c)))
  }
  return { ...sheet, formats }
}

/** The cells of an area show their figures as others do; where `formatOf` gives nothing they keep their way. */
export function withNumberFormats(
  sheet: Sheet,
  { r0, c0, r1, c1 }: FormattedArea,
  formatOf: (r: number, c: number) => NumberFormat | undefined,
): Sheet {
  const changed: Record<string, CellFormat> = {}
  for (let r = r0; r <= r1; r++) {
    for (let c = c0; c <= c1; c++) {
      const numFmt = formatOf(r, c)
      const before = formatAt(sheet, r, c)
      if (numFmt && numFmt !== before?.numFmt) changed[cellKey(r, c)] = { ...before, numFmt }
    }
  }
  return Object.keys(changed).length ? { ...sheet, formats: { ...sheet.formats, ...changed } } : sheet
}

/** For readers that know only single cells: the formats of columns with each of their cells that shows something, within these rows. */
export function withCellFormats(sheet: Sheet, from = 0, to = sheet.rows.length - 1): Sheet {
  const { columnFormats, ...rest } = sheet
  const columns = Object.entries(columnFormats ?? {})
  if (!columns.length) return sheet
  const formats = { ...sheet.formats }
  for (const [column, format] of columns) {
    const c = Number(column)
    for (let r = from; r <= to; r++) if (sheet.rows[r]?.[c]) formats[cellKey(r, c)] ??= format
  }
  return { ...rest, formats }
}
