// How cells, rows, columns and ranges are written: column letters, A1 text, sheet prefixes and cell keys.

export const MAX_ROWS = 1_048_576
export const MAX_COLUMNS = 16_384

export interface CellRef {
  r: number
  c: number
  absR: boolean
  absC: boolean
}
/** Inclusive zero-based bounds. */
export interface Rect {
  r1: number
  c1: number
  r2: number
  c2: number
}

export function columnLetters(index: number): string {
  let letters = ''
  for (let rest = index + 1; rest > 0; rest = Math.floor((rest - 1) / 26)) letters = String.fromCharCode(65 + ((rest - 1) % 26)) + letters
  return letters
}

export function columnIndexFromLetters(letters: string): number {
  let index = 0
  for (const letter of letters.toUpperCase()) index = index * 26 + letter.charCodeAt(0) - 64
  return index - 1
}

const isLetter = (code: number) => (code >= 97 && code <= 122) || (code >= 65 && code <= 90)
const isDigit = (code: number) => code >= 48 && code <= 57

export function parseCellRef(text: string): CellRef | undefined {
  const absC = text.charCodeAt(0) === 36
  const letters = absC ? 1 : 0
  let at = letters
  let c = 0
  for (let code = text.charCodeAt(at); isLetter(code); code = text.charCodeAt(++at)) c = c * 26 + (code & 31)
  if (at === letters) return undefined
  const absR = text.charCodeAt(at) === 36
  if (absR) at += 1
  const digits = at
  let r = 0
  for (let code = text.charCodeAt(at); isDigit(code); code = text.charCodeAt(++at)) r = r * 10 + code - 48
  return at === digits || at < text.length || r === 0 ? undefined : { r: r - 1, c: c - 1, absR, absC }
}

export const formatCellRef = (r: number, c: number, absR = false, absC = false): string =>
  `${absC ? '$' : ''}${columnLetters(c)}${absR ? '$' : ''}${r + 1}`

/** A1 text of one cell or one rectangle, without a sheet prefix. */
export function parseRange(text: string): Rect | undefined {
  const [first = '', second, more] = text.trim().split(':')
  const from = parseCellRef(first.trim())
  const to = second === undefined ? from : parseCellRef(second.trim())
  if (!from || !to || more !== undefined) return undefined
  return { r1: Math.min(from.r, to.r), c1: Math.min(from.c, to.c), r2: Math.max(from.r, to.r), c2: Math.max(from.c, to.c) }
}

export function formatRange({ r1, c1, r2, c2 }: Rect): string {
  const first = formatCellRef(r1, c1)
  return r1 === r2 && c1 === c2 ? first : `${first}:${formatCellRef(r2, c2)}`
}

export const inRect = (rect: Rect, r: number, c: number): boolean => r >= rect.r1 && r <= rect.r2 && c >= rect.c1 && c <= rect.c2

/** Workbook programs refuse a bare name that could be a cell: "Q1", "Jan24", "R1C1". */
const BARE_NAME = /^(?![A-Za-z]{1,3}\d+$|R\d*(?:C\d*)?$|C$)[A-Za-z_][A-Za-z0-9_.]*$/i

/** What stands in front of a cell of another tab. A quote inside the name is written twice. */
export const sheetPrefix = (name: string): string => (BARE_NAME.test(name) ? `${name}!` : `'${name.replaceAll("'", "''")}'!`)

/** The key of a cell in maps such as `formats`. */
export const cellKey = (r: number, c: number): string => `${r},${c}`

/** A header that only repeats its column's letters shows as an empty field. */
export const headerDisplayName = (header: string, index: number): string => (header === columnLetters(index) ? '' : header)

/** How many columns say something, by a name or by what their cells show. A sheet in which nothing does has all of them. */
export function columnsInUse(headers: readonly string[], shown: readonly (readonly string[])[]): number {
  const isInUse = (header: string, c: number) => headerDisplayName(header, c) !== '' || shown.some((row) => row[c])
  return headers.findLastIndex(isInUse) + 1 || headers.length
}

/** Headers after columns moved: `order` gives for each new place the old index, or a negative number for a new column. */
export const remapColumnNames = (headers: readonly string[], order: readonly number[]): string[] =>
  order.map((old, place) => {
    const header = old < 0 ? undefined : headers[old]
    return header === undefined || header === columnLetters(old) ? columnLetters(place) : header
  })
