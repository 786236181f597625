// Puts what AI has made into a tab. Each of these is one change, so that one Undo takes it back.
import { headerDisplayName, MAX_ROWS } from '../../../../shared/sheets/address.ts'
import type { Sheet, SheetBody } from '../../../../shared/sheets/body.ts'
import { applyFormulaProposal, type FormulaProposal } from '../../../../shared/sheets/entry.ts'
import { remapFormulaRefs } from '../../../../shared/sheets/language/rewrite.ts'
import { growSheet } from '../../../../shared/sheets/structure.ts'
import { type SheetSession, sheetOf } from '../editor/session.ts'
import { freeTabName } from '../editor/tabs.ts'
import type { Cell } from '../grid/types.ts'
import { writeArea } from '../tools/cells.ts'
import { headingRow } from '../tools/headings.ts'

const GONE = 'The sheet this was made for is not there any more.'
const CHANGED = 'This cell has changed since. Ask again.'
const FULL = 'This sheet has no room for so many rows.'

export const namesOf = ({ columns }: Pick<Sheet, 'columns'>): string[] => columns.map((header, c) => headerDisplayName(header, c).trim())
/** The same, or what somebody typed over the columns in place of names. */
export function headingsOf(sheet: Sheet): string[] {
  const headings = sheet.rows[headingRow(sheet)]
  return headings ? sheet.columns.map((_, c) => headings[c]?.trim() ?? '') : namesOf(sheet)
}

/**
 * Columns that have these names already stay where they are. The others take empty columns without a name, from the left, then new
 * ones. `taken`: a column that is about to be written.
 */
function placeColumns(given: Sheet, headers: readonly string[], taken = -1): { sheet: Sheet; places: readonly number[] } {
  const names = headingsOf(given)
  const free = names.map((name, c) => name === '' && c !== taken)
  for (const row of given.rows) for (let c = 0; c < row.length; c++) if (row[c]) free[c] = false
  const places: number[] = []
  for (const header of headers) {
    const known = names.findIndex((name, c) => name.toLowerCase() === header.toLowerCase() && !places.includes(c))
    const empty = free.findIndex((isFree, c) => isFree && !places.includes(c))
    places.push(known >= 0 ? known : empty >= 0 ? empty : Math.max(names.length, ...places.map((c) => c + 1)))
  }
  const grown = growSheet(given, 0, Math.max(0, ...places) + 1)
  const row = headingRow(given)
  if (row >= 0) {
    const headings = grown.columns.map((_, c) => names[c] || (headers[places.indexOf(c)] ?? ''))
    const isNew = headings.some((heading, c) => heading !== (names[c] ?? ''))
    return { sheet: isNew ? { ...grown, rows: grown.rows.with(row, headings) } : given, places }
  }
  const columns = grown.columns.map((column, c) => {
    const at = places.indexOf(c)
    return at < 0 || names[c] ? column : (headers[at] ?? column)
  })
  return { sheet: columns.some((column, c) => column !== given.columns[c]) ? { ...grown, columns } : given, places }
}

export const addColumns = (sheet: Sheet, headers: readonly string[]): Written => ({ sheet: placeColumns(sheet, headers).sheet })

interface Written {
  sheet: Sheet
  /** Where it begins. */
  at?: Cell
}

/** Below everything that is written. Formulas among the rows count their own first row as 1 and their first column as A. */
export function addRows(given: Sheet, headers: readonly string[], rows: readonly (readonly string[])[]): Written | null {
  const { sheet, places } = placeColumns(given, headers)
  const lastText = sheet.rows.findLastIndex((row) => row.some((text) => text !== ''))
  const start = Math.max(lastText, ...(sheet.merges ?? []).map(({ r2 }) => r2)) + 1
  if (start + rows.length > MAX_ROWS) return null
  const grown = growSheet(sheet, start + rows.length, 0)
  const area = { r0: start, r1: start + rows.length - 1, c0: 0, c1: Math.max(...places) }
  const movedRow = (r: number) => r + start
  const movedColumn = (c: number) => places[c] ?? c
  const written = writeArea(grown, area, (r, c) => {
    const at = places.indexOf(c)
    if (at < 0) return undefined
    const text = rows[r - start]?.[at] ?? ''
    return text.startsWith('=') ? remapFormulaRefs(text, movedRow, movedColumn) : text
  })
  return { sheet: written, at: { r: start, c: places[0] ?? 0 } }
}

/** A sentence when it could not be written. */
export function changeTab(session: SheetSession, id: string, change: (sheet: Sheet) => Written | null): string | null {
  const { body } = session.state
  const at = body.sheets.findIndex((sheet) => sheet.id === id)
  const sheet = body.sheets[at]
  if (!sheet) return GONE
  const next = change(sheet)
  if (!next) return FULL
  const place = next.at && at === body.activeSheet ? { anchor: next.at, active: next.at, reveal: next.at } : {}
  if (next.sheet !== sheet) session.changeBody({ ...body, sheets: body.sheets.with(at, next.sheet) }, place)
  return null
}

/** The cell that a formula was asked for, and what it held then. */
export interface FormulaTarget extends Cell {
  tab: string
  text: string
}
export function targetOf({ sheet, state: { active } }: SheetSession): FormulaTarget {
  return { ...active, tab: sheet.id, text: sheet.rows[active.r]?.[active.c] ?? '' }
}

/** A sentence when it could not be written. */
export function putFormula(session: SheetSession, { tab, r, c, text }: FormulaTarget, proposal: FormulaProposal): string | null {
  const { body } = session.state
  const at = body.sheets.findIndex(({ id }) => id === tab)
  const sheet = body.sheets[at]
  if (!sheet) return GONE
  if ((sheet.rows[r]?.[c] ?? '') !== text) return CHANGED
  let names: SheetBody = body
  const tabsToAdd = (proposal.tabsToAdd ?? []).map((wanted) => {
    const name = freeTabName(names, wanted.name)
    names = { ...names, sheets: [...names.sheets, { ...sheet, name }] }
    return { name }
  })
  // At the end of a sheet nobody would see them: most have empty columns beside the filled ones.
  const wide = { ...body, activeSheet: at, sheets: body.sheets.with(at, placeColumns(sheet, proposal.columnsToAdd ?? [], c).sheet) }
  const next = applyFormulaProposal(wide, { formula: proposal.formula, tabsToAdd }, r, c)
  const isShown = sheetOf(body).id === tab
  session.changeBody({ ...next, activeSheet: body.activeSheet }, isShown ? { anchor: { r, c }, active: { r, c }, reveal: { r, c } } : {})
  return null
}
