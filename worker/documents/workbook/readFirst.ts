// The first tab of a workbook that is dropped somewhere, with what of the file stays behind.
import { type FirstSheet, MOST_DROPPED_BYTES, refuseCells, refuseLargeFile, refuseManyCells } from '../../../shared/sheets/cellsBlock.ts'
import { childOf, type OfficeParts, openParts } from '../package.ts'
import { isOle, isProtected, TOO_LARGE } from '../unpack.ts'
import { countDrawn } from './drawn.ts'
import { readCellStyles, readTabParts, type TabPart } from './look.ts'
import { cellsOf, keepResults, readValues, tabOf, usedArea, usesOldDates } from './read.ts'
import { resultsOf } from './results.ts'

const MOST_CELLS = 100_000

const readsOtherSheet = (formula: string): boolean => formula.replace(/"(?:[^"]|"")*"/g, '').includes('!')

/** What a block of cells has no room for. */
function leftBehind(parts: OfficeParts, part: TabPart): string[] {
  const drawn = countDrawn(parts, part)
  const found: [isThere: unknown, note: string][] = [
    [drawn.chart, 'Charts are not kept.'],
    [drawn.picture, 'Pictures are not kept.'],
    [drawn.shape, 'Shapes and text boxes are not kept.'],
    [drawn['pivot table'], 'Pivot tables become plain cells.'],
    [drawn.comment, 'Comments are not kept.'],
    [childOf(part.root, 'conditionalFormatting'), 'Conditional formatting is not kept.'],
    [childOf(part.root, 'dataValidations'), 'Data validation is not kept.'],
    [parts.names.some((name) => /^xl\/vbaProject\.bin$/i.test(name)), 'Macros are not kept.'],
  ]
  return found.flatMap(([isThere, note]) => (isThere ? note : []))
}

export function readFirstSheet(bytes: Uint8Array): FirstSheet {
  if (bytes.byteLength > MOST_DROPPED_BYTES) return refuseLargeFile(bytes.byteLength)
  if (isOle(bytes)) return refuseCells(isProtected(bytes) ? 'protected' : 'unreadable')
  try {
    return read(bytes)
  } catch (fault) {
    const reason = fault instanceof Error ? fault.message : ''
    if (reason === TOO_LARGE) return refuseLargeFile(bytes.byteLength)
    return refuseCells(/password|encrypt/i.test(reason) ? 'protected' : 'unreadable')
  }
}

function read(bytes: Uint8Array): FirstSheet {
  const parts = openParts(bytes)
  const tabs = readTabParts(parts, 1)
  const [part] = tabs
  const book = readValues(bytes, parts, tabs, 0)
  const [sheetName = ''] = book.SheetNames
  const sheet = book.Sheets[sheetName]
  if (!sheet || !part) return refuseCells('unreadable')
  const area = usedArea(sheet)
  if (!area) return refuseCells('empty')
  const count = (area.r2 - area.r + 1) * (area.c2 - area.c + 1)
  if (count > MOST_CELLS) return refuseManyCells(count, MOST_CELLS)
  let cut = 0
  let isUnknown = false
  for (const row of cellsOf(sheet)) {
    for (const cell of row ?? []) {
      if (!cell?.f || !readsOtherSheet(cell.f)) continue
      // The value that it last had stays.
      delete cell.f
      isUnknown ||= cell.v === undefined
      cut++
    }
  }
  // Their names stay in the file.
  const unknown = keepResults(sheet, new Set())
  if (isUnknown) {
    for (const { r, c, result } of resultsOf(bytes, sheetName)) {
      const cell = cellsOf(sheet)[r]?.[c]
      if (cell && !cell.f && cell.v === undefined) Object.assign(cell, { t: 's', v: result })
    }
  }
  const { rows, formats, merges, colWidths } = tabOf(sheet, sheetName, area, {
    part,
    styles: readCellStyles(parts),
    date1904: usesOldDates(book),
  })
  if (!rows.some((row) => row.some((text) => text.trim()))) return refuseCells('empty')
  const notes = [
    ...(book.SheetNames.length > 1 ? [`First sheet of ${book.SheetNames.length}.`] : []),
    ...(cut ? ['Formulas that read other sheets become their saved values.'] : []),
    ...(unknown ? ['Formulas not known here become their saved values.'] : []),
    ...leftBehind(parts, part),
  ]
  const origin = { r: area.r, c: area.c }
  return {
    ok: true,
    body: { kind: 'sheet', rows, origin, ...(formats && { formats }), ...(merges && { merges }), ...(colWidths && { colWidths }) },
    sheetName,
    notes,
  }
}
