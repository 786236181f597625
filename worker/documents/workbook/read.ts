// A workbook file as a spreadsheet.
import { type CellObject, read, SSF, type WorkBook, type WorkSheet } from '@e965/xlsx'
import { strToU8, unzipSync, zipSync } from 'fflate'
import { decodeText } from '../../../shared/decodeText.ts'
import { parseDelimitedText } from '../../../shared/delimitedText.ts'
import { cellKey, columnLetters } from '../../../shared/sheets/address.ts'
import type { CellFormat, Sheet, SheetBody } from '../../../shared/sheets/body.ts'
import { formulaFromWorkbook } from '../../../shared/sheets/language/workbookFormulas.ts'
import { plainNumber } from '../../../shared/sheets/numbers.ts'
import { type OfficeParts, openParts } from '../package.ts'
import { refuseOle } from '../unpack.ts'
import { mapNumFmt, readCellStyles, readTabParts, type TabPart } from './look.ts'
import { readConditions, readFreeze, readRuleStyles, readValidations } from './readRules.ts'

const isArchive = (bytes: Uint8Array) => bytes[0] === 0x50 && bytes[1] === 0x4b

/** As people here write them, so that they are read as the same day again. */
function dateText(serial: number, date1904: boolean): string {
  const { y, m, d, H, M, S } = SSF.parse_date_code(serial, { date1904 }) ?? { y: 0, m: 0, d: 0, H: 0, M: 0, S: 0 }
  const pad = (value: number, length = 2) => String(value).padStart(length, '0')
  const time = H || M || S ? `${pad(H)}:${pad(M)}${S ? `:${pad(S)}` : ''}` : ''
  if (serial < 1) return time || '00:00'
  return [`${pad(y, 4)}-${pad(m)}-${pad(d)}`, time].filter(Boolean).join(' ')
}

function textOfCell({ t, v, w, z, f }: CellObject, date1904: boolean): string {
  if (f) return `=${formulaFromWorkbook(f)}`
  if (v === undefined || v === null) return ''
  if (t === 'b') return v ? 'TRUE' : 'FALSE'
  if (t === 'e') return w ?? ''
  if (typeof v !== 'number') return String(v)
  return typeof z === 'string' && SSF.is_date(z) ? dateText(v, date1904) : plainNumber(v)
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
      if (!cell?.f && !String(cell?.v ?? '').trim()) return
      r = Math.min(r, y)
      r2 = Math.max(r2, y)
      c = Math.min(c, x)
      c2 = Math.max(c2, x)
    })
  })
  if (r2 < 0) return null
  for (const { s, e } of sheet['!merges'] ?? []) {
    if (s.r < r || s.r > r2 || s.c < c || s.c > c2) continue
    r2 = Math.max(r2, e.r)
    c2 = Math.max(c2, e.c)
  }
  return { r, c, r2, c2 }
}

let made = 0

export interface TabLook {
  part: TabPart | undefined
  styles: readonly CellFormat[]
  date1904: boolean
}

/** The cells of an area with their looks. */
export function tabOf(sheet: WorkSheet, name: string, area: Area | null, { part, styles, date1904 }: TabLook): Sheet {
  const id = `imp-${++made}`
  if (!area) return { id, name, columns: ['A'], rows: [['']] }
  const { r, c, r2, c2 } = area
  const cells = cellsOf(sheet)
  const formats: Record<string, CellFormat> = {}
  const columns = Array.from({ length: c2 - c + 1 }, (_, x) => columnLetters(c + x))
  const codes = new Map<unknown, CellFormat>()
  const hasLooks = !!part?.styleOf.size
  const rows = Array.from({ length: r2 - r + 1 }, (_, y) => {
    const row = cells[r + y]
    return columns.map((letters, x) => {
      const cell = row?.[c + x]
      const look = hasLooks ? styles[part.styleOf.get(letters + (r + y + 1)) ?? 0] : undefined
      const code = cell?.z
      if (look || (code && code !== 'General')) {
        let own = codes.get(code)
        if (!own) {
          const numFmt = typeof code === 'string' ? mapNumFmt(code) : undefined
          own = numFmt ? { numFmt } : {}
          codes.set(code, own)
        }
        const format = { ...look, ...own }
        if (Object.keys(format).length) formats[cellKey(y, x)] = format
      }
      return cell ? textOfCell(cell, date1904) : ''
    })
  })
  const widths = (sheet['!cols'] ?? []).slice(c, c2 + 1).map((column) => {
    const characters = column?.width ?? column?.wch
    return Math.round(characters ? characters * 7 : (column?.wpx ?? 0))
  })
  const heights = (sheet['!rows'] ?? []).slice(r, r2 + 1).map((row) => Math.round(row?.hpt ? (row.hpt * 96) / 72 : (row?.hpx ?? 0)))
  const lengths = (sizes: readonly number[]) => Object.fromEntries([...sizes.entries()].filter(([, size]) => size > 0))
  const merges = (sheet['!merges'] ?? [])
    .map(({ s, e }) => ({ r1: s.r - r, c1: s.c - c, r2: e.r - r, c2: e.c - c }))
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
/** Some programs leave the styles out, which the reader takes for a fault. */
const withStyles = (bytes: Uint8Array, parts: OfficeParts): Uint8Array =>
  parts.names.includes(STYLES) ? bytes : zipSync({ ...unzipSync(bytes), [STYLES]: strToU8(NO_STYLES) })

export const readValues = (bytes: Uint8Array, parts: OfficeParts | null, sheets?: number): WorkBook =>
  read(parts ? withStyles(bytes, parts) : bytes, {
    type: 'array',
    dense: true,
    cellNF: true,
    cellStyles: true,
    ...(sheets !== undefined && { sheets }),
  })

export const usesOldDates = ({ Workbook }: WorkBook): boolean => Workbook?.WBProps?.date1904 === true

function namesIn({ Workbook }: WorkBook): Record<string, string> {
  const named = (Workbook?.Names ?? []).filter(({ Name, Ref, Sheet }) => Sheet === undefined && Ref && !Name.startsWith('_xlnm.'))
  const places = named.flatMap(({ Name, Ref }): [string, string][] => {
    const place = Ref.replaceAll('$', '')
    return /!?[A-Z]+\d+(?::[A-Z]+\d+)?$/i.test(place) ? [[Name, place]] : []
  })
  return Object.fromEntries(places)
}

export function readWorkbook(bytes: Uint8Array, name: string): SheetBody {
  if (/\.csv$/i.test(name)) {
    const rows = parseDelimitedText(decodeText(bytes))
    const columns = (rows[0] ?? ['']).map((_, c) => columnLetters(c))
    return { version: 2, sheets: [{ id: `imp-${++made}`, name: 'Sheet 1', columns, rows: rows.length ? rows : [['']] }], activeSheet: 0 }
  }
  if (!/\.xls$/i.test(name)) refuseOle(bytes)
  // Looks at the sizes first: the reader of values unpacks whatever a file claims to hold.
  const parts: OfficeParts | null = isArchive(bytes) ? openParts(bytes) : null
  const book = readValues(bytes, parts)
  const tabs = parts ? readTabParts(parts) : []
  const styles = parts ? readCellStyles(parts) : []
  const ruleStyles = parts ? readRuleStyles(parts) : []
  const sheets = book.SheetNames.flatMap((title): Sheet[] => {
    const sheet = book.Sheets[title]
    // Sheets that are one chart have a name but no cells.
    if (!sheet || sheet['!type'] === 'chart') return []
    const part = tabs.find((tab) => tab.name === title)
    const used = usedArea(sheet)
    const area = used && { ...used, r: 0, c: 0 }
    const [freeze, validations, condRules] = [readFreeze(part?.root), readValidations(part?.root), readConditions(part?.root, ruleStyles)]
    return [
      {
        ...tabOf(sheet, title, area, { part, styles, date1904: usesOldDates(book) }),
        ...(freeze && { freeze }),
        ...(validations.length && { validations }),
        ...(condRules.length && { condRules }),
      },
    ]
  })
  if (!sheets.length) throw new Error('That workbook has no sheets.')
  const names = namesIn(book)
  return { version: 2, sheets, activeSheet: 0, ...(Object.keys(names).length && { names }) }
}
