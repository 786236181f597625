// Cells on their way through the clipboard. The editor's own copy comes back as text whose formulas move along; a cut keeps them.

import { splitSeparatedText } from '../../../../shared/delimitedText.ts'
import { CELLS_TYPE, parseCellsPayload } from '../../../../shared/interchange/cells/block.ts'
import { filledCells } from '../../../../shared/interchange/cells/look.ts'
import { splitTextRows, writeTextRows } from '../../../../shared/interchange/textRows.ts'
import { cellKey } from '../../../../shared/sheets/address.ts'
import type { Sheet, SheetBody } from '../../../../shared/sheets/body.ts'
import { formatAt } from '../../../../shared/sheets/formats.ts'
import { moveWorkbookRefs, shiftFormulaRefs } from '../../../../shared/sheets/language/rewrite.ts'
import { writeRows } from '../../../../shared/sheets/region.ts'
import { arrangeSheet, deletion } from '../../../../shared/sheets/structure.ts'
import { regionOf, settleBlock } from '../../../../shared/sheets/typedText.ts'
import { READ_ONLY_REASON } from '../../editorKit/index.ts'
import { type ClipboardInput, inputOf, isDrawnCopy, offerOf } from '../../lib/pastePayload/clipboardForms.ts'
import { type InsertTarget, pasteOffer } from '../../lib/pastePayload/insertOffer.ts'
import { readSystemClipboard } from '../../lib/pastePayload/systemClipboard.ts'
import type { Cell, Selection } from '../grid/types.ts'
import {
  type BlockTransform,
  fillRangeWith,
  inOwnCurrency,
  longestRow,
  pasteBlockIntoRange,
  writeArea,
  writeBlockAt,
} from '../tools/cells.ts'
import { insertCellsPayload } from '../tools/cellsPayload.ts'
import { buildRangeCopySnapshot } from '../tools/rangeSnapshot.ts'
import { withRoom } from './files.ts'
import { makeRoomForFigures } from './roomForFigures.ts'
import type { SheetSession } from './session.ts'

/** What an editor of this window put on the clipboard last. */
interface LastCopy {
  /** What the cells show: elsewhere nobody can use their formulas. */
  text: string
  /** With the formulas. */
  typed: string
  /** The cells with all that belongs to them. */
  payload: string
  r: number
  c: number
  /** The tab that they were taken from, as it was. */
  sheet: Sheet
  /** The same cells without formulas, when there were some. */
  values: string[][] | null
  /** Until they stand somewhere else. */
  cut: boolean
  session: SheetSession
}
let lastCopy: LastCopy | null = null

/**
 * The selected cells without the rows that a filter hides. Formulas would then stand among other neighbours than before, so their
 * results go in their place.
 */
function visibleCells(session: SheetSession) {
  const { selection: range, sheet, filteredRows, cellText, valueText } = session
  const visible = new Set(
    Array.from({ length: range.r1 - range.r0 + 1 }, (_, index) => range.r0 + index).filter((r) => !filteredRows.has(r)),
  )
  if (!visible.size || visible.size > range.r1 - range.r0) return { sheet, range, shown: cellText }
  const rows = sheet.rows.map((row, r) => (visible.has(r) ? row.map((_, c) => valueText(r, c)) : row))
  const left = arrangeSheet({ ...sheet, rows }, 'row', deletion(rows.length, range.r0, range.r1, visible))
  return { sheet: left, range: { ...range, r1: range.r0 + visible.size - 1 }, shown: (r: number, c: number) => left.rows[r]?.[c] ?? '' }
}

function withoutFormulas({ sheet, valueText }: SheetSession, { r0, c0, r1, c1 }: Selection): string[][] | null {
  const texts = sheet.rows.slice(r0, r1 + 1).map((row) => row.slice(c0, c1 + 1))
  if (!texts.some((row) => row.some((text) => text.trimStart().startsWith('=')))) return null
  return texts.map((row, r) => row.map((_, c) => valueText(r0 + r, c0 + c)))
}

export function copyCells(session: SheetSession, data: DataTransfer, cut: boolean): void {
  const { selection } = session
  const { sheet, range, shown } = cut ? { sheet: session.sheet, range: selection, shown: session.cellText } : visibleCells(session)
  const { tsv, json, origin, values, markup } = buildRangeCopySnapshot(sheet, range, shown)
  const filled = filledCells(values)
  const text = filled.length ? writeTextRows(writeRows(filled, regionOf())) : tsv
  data.setData('text/plain', text)
  if (json) data.setData(CELLS_TYPE, json)
  if (markup) data.setData('text/html', markup)
  lastCopy = {
    text,
    typed: tsv,
    payload: json ?? '',
    ...origin,
    sheet,
    cut,
    session,
    values: sheet === session.sheet ? withoutFormulas(session, range) : null,
  }
  // All that was taken goes, also from rows that a filter hides.
  if (cut) session.change((now) => writeArea(now, selection, () => ''))
}

export function clearCells(session: SheetSession): boolean {
  const hidden = session.filteredRows
  return session.change((sheet) => writeArea(sheet, session.selection, (r) => (hidden.has(r) ? undefined : '')))
}

const withPlainLines = (text: string) => text.replace(/\r\n/g, '\n')

/** So much markup is read in a moment. Beyond it the plain text, which every program adds, has to do. */
const MOST_MARKUP = 5_000_000

/** What a paste brings: cells of a sheet, a table from elsewhere, or lines. */
export const pasteData = (session: SheetSession, data: DataTransfer): void => pasteInput(session, inputOf(data), data.getData(CELLS_TYPE))

/** For menus, which have no event to read from. */
export async function pasteFromClipboard(session: SheetSession): Promise<void> {
  const input = await readSystemClipboard()
  const { own, html, text } = input
  // Not every system shows the private form here. A figure without a table around it comes from elsewhere.
  pasteInput(session, input, own?.cells ?? (html || text.includes('\t') ? undefined : ''))
}

function pasteInput(session: SheetSession, input: ClipboardInput, own?: string): void {
  const { text, html } = input
  // The markup knows merged cells, and line breaks within a cell.
  const isTable = /<table[\s>]/i.test(html) && html.length < MOST_MARKUP
  const isOwn = !!own || lastCopy?.text === withPlainLines(text)
  const isPlain = text !== '' && !isTable && !isDrawnCopy(input.own)
  if (isOwn || session.pastesValues || isPlain) {
    pasteCells(session, text, own)
    return
  }
  const { body } = session.state
  void pasteOffer(
    offerOf(input),
    cellsTarget(session, () => session.state.body === body),
  )
}

/** Cells with their looks from another workbook, or rows of texts. `isCurrent`: something else may be typed or open by now. */
export const cellsTarget = (session: SheetSession, isCurrent = () => true): InsertTarget<'sheet'> => ({
  kind: 'sheet',
  insert(body) {
    if (session.readOnly) return { declined: READ_ONLY_REASON }
    if (!isCurrent()) return { declined: 'The sheet has changed meanwhile. Please paste again.' }
    if (!body.origin && !body.formats && !body.merges) {
      pasteCells(session, '', '', body.rows)
      return true
    }
    const { r0: r, c0: c } = session.selection
    // Cells of another program are read as if they had been typed here.
    const rows = body.origin ? body.rows : settleBlock(body.rows, regionOf())
    const answer = insertCellsPayload(session.sheet, { body: { ...body, rows } }, { r, c })
    return 'declined' in answer ? answer : session.change(() => answer.sheet, selectionOfBlock(answer.range))
  },
})

/** Another program may have copied the same figure: the private form tells, where it can be read. */
const isOwnCopy = ({ values, payload }: LastCopy, given?: string): boolean => !values || given === undefined || given === payload

/** Lines whose fields are parted by semicolons or commas are a table too, when each has as many. */
const splitPasted = (text: string): string[][] => splitSeparatedText(text) ?? splitTextRows(text)

/** Puts a text with tabs, rows, or a block of cells from another sheet, where the selection is. */
export function pasteCells(session: SheetSession, text: string, given?: string, rows?: readonly (readonly string[])[]): void {
  if (session.readOnly) return
  const onlyValues = session.pastesValues
  session.pastesValues = false
  const { active, selection } = { active: session.state.active, selection: session.selection }
  const plain = withPlainLines(text)
  const copied = !rows && lastCopy?.text === plain && isOwnCopy(lastCopy, given) ? lastCopy : null
  const own = copied?.session === session && !onlyValues ? copied : null
  // Commands read only the text, from which the copy is known.
  const payload = given || (copied?.payload ?? '')
  if (!own && payload && !onlyValues) {
    const cells = parseCellsPayload(payload)
    if (cells && 'refused' in cells) {
      session.tell(cells.refused)
      return
    }
    if (cells) {
      const answer = insertCellsPayload(session.sheet, cells, { r: selection.r0, c: selection.c0 })
      if ('declined' in answer) session.tell(answer.declined)
      else session.change(() => answer.sheet, selectionOfBlock(answer.range))
      return
    }
  }
  if (!plain && !rows) return
  const block = copied ? (onlyValues && copied.values) || splitTextRows(copied.typed) : settleBlock(rows ?? splitPasted(plain), regionOf())
  const currencies = new Map<string, string>()
  const shift: BlockTransform = (value, r, c, i, j) => {
    if (own && !own.cut && value.trimStart().startsWith('=')) return shiftFormulaRefs(value, r - own.r - i, c - own.c - j)
    const numFmt = copied && formatAt(copied.sheet, copied.r + i, copied.c + j)?.numFmt
    if (numFmt?.kind === 'currency' && value !== '') currencies.set(cellKey(r, c), numFmt.symbol)
    return value
  }
  const inOwn = (sheet: Sheet, area: Selection) => inOwnCurrency(sheet, area, (r, c) => currencies.get(cellKey(r, c)))
  const isWide = selection.r0 !== selection.r1 || selection.c0 !== selection.c1
  const single = block.length === 1 && block[0]?.length === 1
  if (single && isWide && !own?.cut) {
    // One cell for all: its place in the copy is always the first.
    const hidden = session.filteredRows
    const toAll: BlockTransform = (value, r, c) => (hidden.has(r) ? undefined : shift(value, r, c, 0, 0))
    session.change((sheet) => inOwn(fillRangeWith(sheet, selection, block[0]?.[0] ?? '', toAll), selection))
    return
  }
  const hidden = session.filteredRows
  const from = isWide ? { r: selection.r0, c: selection.c0 } : active
  if (hidden.size && !own?.cut) {
    pasteIntoShown(session, from, block, shift, inOwn)
    return
  }
  const width = block.reduce((longest, row) => Math.max(longest, row.length), 0)
  const size = { r1: from.r + block.length - 1, c1: from.c + width - 1 }
  const covered = {
    r0: from.r,
    c0: from.c,
    r1: Math.max(size.r1, isWide ? selection.r1 : 0),
    c1: Math.max(size.c1, isWide ? selection.c1 : 0),
  }
  const { sheet } = session
  const put = isWide ? pasteBlockIntoRange(sheet, selection, block, shift) : writeBlockAt(sheet, active.r, active.c, block, shift)
  const written = inOwn(put, covered)
  const { body } = session.state
  // A list that has made the sheet longer goes on below its last row.
  const roomy = written.rows.length > sheet.rows.length ? withRoom(written) : written
  const next = written === sheet ? body : { ...body, sheets: body.sheets.with(session.tab, roomy) }
  const run = 'paste'
  const pasted = own?.cut ? followCut(session, next, own, { ...from, height: block.length, width }) : next
  if (session.changeBody(pasted, { ...selectionOfBlock(covered), run })) makeRoomForFigures(session, covered, run)
  for (let r = covered.r0; hidden.size && r <= covered.r1; r++) {
    if (!hidden.has(r)) continue
    session.tellOfStep('Some of it went into rows that the filter hides. Undo takes it back.')
    break
  }
  // What was cut is where it belongs now; pasted once more it is a copy.
  if (own?.cut) own.cut = false
}

/** Row by row into those that a filter shows: what was copied from a filtered list fits beside it. */
function pasteIntoShown(
  session: SheetSession,
  from: Cell,
  block: readonly (readonly string[])[],
  shift: BlockTransform,
  settle: (sheet: Sheet, area: Selection) => Sheet,
): void {
  const { filteredRows: hidden, selection } = session
  let chosen = 0
  for (let r = from.r; r <= selection.r1; r++) if (!hidden.has(r)) chosen += 1
  // Over more rows it is repeated, as without a filter.
  const count = chosen % block.length ? block.length : Math.max(chosen, block.length)
  const spread: (readonly string[])[] = []
  const lineAt: number[] = []
  for (let line = 0; line < count; ) {
    const isShown = !hidden.has(from.r + spread.length)
    lineAt.push(line % block.length)
    spread.push(isShown ? (block[line % block.length] ?? []) : [])
    if (isShown) line += 1
  }
  const put: BlockTransform = (text, r, c, _, j) => shift(text, r, c, lineAt[r - from.r] ?? 0, j)
  const anchor = { r: from.r + spread.length - 1, c: from.c + longestRow(block) - 1 }
  const area = { r0: from.r, c0: from.c, r1: anchor.r, c1: anchor.c }
  session.change((sheet) => settle(writeBlockAt(sheet, from.r, from.c, spread, put), area), { anchor, active: from })
}

/** Formulas that named the cells which were cut name them where they are now. */
function followCut(
  { state, tab }: SheetSession,
  next: SheetBody,
  cut: LastCopy,
  { r, c, height, width }: Cell & { height: number; width: number },
): SheetBody {
  const from = state.body.sheets.findIndex(({ id }) => id === cut.sheet.id)
  const rect = { r1: cut.r, c1: cut.c, r2: cut.r + height - 1, c2: cut.c + width - 1 }
  // Taken back by an undo, or filled again: then what names the place means what stands there.
  const isEmpty = state.body.sheets[from]?.rows
    .slice(rect.r1, rect.r2 + 1)
    .every((row) => row.slice(rect.c1, rect.c2 + 1).every((text) => !text))
  return isEmpty ? moveWorkbookRefs(next, { from: { tab: from, ...rect }, to: { tab, r, c } }) : next
}

/** The pasted cells are selected, with the corner where they begin kept. */
const selectionOfBlock = ({ r0, c0, r1, c1 }: { r0: number; c0: number; r1: number; c1: number }) => ({
  anchor: { r: r1, c: c1 },
  active: { r: r0, c: c0 },
})
