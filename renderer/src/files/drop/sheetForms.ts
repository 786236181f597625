// The first tab of a spreadsheet as it is shown: the results of its formulas, under their number formats.
import { formatCellValue } from '../../../../shared/interchange/cells/formatCellValue.ts'
import { type ClipboardForm, form, markdownTableOfTexts, tableNode } from '../../../../shared/interchange/forms.ts'
import { guessHeaderRow } from '../../../../shared/interchange/textRows.ts'
import { normalizeSheetBody } from '../../../../shared/sheets/body.ts'
import { computeSpills, evaluateCellDisplay } from '../../../../shared/sheets/evaluate.ts'
import { formatAt } from '../../../../shared/sheets/formats.ts'
import { regionOf, writeRows } from '../../../../shared/sheets/region.ts'

/** A page of text with more rows than this is no page any more. */
const MOST_ROWS = 500
const MOST_COLUMNS = 50

export function sheetForms(raw: unknown): ClipboardForm[] {
  const { sheets, names } = normalizeSheetBody(raw)
  const [sheet] = sheets
  if (!sheet) return []
  const spills = computeSpills(sheet, sheets, names)
  const height = Math.min(sheet.rows.length, MOST_ROWS)
  const width = Math.min(sheet.columns.length, MOST_COLUMNS)
  const all = Array.from({ length: height }, (_, r) =>
    Array.from({ length: width }, (__, c) =>
      formatCellValue(evaluateCellDisplay(sheet, r, c, sheets, spills, names), formatAt(sheet, r, c)?.numFmt),
    ),
  )
  const lastRow = all.findLastIndex((row) => row.some(Boolean))
  const lastColumn = Math.max(...all.map((row) => row.findLastIndex(Boolean)))
  if (lastRow < 0) return []
  const filled = all.slice(0, lastRow + 1).map((row) => row.slice(0, lastColumn + 1))
  const rows = writeRows(filled, regionOf())
  const table = { rows, header: guessHeaderRow(rows) }
  const lossy = [
    ...(sheets.length > 1 ? ['Only the first sheet came along.'] : []),
    ...(sheet.rows.length > MOST_ROWS || sheet.columns.length > MOST_COLUMNS ? ['Only the beginning of a large sheet came along.'] : []),
  ]
  return [form('rows', table, lossy), form('docNodes', [tableNode(table)], lossy), form('markdown', markdownTableOfTexts(rows), lossy)]
}
