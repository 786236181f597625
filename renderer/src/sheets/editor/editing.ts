// Typing into a cell: how an edit begins and ends, what a validation refuses, and formulas that are pointed together.
import { formatCellRef, formatRange, MAX_COLUMNS, MAX_ROWS, type Rect, sheetPrefix } from '../../../../shared/sheets/address.ts'
import type { Sheet } from '../../../../shared/sheets/body.ts'
import { formatAt } from '../../../../shared/sheets/formats.ts'
import { readAmount, readNumber } from '../../../../shared/sheets/numbers.ts'
import { isValidByRule, validationRuleAt } from '../../../../shared/sheets/rules.ts'
import { growSheet } from '../../../../shared/sheets/structure.ts'
import { regionOf, settleTyped } from '../../../../shared/sheets/typedText.ts'
import { writeField } from '../entry/writeField.ts'
import { ROW_HEIGHT } from '../grid/axis.ts'
import { type Cell, type Direction, type LeavingKey, type Selection, spanOf } from '../grid/types.ts'
import { growRangeToMerges, inOwnCurrency, setCell } from '../tools/cells.ts'
import { joinTyped } from './followCells.ts'
import { makeRoomForFigures } from './roomForFigures.ts'
import type { SheetSession } from './session.ts'
import type { Edit } from './state.ts'

/** One cell on, over hidden ones and past the merge it stands in; at the edge it stays. */
export function stepFrom(session: SheetSession, { r, c }: Cell, direction: Direction): Cell {
  const { rows, columns, sheet } = session
  const area = growRangeToMerges(sheet, { r0: r, c0: c, r1: r, c1: c })
  const to = {
    down: () => ({ r: rows.next(area.r1, 1), c }),
    up: () => ({ r: rows.next(area.r0, -1), c }),
    right: () => ({ r, c: columns.next(area.c1, 1) }),
    left: () => ({ r, c: columns.next(area.c0, -1) }),
  }[direction]()
  const merged = growRangeToMerges(sheet, { r0: to.r, c0: to.c, r1: to.r, c1: to.c })
  return { r: merged.r0, c: merged.c0 }
}

/** With a first text in place of the cell's own when it began by typing. */
export function beginEdit(session: SheetSession, text?: string): void {
  if (session.readOnly) return
  const { active } = session.state
  const { r0: r, c0: c } = growRangeToMerges(session.sheet, { r0: active.r, c0: active.c, r1: active.r, c1: active.c })
  const typed = text !== undefined
  const before = session.sheet.rows[r]?.[c] ?? ''
  session.store.setState({
    edit: { r, c, typed, before },
    editText: text ?? before,
    point: null,
    reveal: { r, c },
  })
}

export function typeText(session: SheetSession, text: string): void {
  if (session.state.edit) session.store.setState({ editText: text, point: null })
  else beginEdit(session, text)
}

/** A formula that points at another tab belongs to the one where it was begun. */
function comeHome(session: SheetSession): void {
  const home = session.state.edit?.home
  if (home !== undefined) session.lookAt(home)
}

export function cancelEdit(session: SheetSession): void {
  comeHome(session)
  session.store.setState({ edit: null, editText: '', point: null })
}

const isAt = (one: Cell, other: Cell) => one.r === other.r && one.c === other.c

/** Tab goes on along the row; Enter then begins the next one below the first entry. */
export function goAcross(session: SheetSession, from: Cell, to: Cell): void {
  const run = session.entryRun
  session.entryRun = to.c > from.c ? { column: run && isAt(run.at, from) ? run.column : from.c, at: to } : null
}

/** Where the entries along this row began; the cell itself when it stands alone. */
export function startOfEntries({ entryRun }: SheetSession, at: Cell): Cell {
  return entryRun && isAt(entryRun.at, at) ? { r: at.r, c: entryRun.column } : at
}

const LINE = 20

/** A row grows with the lines that are typed into it. */
function withRoomFor(text: string, r: number, before: string, sheet: Sheet): Sheet {
  const lines = text.split('\n').length
  const height = Math.min(lines * LINE + 4, 400)
  if (lines <= before.split('\n').length || height <= (sheet.rowHeights?.[r] ?? ROW_HEIGHT)) return sheet
  return { ...sheet, rowHeights: { ...sheet.rowHeights, [r]: height } }
}

/** After the last row or column the sheet goes on: whoever types a list would otherwise write over its last entry. */
function placeBeyond(sheet: Sheet, { r, c }: Cell, direction: Direction | 'none'): Cell | null {
  const { r1, c1 } = growRangeToMerges(sheet, { r0: r, c0: c, r1: r, c1: c })
  if (direction === 'down' && r1 === sheet.rows.length - 1 && r1 + 1 < MAX_ROWS) return { r: r1 + 1, c }
  return direction === 'right' && c1 === sheet.columns.length - 1 && c1 + 1 < MAX_COLUMNS ? { r, c: c1 + 1 } : null
}

/**
 * What was typed is read as the user's region writes it; where an entry is mended, the mark that stood there before, as the sheet wrote
 * it. Among percentages 20 is 20%, and 0.2 the same.
 */
export function settledText(sheet: Sheet, { r, c, typed, before }: Edit, text: string, region = regionOf()): string {
  // What a list offers is taken to the letter.
  if (text === before || validationRuleAt(sheet.validations, r, c)?.rule.kind === 'list') return text
  const [mark = ''] = /[.,]/.exec(text) ?? []
  const isOwnMark = !typed && (text.trimStart().startsWith('=') || before.includes(mark))
  const settled = settleTyped(text, { ...region, decimalComma: region.decimalComma && !isOwnMark })
  const isPercentage = typed && formatAt(sheet, r, c)?.numFmt?.kind === 'percent' && Math.abs(readNumber(settled) ?? 0) >= 1
  return isPercentage ? `${settled.trim()}%` : settled
}

/** The same for amounts alone: an unfinished "1/5/20" is no day yet, and what Replace leaves of a text is none. */
export const settledAmount = (sheet: Sheet, edit: Edit, text: string): string =>
  readAmount(text) === undefined ? text : settledText(sheet, edit, text)

/** In a shared sheet somebody else may have written in the cell meanwhile, unseen under the field: their words stay beside one's own. */
function besideOthers(session: SheetSession, { r, c, before }: Edit, text: string): string {
  const stored = session.sheet.rows[r]?.[c] ?? ''
  if (!session.people || stored === before || stored === text) return text
  if (text === before || !text) return stored
  if (stored) session.tell(`Somebody else has just written in ${formatCellRef(r, c)} too: ${stored}`)
  return joinTyped(before, text, stored)
}

/** Writes the typed text, unless a strict rule of the cell refuses what it would show. */
export function commitEdit(session: SheetSession, direction: Direction | 'none' = 'none', key: LeavingKey = 'Enter'): boolean {
  comeHome(session)
  const { edit, editText, body } = session.state
  if (!edit) return true
  const { r, c } = edit
  cancelEdit(session)
  const before = session.sheet.rows[r]?.[c] ?? ''
  const validation = validationRuleAt(session.sheet.validations, r, c)
  const own = settledText(session.sheet, edit, editText)
  const text = validation ? own : besideOthers(session, edit, own)
  const next = withRoomFor(text, r, before, inOwnCurrency(setCell(session.sheet, r, c, text), { r0: r, c0: c, r1: r, c1: c }))
  if (validation?.strict && editText.trim() && next !== session.sheet) {
    session.calculator.update({ ...body, sheets: body.sheets.with(session.tab, next) })
    const shown = session.calculator.text(session.tab, r, c)
    session.calculator.update(body)
    if (!isValidByRule(shown, validation.rule)) {
      session.tell(`"${editText}" is not allowed in ${formatCellRef(r, c)} by its data validation.`)
      return false
    }
  }
  const from = direction === 'down' && key === 'Enter' ? startOfEntries(session, edit) : edit
  const beyond = editText ? placeBeyond(session.sheet, from, direction) : null
  const to = beyond ?? (direction === 'none' ? null : stepFrom(session, from, direction))
  if (key === 'Tab' && to) goAcross(session, edit, to)
  else if (to) session.entryRun = null
  const part = to ? { anchor: to, active: to, reveal: to } : {}
  const run = 'entry'
  if (session.change(() => (beyond ? growSheet(next, beyond.r + 1, beyond.c + 1) : next), { ...part, run }))
    makeRoomForFigures(session, { r0: r, c0: c, r1: r, c1: c }, run)
  else if (to) session.select(to)
  return true
}

// Pointing

const GOES_ON = /[=+\-*/(,&<>^%: ]$/

const rangeOf = ({ anchor, cell }: { anchor: Cell; cell: Cell }): Selection => spanOf(anchor, cell)
const asRect = ({ r0, c0, r1, c1 }: Selection): Rect => ({ r1: r0, c1: c0, r2: r1, c2: c1 })

/** Where the next reference goes, when a formula is being typed that has room for one. */
function placeForReference(session: SheetSession, onlyAtEnd: boolean): { from: number; to: number } | null {
  const { edit, editText, point } = session.state
  if (!edit || !editText.startsWith('=')) return null
  if (point) return { from: point.from, to: point.to }
  const field = session.field.current
  const from = field?.selectionStart ?? editText.length
  const to = field?.selectionEnd ?? editText.length
  if (onlyAtEnd && (from !== to || to !== editText.length)) return null
  return GOES_ON.test(editText.slice(0, from)) ? { from, to } : null
}

export const canPoint = (session: SheetSession): boolean => placeForReference(session, false) !== null

function writeReference(session: SheetSession, { from, to }: { from: number; to: number }, anchor: Cell, cell: Cell): void {
  const { editText } = session.state
  const isAway = session.state.edit?.home !== undefined
  const text = (isAway ? sheetPrefix(session.sheet.name) : '') + formatRange(asRect(rangeOf({ anchor, cell })))
  const next = editText.slice(0, from) + text + editText.slice(to)
  // The field first, with its caret: the next key may come before anything is drawn.
  const field = session.field.current
  if (field) writeField(field, next, from + text.length)
  session.store.setState({
    editText: next,
    point: { from, to: from + text.length, anchor, cell },
    reveal: cell,
  })
}

/** A cell is pressed, or the pointer drawn on from there, while a formula waits for a reference. */
export function pointAt(session: SheetSession, cell: Cell, extend: boolean): boolean {
  const place = placeForReference(session, false)
  if (!place) return false
  const { point } = session.state
  writeReference(session, place, extend && point ? point.anchor : cell, cell)
  return true
}

/** An arrow key in the field: it points, when the text ends where a reference can follow. */
export function pointByArrow(session: SheetSession, direction: Direction, extend: boolean): boolean {
  const place = placeForReference(session, true)
  const { edit, point } = session.state
  if (!place || !edit) return false
  const from = edit.home === undefined ? edit : session.state.active
  const cell = stepFrom(session, point?.cell ?? from, direction)
  writeReference(session, place, extend && point ? point.anchor : cell, cell)
  return true
}

export const pointedRange = (point: { anchor: Cell; cell: Cell } | null): Selection | null => point && rangeOf(point)
