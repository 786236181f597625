// Holds formulas against results that another spreadsheet program saved. The data stands outside the checkout.
import { existsSync, readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { columnLetters, parseCellRef, parseRange } from './address.ts'
import { Calculator } from './engine/calculator.ts'
import { type Content, DAY, FormulaError, isoDate, readIsoDate } from './values.ts'

const folder = new URL('../../../shared/formula-vectors/', import.meta.url)
const present = existsSync(folder)

type Saved = string | number | boolean
type Cell = string | [formula: string, result: Saved, filled?: string]
interface Book {
  file: string
  sheets: Record<string, Record<string, Cell>>
}

/** Cells that held a text, an error or a date there, which the data writes like any other cell. */
const TYPED: Record<string, string> = {
  'FORMULATEXT.xlsx Sheet1!E1': '="=E1 NOT CIRCULAR!"',
  'FORMULATEXT.xlsx Sheet1!B7': '="=B7"',
  'N.xlsx N!A12': '="10"',
  'MATCH.xlsx Sheet1!A16': '=""',
  'BASE.xlsx Sheet1!E5': '="22"',
  'MROUND_TRUNC_INT.xlsx MROUND!A51': '="TRUE"',
  'MROUND_TRUNC_INT.xlsx MROUND!B52': '="TRUE"',
  'MROUND_TRUNC_INT.xlsx MROUND!A53': '="FALSE"',
  'MROUND_TRUNC_INT.xlsx MROUND!B54': '="FALSE"',
  'MROUND_TRUNC_INT.xlsx MROUND!A55': '="TRUE"',
  'MROUND_TRUNC_INT.xlsx MROUND!A56': '="FALSE"',
  'SUMIFS.xlsx Sheet1!A13': '="123"',
  'CORREL_SLOPE_INTERCEPT_RSQ_STEYX.xlsx Sheet1!A12': '="12"',
  'CORREL_SLOPE_INTERCEPT_RSQ_STEYX.xlsx Sheet1!A13': '="3"',
  'COUNT.xlsx Sheet1!B2': '="1"',
  'COUNTIF.xlsx Rows!G2': '="23"',
  'COUNTIF.xlsx Rows!AG2': '="TRUE"',
  'COUNTIF.xlsx Rows!U3': '="=*brown"',
  'COUNTIF.xlsx Rows!T9': '=#N/A',
  'COUNTIF.xlsx Rows!Y2': '=#N/A',
  'COUNTIF.xlsx Rows!Z2': '=#N/A',
  'COUNTIF.xlsx Rows!Y4': '=#DIV/0!',
  'COUNTIF.xlsx Rows!A2': '="23"',
  'COUNTIF.xlsx Columns!D25': '=#DIV/0!',
  'COUNTIF.xlsx Columns!B25': '=#N/A',
  'COUNTIF.xlsx Columns!B26': '=#N/A',
  'COUNTIF.xlsx Columns!B1': '="23"',
  'COUNTIF.xlsx Columns!I18': '=#N/A',
  'COUNTIF.xlsx Columns!C19': '="=*brown"',
  'COUNTIF.xlsx Columns!B33': '="TRUE"',
  'T_VALUE_VALUETOTEXT.xlsx Sheet1!A3': '="123"',
  'T_VALUE_VALUETOTEXT.xlsx Sheet1!A8': '="1e-5"',
  'T_VALUE_VALUETOTEXT.xlsx Sheet1!H14': '=""',
  'logical.xlsx XOR!E9': '="TRUE"',
  'simple_functions.xlsx SUM!I1': '="1"',
}
/** Day 1 is 1900-01-01 there, and 1900 has a 29 February. */
const EPOCH = Date.UTC(1899, 11, 30)
const isDay = (file: string, sheet: string, place: string, text: string) =>
  file === 'TEXT.xlsx' && sheet === 'DATES' && place.startsWith('A') && Number(text) > 60

function typed(file: string, sheet: string, place: string, cell: Cell): string {
  const text = typeof cell === 'string' ? cell : cell[0]
  if (isDay(file, sheet, place, text)) return isoDate(EPOCH + Number(text) * DAY)
  return TYPED[`${file} ${sheet}!${place}`] ?? text
}

function readSheet(file: string, name: string, cells: Record<string, Cell>) {
  const places = Object.keys(cells).map((place) => parseCellRef(place) ?? { r: 0, c: 0 })
  const [height, width] = [Math.max(0, ...places.map(({ r }) => r)) + 1, Math.max(0, ...places.map(({ c }) => c)) + 1]
  const rows = Array.from({ length: height }, () => [] as string[])
  const put = (r: number, c: number, text: string) => {
    const row = rows[r]
    while (row && row.length <= c) row.push('')
    if (row) row[c] = text
  }
  for (const [place, cell] of Object.entries(cells)) {
    const { r, c } = parseCellRef(place) ?? { r: 0, c: 0 }
    put(r, c, typed(file, name, place, cell))
  }
  // Cells that an array filled hold their results as texts and would be in its way.
  for (const cell of Object.values(cells)) {
    const area = typeof cell === 'string' ? undefined : parseRange(cell[2] ?? '')
    if (area)
      for (let r = area.r1; r <= area.r2; r++) for (let c = area.c1; c <= area.c2; c++) if (r > area.r1 || c > area.c1) put(r, c, '')
  }
  return { id: name, name, columns: Array.from({ length: width }, (_, c) => columnLetters(c)), rows }
}

function agrees(got: Content, saved: Saved): boolean {
  const shown = got instanceof FormulaError ? got.code : (got ?? '')
  if (typeof saved !== 'number') return shown === saved
  const date = readIsoDate(shown)
  const value = date === undefined ? shown : (date - EPOCH) / DAY
  return typeof value === 'number' && Math.abs(value - saved) <= 1e-7 * Math.max(1, Math.abs(saved))
}

interface Difference {
  /** The cell and its formula. */
  where: string
  saved: Saved
  got: Content
}

/** Where our sheets mean something else on purpose. What none of these explains is a fault. */
const REASONS: [reason: string, cells: RegExp][] = [
  ['a date is a text, not a number of days', /(GCD|LCM|INT)\.xlsx \S+!\w(26|27|29|30|31) |^T_VALUE\S* \S+!(C15|I5|I7) |DATES!\w2[56] /],
  ['a date of numbers only is read day first', /^cases =(DATEDIF|DAYS|NETWORKDAYS|WEEKNUM)/],
  ['a text that is no number counts as 0', /(GCD|LCM|INT)\.xlsx \S+!\w(36|41|45|46) |E1-6\+3|\("Hello", 1\)|"3a"|=\++"A"/],
  ['a blank cell is the empty text, not 0', /(GCD|LCM)\.xlsx \S+!\w(13|34|35) |Compare!\w(8|14) /],
  ['capitals and small letters differ', /Compare!\w(10|23) |="YES"/],
  ['a number equals its text', /Compare!\w16 |^MATCH.xlsx \S+!(C33|C37|G24|G28) |^cases =(1<>"1"|"2">3)/],
  ['every text but FALSE is true', /FILTER\(G1:G3,H1:H3\)|"HELLO"|"Test"/],
  ['General is what the cell shows, with 6 decimals', / NUMBERS!H/],
  ['without a delimiter TEXTSPLIT cuts at commas', /^TEXTSPLIT/],
  ['letters and digits are a cell, not a name; other names are not in the data', /=named|=hello/i],
  ['a result that is too large shows #ERR', /2\^1024/],
  ['a line break is one character', /=CHAR\(A10\)/],
]

function compare(): { count: number; differences: Difference[] } {
  const differences: Difference[] = []
  let count = 0
  const check = (where: string, saved: Saved, got: Content) => {
    count += 1
    if (!agrees(got, saved)) differences.push({ where, saved, got })
  }
  for (const { file, sheets: cells } of JSON.parse(readFileSync(new URL('workbooks.json', folder), 'utf8')) as Book[]) {
    const name = file.slice(file.lastIndexOf('/') + 1)
    const sheets = Object.entries(cells).map(([sheet, found]) => readSheet(name, sheet, found))
    // A sheet without cells is not in the data.
    if (name === 'ROW_COLUM.xlsx') sheets.push({ id: 'OTHER', name: 'OTHER', columns: [], rows: [] })
    const calculator = new Calculator({ sheets })
    for (const [tab, [sheet, found]] of Object.entries(cells).entries())
      for (const [place, cell] of Object.entries(found)) {
        const { r, c } = parseCellRef(place) ?? { r: 0, c: 0 }
        if (typeof cell !== 'string') check(`${name} ${sheet}!${place} ${cell[0]}`, cell[1], calculator.value(tab, r, c))
      }
  }
  for (const [formula, result] of JSON.parse(readFileSync(new URL('cases.json', folder), 'utf8')) as [string, Saved][]) {
    const calculator = new Calculator({ sheets: [{ id: 'a', name: 'A', columns: ['A'], rows: [[formula]] }] })
    check(`cases ${formula}`, result, calculator.value(0, 0, 0))
  }
  return { count, differences }
}

test.skipIf(!present)('agrees with saved results but for what is meant otherwise', () => {
  const { count, differences } = compare()
  const unexplained: string[] = []
  const explained = new Map<string, number>()
  for (const difference of differences) {
    const reason = REASONS.find(([, cells]) => cells.test(difference.where))?.[0]
    if (reason) explained.set(reason, (explained.get(reason) ?? 0) + 1)
    else {
      const { where, saved, got } = difference
      unexplained.push(`${where}: ${JSON.stringify(saved)} there, ${JSON.stringify(got instanceof FormulaError ? got.code : got)} here`)
    }
  }
  console.log(`${count - differences.length} of ${count} formulas agree.`)
  for (const [reason, times] of explained) console.log(`${times} differ: ${reason}`)
  expect(unexplained).toEqual([])
})
