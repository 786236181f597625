// For whoever reads a sheet as text and cannot calculate: behind each formula stands what it gives.
import { normalizeSheetBody, type SheetBody } from './body.ts'
import { calculatorFor } from './evaluate.ts'

export function sheetWithResults(raw: unknown): SheetBody {
  const body = normalizeSheetBody(raw)
  const calculator = calculatorFor(body.sheets, body.names)
  const read = (cell: string, tab: number, r: number, c: number) => {
    const result = cell.trimStart().startsWith('=') && calculator.text(tab, r, c)
    return result ? `${cell} → ${result}` : cell
  }
  const sheets = body.sheets.map((sheet, tab) => ({
    ...sheet,
    rows: sheet.rows.map((row, r) => row.map((cell, c) => read(cell, tab, r, c))),
  }))
  return { ...body, sheets }
}
