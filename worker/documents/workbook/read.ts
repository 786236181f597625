// A workbook file as a spreadsheet.
import { type CellObject, read, SSF, type WorkBook, type WorkSheet } from '@e965/xlsx'
import { strToU8 } from 'fflate'
import { isNoText } from '../../../shared/decodeText.ts'
import { countCells, countText, MOST_CELL_TEXT, MOST_CELLS } from '../../../shared/grids.ts'
import { formatCellValue } from '../../../shared/interchange/cells/formatCellValue.ts'
import { newId } from '../../../shared/newId.ts'
import { cellKey, columnLetters, parseRange } from '../../../shared/sheets/address.ts'
import type { CellFormat, ConditionalRule, OutlineGroup, Sheet, SheetBody } from '../../../shared/sheets/body.ts'
import { newScan, readShape } from '../../../shared/sheets/engine/scan.ts'
import { MEASURED_ROWS, widthForFigures } from '../../../shared/sheets/figureRoom.ts'
import { FUNCTIONS } from '../../../shared/sheets/functions/index.ts'
import { type FormulaNode, parseFormula, parseNamedReference } from '../../../shared/sheets/language/parse.ts'
import { formulaFromWorkbook } from '../../../shared/sheets/language/workbookFormulas.ts'
import { isNumeric, plainNumber } from '../../../shared/sheets/numbers.ts'
import { readIsoDate, timeText } from '../../../shared/sheets/values.ts'
import { Losses } from '../losses.ts'
import { childOf, childrenOf, type OfficeParts, openParts } from '../package.ts'
import { DAMAGED, packAgain, Refusal, refuseNoBook, refuseOle } from '../unpack.ts'
import { colorReader } from './colors.ts'
import { countDrawn } from './drawn.ts'
import { keepFailing, type Place } from './failingFormulas.ts'
import { withLineRoom } from './lineRoom.ts'
import { hidesWords, mapNumFmt, readCellStyles, readTabParts, readTextStyles, type TabPart } from './look.ts'
import { plainTextOf, tablesOf } from './plainText.ts'
import { STRINGS } from './readCells.ts'
import { readConditions, readFreeze, readRuleStyles, readValidations } from './readRules.ts'
import { readTableReferences } from './tableReferences.ts'
import { CHOICES } from './values.ts'

const isArchive = (bytes: Uint8Array) => bytes[0] === 0x50 && bytes[1] === 0x4b

/** "[h]:mm" counts the hours of all days, as time sheets do. */
export const isLength = (code: string): boolean => /\[h+\]/i.test(code)

/** As people here write them, so that they are read as the same day again. */
function dateText(serial: number, code: string, date1904: boolean): string {
  // "08:30" was written so.
  if (isLength(code)) return timeText(serial).replace(/^\d:/, (hour) => (/\[hh/i.test(code) ? `0${hour}` : hour))
  const moment = SSF.parse_date_code(serial, { date1904 })
  // No day is that far away.
  if (!moment) return plainNumber(serial)
  const { y, m, d, H, M, S } = moment
  const pad = (value: number, length = 2) => String(value).padStart(length, '0')
  const time = H || M || S ? `${pad(H)}:${pad(M)}${S ? `:${pad(S)}` : ''}` : ''
  if (serial < 1) return time || '00:00'
  return [`${pad(y, 4)}-${pad(m)}-${pad(d)}`, time].filter(Boolean).join(' ')
}

const LAST_DAY = 2_958_465

/** Files count days, and a rule for them names such a number. */
function withDays(rule: ConditionalRule, rows: Sheet['rows'], date1904: boolean): ConditionalRule {
  const rect = parseRange(rule.range)
  if (!rect || (rule.kind ?? 'compare') !== 'compare' || rule.op === 'contains') return rule
  const isMeasured = (text = '') => isNumeric(text) || readIsoDate(text) !== undefined
  const first = rows.find((row, r) => r >= rect.r1 && r <= rect.r2 && isMeasured(row[rect.c1]))?.[rect.c1]
  if (!first || isNumeric(first)) return rule
  const asDay = (value: string | undefined) => {
    const serial = value && isNumeric(value) ? Number(value) : 0
    return serial >= 1 && serial <= LAST_DAY ? dateText(serial, '', date1904) : value
  }
  const [value, value2] = [asDay(rule.value), asDay(rule.value2)]
  return { ...rule, ...(value !== undefined && { value }), ...(value2 !== undefined && { value2 }) }
}

/** "[1]Prices!A1" means another workbook, "Costs[2024]" a column of a table. */
export const readsOtherBook = (formula: string): boolean =>
  formula.includes('[') && /(?<![\w.\][:])\[\d+\][^[\]!]*!/.test(formula.replace(/"(?:[^"]|"")*"/g, ''))

/** Each formula is asked for twice, and copies of a sheet have the same ones. */
const translated = new Map<string, string>()
const MOST_TRANSLATED = 100_000
/** Cells and numbers joined by the four signs are written the same everywhere, and fill most long columns. */
const PLAIN = /^\$?[A-Z]{1,3}\$?\d{1,7}(?:[-+*/](?:\$?[A-Z]{1,3}\$?\d{1,7}|\d{1,9}(?:\.\d{1,9})?))*$/
function oursOf(formula: string): string {
  if (PLAIN.test(formula)) return formula
  const known = translated.get(formula)
  if (known !== undefined) return known
  if (translated.size >= MOST_TRANSLATED) translated.clear()
  const ours = formulaFromWorkbook(formula)
  translated.set(formula, ours)
  return ours
}

const knowsAll = (node: FormulaNode, isName: (name: string) => boolean): boolean => {
  switch (node.kind) {
    case 'name':
      return isName(node.name)
    case 'unary':
      return knowsAll(node.operand, isName)
    case 'infix':
      return knowsAll(node.left, isName) && knowsAll(node.right, isName)
    case 'call': {
      // These give names of their own to what they compute with.
      const inside = node.name === 'LET' || node.name === 'LAMBDA' ? () => true : isName
      return FUNCTIONS.has(node.name) && node.args.every((arg) => knowsAll(arg, inside))
    }
    default:
      return true
  }
}

/** Where a formula has no equal here, the result that the file holds is worth more than an error. */
export function keepResults(sheet: WorkSheet, names: ReadonlySet<string>): number {
  const isName = (name: string) => names.has(name.toLowerCase())
  // Formulas filled down a column differ only in their cells.
  const known = new Map<string, boolean>()
  const scan = newScan()
  const isKnown = (formula: string) => {
    const shape = readShape(formula, 0, scan)
    let answer = known.get(shape)
    if (answer === undefined) {
      const tree = parseFormula(formula)
      answer = !!tree && knowsAll(tree, isName)
      known.set(shape, answer)
    }
    return answer
  }
  let count = 0
  for (const row of cellsOf(sheet)) {
    for (const cell of row ?? []) {
      if (!cell?.f || cell.v === undefined || readsOtherBook(cell.f)) continue
      if (isKnown(oursOf(cell.f))) continue
      delete cell.f
      count++
    }
  }
  return count
}

/** Codes such as "00501" are numbers that are shown with all their zeros. */
const isCode = (code: unknown): code is string => typeof code === 'string' && /^0{2,}$/.test(code)

const ERRORS: Readonly<Record<number, string>> = { 7: '#DIV/0!', 15: '#VALUE!', 23: '#REF!', 29: '#NAME?', 36: '#NUM!', 42: '#N/A' }

/** Words about a formula are none, and would be computed here. */
const asWords = (text: string): string => (/^\s*=/.test(text) && parseFormula(text.trim().slice(1)) ? `'${text}` : text)

function textOfCell({ t, v, w, z, f }: CellObject, date1904: boolean): string {
  // The other workbook is not here: the value that the cell last had stays.
  if (f && !readsOtherBook(f)) return `=${oursOf(f)}`
  if (v === undefined || v === null) return ''
  if (t === 'b') return v ? 'TRUE' : 'FALSE'
  if (t === 'e') return w ?? (typeof v === 'number' ? ERRORS[v] : undefined) ?? ''
  if (typeof v !== 'number') return asWords(String(v))
  if (isCode(z) && Number.isInteger(v) && v >= 0) return String(v).padStart(z.length, '0')
  return typeof z === 'string' && (SSF.is_date(z) || isLength(z)) ? dateText(v, z, date1904) : plainNumber(v)
}

type Cells = (CellObject | undefined)[][]
export const cellsOf = (sheet: WorkSheet): Cells => (sheet['!data'] ?? []) as Cells

export interface Area {
  r: number
  c: number
  r2: number
  c2: number
}

/** What holds anything, with the merged cells that begin there. */
export function usedArea(sheet: WorkSheet): Area | null {
  let [r, c, r2, c2] = [Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY, -1, -1]
  cellsOf(sheet).forEach((row, y) => {
    row?.forEach((cell, x) => {
      if (!cell?.f && typeof cell?.v !== 'number' && !String(cell?.v ?? '').trim()) return
      r = Math.min(r, y)
      r2 = Math.max(r2, y)
      c = Math.min(c, x)
      c2 = Math.max(c2, x)
    })
  })
  if (r2 < 0) return null
  const merged = { r, c, r2, c2 }
  for (const { s, e } of sheet['!merges'] ?? []) {
    if (s.r < r || s.r > r2 || s.c < c || s.c > c2) continue
    merged.r2 = Math.max(merged.r2, e.r)
    merged.c2 = Math.max(merged.c2, e.c)
  }
  // A heading over the whole row ends with the last filled column.
  return (merged.r2 + 1) * (merged.c2 + 1) > MOST_CELLS ? { r, c, r2, c2 } : merged
}

export interface TabLook {
  part: TabPart | undefined
  styles: readonly CellFormat[]
  date1904: boolean
}

/** The cells of an area with their looks. */
export function tabOf(sheet: WorkSheet, name: string, area: Area | null, { part, styles, date1904 }: TabLook): Sheet {
  const id = `imp-${newId()}`
  if (!area) return { id, name, columns: ['A'], rows: [['']] }
  const { r, c, r2, c2 } = area
  const cells = cellsOf(sheet)
  const formats: Record<string, CellFormat> = {}
  const columns = Array.from({ length: c2 - c + 1 }, (_, x) => columnLetters(c + x))
  const codes = new Map<unknown, CellFormat>()
  const styled = part?.cells?.styles
  const rows = Array.from({ length: r2 - r + 1 }, (_, y) => {
    const row = cells[r + y]
    const numbers = styled?.[r + y]
    return columns.map((_, x) => {
      const cell = row?.[c + x]
      const look = styled?.length ? styles[numbers?.[c + x] ?? 0] : undefined
      const code = cell?.z
      if (look || (code && code !== 'General')) {
        let own = codes.get(code)
        if (!own) {
          const numFmt = typeof code === 'string' && !isCode(code) ? mapNumFmt(code) : undefined
          own = numFmt ? { numFmt } : {}
          codes.set(code, own)
        }
        const format = { ...look, ...own }
        if (Object.keys(format).length) formats[cellKey(y, x)] = format
      }
      return cell ? textOfCell(cell, date1904) : ''
    })
  })
  /** What the formulas of a column gave there, as it was shown. */
  const resultsIn = (x: number) =>
    cells.slice(r, Math.min(r2 + 1, r + MEASURED_ROWS)).flatMap((row, y) => {
      const cell = row?.[c + x]
      if (!cell?.f || typeof cell.v !== 'number') return []
      // Without a format no more than ten digits are shown.
      const result = { ...cell, f: undefined, v: Number(cell.v.toPrecision(10)) }
      return [formatCellValue(textOfCell(result, date1904), formats[cellKey(y, x)]?.numFmt)]
    })
  const widths = (sheet['!cols'] ?? []).slice(c, c2 + 1).map((column, x) => {
    const characters = column?.width ?? column?.wch
    const width = Math.round(characters ? characters * 7 : (column?.wpx ?? 0))
    return width > 0 ? widthForFigures(width, resultsIn(x)) : 0
  })
  const heights = (sheet['!rows'] ?? []).slice(r, r2 + 1).map((row) => Math.round(row?.hpt ? (row.hpt * 96) / 72 : (row?.hpx ?? 0)))
  const lengths = (sizes: readonly number[]) => Object.fromEntries([...sizes.entries()].filter(([, size]) => size > 0))
  const merges = (sheet['!merges'] ?? [])
    .map(({ s, e }) => ({ r1: s.r - r, c1: s.c - c, r2: Math.min(e.r, r2) - r, c2: Math.min(e.c, c2) - c }))
    .filter(
      (merge) => merge.r1 >= 0 && merge.c1 >= 0 && merge.r1 <= r2 - r && merge.c1 <= c2 - c && (merge.r2 > merge.r1 || merge.c2 > merge.c1),
    )
  const [colWidths, rowHeights] = [lengths(widths), lengths(heights)]
  return {
    id,
    name,
    columns,
    rows,
    ...(Object.keys(formats).length && { formats }),
    ...(Object.keys(colWidths).length && { colWidths }),
    ...(Object.keys(rowHeights).length && { rowHeights }),
    ...(merges.length && { merges }),
  }
}

const STYLES = 'xl/styles.xml'
const NO_STYLES = '<styleSheet xmlns="http://schemas.openxmlformats.org/spreadsheetml/2006/main"/>'

/** The file for the general reader: with styles, which some programs leave out, and without the cells that are read already. */
function forReader({ all }: OfficeParts, tabs: readonly TabPart[]): Uint8Array {
  const read = tabs.filter(({ cells }) => cells)
  const own = Object.entries(all).filter(([name]) => /\.(?:xml|rels|bin)$/i.test(name) && (name !== STRINGS || read.length < tabs.length))
  const frames = read.map(({ place, frame }) => [place, strToU8(frame)])
  return packAgain({ [STYLES]: strToU8(NO_STYLES), ...Object.fromEntries(own), ...Object.fromEntries(frames) })
}

export function readValues(bytes: Uint8Array, parts: OfficeParts | null, tabs: readonly TabPart[], sheets?: number): WorkBook {
  const book = read(parts ? forReader(parts, tabs) : bytes, {
    type: 'array',
    dense: true,
    cellNF: true,
    cellStyles: true,
    ...(sheets !== undefined && { sheets }),
  })
  for (const { name, cells } of tabs) {
    const sheet = book.Sheets[name]
    if (!sheet || !cells) continue
    sheet['!data'] = cells.cells as CellObject[][]
    sheet['!rows'] = cells.rows
  }
  if (parts) readTableReferences(book, parts)
  return book
}

export const usesOldDates = ({ Workbook }: WorkBook): boolean => Workbook?.WBProps?.date1904 === true

function namesIn({ Workbook }: WorkBook): Record<string, string> {
  const named = (Workbook?.Names ?? []).filter(({ Name, Ref, Sheet }) => Sheet === undefined && Ref && !Name.startsWith('_xlnm.'))
  const places = named.flatMap(({ Name, Ref }): [string, string][] => {
    const place = Ref.replaceAll('$', '')
    return /!?[A-Z]+\d+(?::[A-Z]+\d+)?$/i.test(place) ? [[Name, place]] : []
  })
  return Object.fromEntries(places)
}

export interface ReadWorkbook {
  body: SheetBody
  notKept?: string
  /** Its amounts and days are as people write them. */
  written?: { decimalComma: boolean }
}

function readPlainText(text: string): ReadWorkbook {
  if (isNoText(text)) throw new Refusal('it holds no text, whatever its name says')
  const { tables, decimalComma } = tablesOf(text)
  if (tables.reduce((sum, found) => sum + countCells(found), 0) > MOST_CELLS) {
    throw new Refusal(`it has more than ${MOST_CELLS.toLocaleString('en-GB')} cells, counted by its longest row. Split it first`)
  }
  const sheets = tables.map((found, at) => {
    const width = found.reduce((most, row) => Math.max(most, row.length), 1)
    const columns = Array.from({ length: width }, (_, c) => columnLetters(c))
    const rows = (found.length ? found : [[]]).map((row) => columns.map((_, c) => row[c] ?? ''))
    return { id: `imp-${newId()}`, name: `Sheet ${at + 1}`, columns, rows }
  })
  return { body: { version: 2, sheets, activeSheet: openTab(sheets) }, written: { decimalComma } }
}

function refuseMuchText(sheets: readonly Sheet[]): void {
  const count = sheets.reduce((sum, { rows }) => sum + countText(rows), 0)
  if (count > MOST_CELL_TEXT) throw new Refusal('its cells hold more than 60 MB of text. Split it first')
}

/** Every cell between the first and the last one is a text here, also those that hold nothing. */
function refuseManyCells(count: number, far: string): void {
  if (count <= MOST_CELLS) return
  throw new Refusal(
    `${far} makes it ${count.toLocaleString('en-GB')} cells large. Up to ${MOST_CELLS.toLocaleString('en-GB')} can be opened.`,
  )
}

export function readWorkbook(bytes: Uint8Array, name: string): ReadWorkbook {
  const text = plainTextOf(bytes, name)
  const read = text === undefined ? readBook(bytes, name) : readPlainText(text)
  refuseMuchText(read.body.sheets)
  return read
}

function readBook(bytes: Uint8Array, name: string): ReadWorkbook {
  if (!/\.xls$/i.test(name)) refuseOle(bytes)
  refuseNoBook(bytes)
  // A download that broke off at once is no empty workbook.
  if (!bytes.length && /\.xls\w?$/i.test(name)) throw new Refusal(DAMAGED)
  // Looks at the sizes first: the reader of values unpacks whatever a file claims to hold.
  const parts: OfficeParts | null = isArchive(bytes) ? openParts(bytes) : null
  const tabs = parts ? readTabParts(parts) : []
  const book = readValues(bytes, parts, tabs)
  const styles = parts ? readCellStyles(parts) : []
  const textStyles = parts && readTextStyles(parts)
  const ruleStyles = parts ? readRuleStyles(parts) : []
  const colorOf = parts ? colorReader(parts) : () => undefined
  const losses = new Losses()
  const names = namesIn(book)
  const known = new Set(Object.keys(names).map((named) => named.toLowerCase()))
  let count = 0
  const sheets = book.SheetNames.flatMap((title): Sheet[] => {
    const sheet = book.Sheets[title]
    // Sheets that are one chart have a name but no cells.
    if (!sheet || sheet['!type'] === 'chart') {
      losses.add('chart')
      return []
    }
    // Its values stand in the rules that offer them.
    const hidden = book.Workbook?.Sheets?.find((tab) => tab.name === title)?.Hidden ?? 0
    if (title.startsWith(CHOICES) && hidden === VERY_HIDDEN) return []
    losses.add('hidden sheet', hidden ? 1 : 0)
    const part = tabs.find((tab) => tab.name === title)
    const used = usedArea(sheet)
    const area = used && { ...used, r: 0, c: 0 }
    if (area) {
      count += (area.r2 + 1) * (area.c2 + 1)
      refuseManyCells(count, `the cell ${columnLetters(area.c2)}${area.r2 + 1} of “${title}”`)
    }
    if (parts && part) losses.addAll(countDrawn(parts, part))
    losses.add('link to another workbook', countLinks(sheet))
    losses.add('link behind a cell', countHiddenLinks(sheet, part))
    losses.add('word or unit beside a number', countWorded(sheet))
    losses.add('formula not known here', keepResults(sheet, known))
    const [rows, columns] = [foldHidden(sheet['!rows'], area?.r2), foldHidden(sheet['!cols'], area?.c2)]
    losses.add('hidden row', rows.shown)
    losses.add('hidden column', columns.shown)
    const [freeze, validations, condRules] = [
      readFreeze(part?.root),
      readValidations(part?.root, (range) => textsIn(book, title, range)),
      readConditions(part?.root, ruleStyles, colorOf, losses),
    ]
    const date1904 = usesOldDates(book)
    const tab = withLineRoom(tabOf(sheet, title, area, { part, styles, date1904 }), part, textStyles?.wrapping)
    losses.add('struck-out text', countStruck(tab, part, textStyles?.struck))
    return [
      {
        ...tab,
        ...(freeze && { freeze }),
        ...(rows.groups.length && { rowGroups: rows.groups }),
        ...(columns.groups.length && { colGroups: columns.groups }),
        ...(validations.length && { validations }),
        ...(condRules.length && { condRules: condRules.map((rule) => withDays(rule, tab.rows, date1904)) }),
      },
    ]
  })
  if (!sheets.length) throw new Refusal('it has no sheets with cells')
  const resultOf = ({ tab, r, c }: Place) => {
    const cell = cellsOf(book.Sheets[sheets[tab]?.name ?? ''] ?? {})[r]?.[c]
    return cell?.v === undefined || cell.t === 'e' ? undefined : textOfCell({ ...cell, f: undefined }, usesOldDates(book))
  }
  losses.add('formula not known here', keepFailing(sheets, names, resultOf))
  if (parts?.names.some((part) => /^xl\/vbaProject\.bin$/i.test(part))) losses.add('macro project')
  const notKept = losses.text()
  return {
    body: { version: 2, sheets, activeSheet: openTab(sheets), ...(Object.keys(names).length && { names }) },
    ...(notKept && { notKept }),
  }
}

/** No program offers to show such a tab. */
const VERY_HIDDEN = 2

/** More of them are those of a filter. */
const MOST_FOLDS = 50

/** Hidden rows or columns are folded away behind the one before them. `shown`: how many cannot be. */
function foldHidden(lines: readonly ({ hidden?: boolean } | undefined)[] = [], last = -1): { groups: OutlineGroup[]; shown: number } {
  const groups: OutlineGroup[] = []
  let count = 0
  for (let at = 0; at <= Math.min(last, lines.length - 1); at++) {
    if (!lines[at]?.hidden) continue
    count += 1
    const open = groups.at(-1)
    if (open?.end === at - 1 && lines[at - 1]?.hidden) open.end = at
    else groups.push({ start: at - 1, end: at, collapsed: true })
  }
  const kept = groups.length > MOST_FOLDS ? [] : groups.filter(({ start }) => start >= 0)
  return { groups: kept, shown: count - kept.reduce((sum, { start, end }) => sum + end - start, 0) }
}

/** The first tab that holds anything: an empty one looks as if nothing had come. */
const openTab = (sheets: readonly Sheet[]): number =>
  Math.max(
    0,
    sheets.findIndex(({ rows }) => rows.some((row) => row.some((text) => text !== ''))),
  )

const MOST_OFFERED = 500

/** What the cells of a list to choose from hold, such as "Lists!$A$2:$A$9" or the name of a range. */
function textsIn(book: WorkBook, own: string, reference: string): string[] {
  const named = book.Workbook?.Names?.find(({ Name }) => Name.toLowerCase() === reference.toLowerCase())?.Ref ?? reference
  const place = parseNamedReference(named.replaceAll('$', ''))
  const sheet = place && book.Sheets[place.sheet ?? own]
  if (!sheet) return []
  const rect = place.kind === 'ref' ? { r1: place.r, c1: place.c, r2: place.r, c2: place.c } : place
  const rows = cellsOf(sheet).slice(rect.r1, rect.r2 + 1)
  const texts = rows.flatMap((row) => (row ?? []).slice(rect.c1, rect.c2 + 1).map((cell) => (cell ? (cell.w ?? String(cell.v ?? '')) : '')))
  return [...new Set(texts.map((text) => text.trim()).filter(Boolean))].slice(0, MOST_OFFERED)
}

/** Cells have no such look here, and the words would seem to hold. */
function countStruck({ rows }: Sheet, part: TabPart | undefined, struck: ReadonlySet<number> | undefined): number {
  const styles = part?.cells?.styles
  if (!styles || !struck?.size) return 0
  return rows.reduce((sum, row, r) => sum + row.filter((text, c) => text.trim() && struck.has(styles[r]?.[c] ?? 0)).length, 0)
}

function countWorded(sheet: WorkSheet): number {
  const known = new Map<unknown, boolean>()
  let count = 0
  for (const row of cellsOf(sheet)) {
    for (const cell of row ?? []) {
      if (typeof cell?.v !== 'number' || !cell.z) continue
      const isWorded = known.get(cell.z) ?? hidesWords(cell.z)
      known.set(cell.z, isWorded)
      if (isWorded) count++
    }
  }
  return count
}

/** Cells hold an address only as their words. */
const countHiddenLinks = (sheet: WorkSheet, part: TabPart | undefined): number =>
  childrenOf(childOf(part?.root, 'hyperlinks')).filter(({ attribs }) => {
    const place = parseRange(attribs.ref ?? '')
    const words = place && cellsOf(sheet)[place.r1]?.[place.c1]?.v
    return !!attribs['r:id'] && !!words && !/^(?:https?:|www\.|\S+@\S+$)/i.test(String(words))
  }).length

function countLinks(sheet: WorkSheet): number {
  let count = 0
  for (const row of cellsOf(sheet)) for (const cell of row ?? []) if (cell?.f && readsOtherBook(cell.f)) count++
  return count
}
