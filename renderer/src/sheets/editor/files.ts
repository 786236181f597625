// Workbooks of other programs: in, in place of this one, and out.
import { formatCellValue } from '../../../../shared/interchange/cells/formatCellValue.ts'
import { isObject } from '../../../../shared/records/common.ts'
import { cellKey } from '../../../../shared/sheets/address.ts'
import { normalizeSheetBody, type Sheet, type SheetBody } from '../../../../shared/sheets/body.ts'
import { MEASURED_ROWS, widthForFigures } from '../../../../shared/sheets/figureRoom.ts'
import { formatAt, withCellFormats } from '../../../../shared/sheets/formats.ts'
import { plainNumber, readWrittenAmount, roundDecimals } from '../../../../shared/sheets/numbers.ts'
import { withPlainAmounts } from '../../../../shared/sheets/plainAmounts.ts'
import { inOneWay } from '../../../../shared/sheets/region.ts'
import { growSheet } from '../../../../shared/sheets/structure.ts'
import { regionOf, settleBlock } from '../../../../shared/sheets/typedText.ts'
import { api } from '../../lib/api/index.ts'
import { BROUGHT_BACK, tellNotKept } from '../../lib/documents/imported.ts'
import { longestRow } from '../tools/cells.ts'
import { isFigure } from '../tools/headings.ts'
import { commitEdit } from './editing.ts'
import type { SheetSession } from './session.ts'

const textOf = (value: unknown): string => (typeof value === 'string' ? value : '')
const isFilled = ({ rows }: Sheet): boolean => rows.some((row) => row.some(Boolean))
const wordsOf = (error: unknown): string => (error instanceof Error ? error.message : String(error))

/** As many rows and columns as a new sheet has. */
const ROOM = { rows: 100, columns: 48 }

/** Below a list of any length stand its totals and the next entries. */
const FREE_ROWS = 50
const rowsWithRoom = ({ rows }: Sheet): number => Math.max(ROOM.rows, rows.length + FREE_ROWS)

/** Other programs' files end with their last filled cell, but people go on from there. */
export const withRoom = (sheet: Sheet): Sheet => growSheet(sheet, rowsWithRoom(sheet), ROOM.columns)

/** Bodies that agents or scripts wrote may name fewer columns than they fill, or no rows at all: every cell can be reached here. */
export function withEveryCell(body: SheetBody): SheetBody {
  const sheets = body.sheets.map((sheet) => {
    const width = longestRow(sheet.rows)
    if (!sheet.rows.length || !(width || sheet.columns.length)) return withRoom(sheet)
    // Filled to its last row, it would end there for the keyboard and the mouse.
    const isFull = sheet.rows.at(-1)?.some((text) => text !== '')
    return growSheet(sheet, isFull ? rowsWithRoom(sheet) : 0, width)
  })
  return { ...body, sheets }
}

/** The written figures of a column as they are shown, and the total that people add below them. */
function figuresIn(sheet: Sheet, c: number): string[] {
  let [total, last] = [0, 0]
  const shown = (text: string, r: number) => formatCellValue(text, formatAt(sheet, r, c)?.numFmt)
  const figures = sheet.rows.slice(0, MEASURED_ROWS).flatMap((row, r) => {
    const text = row[c] ?? ''
    if (!/^[-+]?\d/.test(text) || !isFigure(text)) return []
    total += Number(text) || 0
    last = r
    return [shown(text, r)]
  })
  return total ? [...figures, shown(plainNumber(roundDecimals(total, 6)), last)] : figures
}

/** Dates and amounts that had room in their columns have it here too. */
function withRoomForFigures(sheet: Sheet): Sheet {
  const widths = Object.entries(sheet.colWidths ?? {})
  return { ...sheet, colWidths: Object.fromEntries(widths.map(([c, width]) => [c, widthForFigures(width, figuresIn(sheet, Number(c)))])) }
}

/** A workbook tells dates and amounts from texts; plain text leaves them as people write them, unless they are settled already. */
export function bodyOfFile(given: unknown, fileName: string, isSettled = false): SheetBody {
  const body = normalizeSheetBody(given)
  const isPlainText = !isSettled && !/\.(?:xls\w?|ods)$/i.test(fileName)
  const settled = (sheet: Sheet) => (isPlainText ? { ...sheet, rows: settleBlock(sheet.rows, regionOf()) } : sheet)
  return { ...body, sheets: body.sheets.map((sheet) => withRoom(withRoomForFigures(settled(sheet)))) }
}

export async function importFile(session: SheetSession, onImported: (fileName: string) => void = () => {}): Promise<void> {
  if (session.readOnly) return
  commitEdit(session)
  session.tell('Importing…', 600_000)
  try {
    const answer: unknown = await api.sheet.import({ region: regionOf() })
    if (!isObject(answer) || answer.ok !== true || !answer.body) {
      session.tell((isObject(answer) && textOf(answer.error)) || null)
      return
    }
    const corner = { r: 0, c: 0 }
    const name = textOf(answer.name)
    const hadCells = session.state.body.sheets.some(isFilled)
    session.changeBody(bodyOfFile(answer.body, name, answer.isSettled === true), { anchor: corner, active: corner, reveal: corner })
    onImported(name)
    const replaced = hadCells ? ` ${BROUGHT_BACK}.` : ''
    session.tellOfStep(
      `Imported ${name || 'file'}. Values + formulas where available; styling is approximate.${replaced}${tellNotKept(textOf(answer.notKept))}`,
    )
  } catch (error) {
    session.tell(wordsOf(error))
  }
}

/** In a file whose fields are parted by commas "-1.234,50" is no number, and nobody could add it up. */
const DECIMAL_COMMA = /^[-+]?\d[\d.]*,(\d{1,2})$/
function withPoint(text: string): string {
  const decimals = DECIMAL_COMMA.exec(text)?.[1]
  const amount = decimals && readWrittenAmount(text)
  return typeof amount === 'number' ? amount.toFixed(decimals?.length) : text
}

/** Where the comma parts decimals, "1.125" would come back from a file as 1125, and "1,234" as little more than one. */
export function withClearAmounts(sheet: Sheet, { decimalComma } = regionOf()): Sheet {
  if (!decimalComma) return sheet
  const formats = { ...sheet.formats }
  const rows = sheet.rows.map((row, r) =>
    row.map((text, c) => {
      const key = cellKey(r, c)
      const shown = formatCellValue(text, formats[key]?.numFmt)
      const clear = inOneWay(shown)
      if (clear === shown) return text
      delete formats[key]
      return clear
    }),
  )
  return { ...sheet, rows, formats }
}

/** The open tab as other programs read plain text: results instead of formulas, up to the last filled row and column. */
export function valuesOf({ state, sheet, valueText }: SheetSession): SheetBody {
  const rows = sheet.rows.map((_, r) => sheet.columns.map((_, c) => withPoint(valueText(r, c))))
  const height = rows.findLastIndex((row) => row.some((text) => text !== '')) + 1
  const width = rows.reduce((widest, row) => Math.max(widest, row.findLastIndex((text) => text !== '') + 1), 0)
  const filled = { ...sheet, columns: sheet.columns.slice(0, width), rows: rows.slice(0, height).map((row) => row.slice(0, width)) }
  return { ...state.body, sheets: [filled], activeSheet: 0 }
}

/** What holds the open sheet alone leaves others out. */
export const isOneOfSeveral = ({ state }: SheetSession): boolean => state.body.sheets.filter(isFilled).length > 1

export async function exportFile(session: SheetSession, title: string, format: 'xlsx' | 'csv'): Promise<void> {
  commitEdit(session)
  try {
    const body = format === 'csv' ? valuesOf(session) : session.state.body
    const forFile = format === 'csv' ? withClearAmounts : withPlainAmounts
    const told = { ...body, sheets: body.sheets.map((sheet) => forFile(withCellFormats(sheet))) }
    const answer: unknown = await api.sheet.export({ title, body: told, format })
    const path = isObject(answer) ? textOf(answer.path) : ''
    const stays = body.sheets.some(({ charts, pivots }) => charts?.length || pivots?.length)
    const isPart = format === 'csv' && isOneOfSeveral(session)
    const notes = [
      isPart && ` Such a file holds one sheet: this is “${session.sheet.name}”.`,
      stays && ' Charts and pivot tables stay here: the file holds the cells.',
    ].filter(Boolean)
    const saved = `Saved ${path}${notes.length ? `.${notes.join('')}` : ''}`
    session.tell((isObject(answer) && textOf(answer.error)) || (path ? saved : null))
  } catch (error) {
    session.tell(wordsOf(error))
  }
}
