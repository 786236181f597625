// What a sheet shows in other documents: the cells of its open tab that hold something, without what is hidden.
import { filledCells, type ShownCells } from '../../../shared/interchange/cells/look.ts'
import { guessHeaderRow } from '../../../shared/interchange/textRows.ts'
import { cellKey } from '../../../shared/sheets/address.ts'
import { type CellFormat, normalizeSheetBody } from '../../../shared/sheets/body.ts'
import { Calculator } from '../../../shared/sheets/engine/calculator.ts'
import { collapsed } from '../../../shared/sheets/structure.ts'
import { inkOn } from './grid/colours.ts'
import { Painter } from './grid/painter.ts'
import { hiddenRows } from './tools/hidden.ts'
import { sheetUsedRange } from './tools/printModel.ts'

const between = (from: number, to: number, without: ReadonlySet<number>) =>
  Array.from({ length: to - from + 1 }, (_, at) => from + at).filter((index) => !without.has(index))

export function shownPlaces(body: unknown) {
  const read = normalizeSheetBody(body)
  const { activeSheet } = read
  const sheet = read.sheets[activeSheet]
  const used = sheet && sheetUsedRange(sheet)
  if (!sheet || !used) return null
  const calculator = new Calculator(read)
  calculator.compute()
  const hidden = hiddenRows(sheet, (r, c) => calculator.text(activeSheet, r, c))
  const [rows, columns] = [between(used.r1, used.r2, hidden), between(used.c1, used.c2, collapsed(sheet.colGroups))]
  return { painter: new Painter(calculator, activeSheet, sheet), rows, columns }
}

/** For files and paper: at most so many rows, and how many there are. */
export function shownCells(body: unknown, most: number): (ShownCells & { count: number }) | null {
  const places = shownPlaces(body)
  if (!places) return null
  const formats: Record<string, CellFormat> = {}
  const all = places.rows.slice(0, most).map((r, at) =>
    places.columns.map((c, index) => {
      const { text, align, bg, color = bg && inkOn(bg), format: { bold, italic, underline } = {} } = places.painter.look(r, c)
      formats[cellKey(at, index)] = { align, ...(bg && { bg }), ...(color && { color }), bold, italic, underline } as CellFormat
      return text
    }),
  )
  // Behind the last text there may be pages of painted cells.
  const rows = filledCells(all)
  const count = rows.length < most ? rows.length : places.rows.length
  return rows.length ? { rows, header: guessHeaderRow(rows), body: { kind: 'sheet', rows, formats }, count } : null
}
