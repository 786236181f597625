// Two people went on with one sheet in the same free rows. The rows of the second one move below those of the first, with their
// formats, and everything that reads them follows.
import { isObject } from '../records/common.ts'
import type { Sheet, SheetBody } from '../sheets/body.ts'
import { growSheet, moveLines } from '../sheets/structure.ts'

const isGrid = (value: unknown): value is Sheet =>
  isObject(value) &&
  Array.isArray(value.columns) &&
  Array.isArray(value.rows) &&
  value.rows.every((row) => Array.isArray(row) && row.every((cell) => typeof cell === 'string'))
const isWorkbook = (value: unknown): value is SheetBody => isObject(value) && Array.isArray(value.sheets) && value.sheets.every(isGrid)

type Rows = Sheet['rows']
const isFree = (row: Rows[number]) => row.every((cell) => cell === '')
const endOfFilled = (rows: Rows) => rows.findLastIndex((row) => !isFree(row)) + 1
const textOf = (row: Rows[number] = []) => JSON.stringify(row)
const clash = (first: Rows[number], second: Rows[number]) => first.some((cell, c) => cell !== '' && second[c] && cell !== second[c])

/** Where the rows begin that were free before: behind the last one that is still there as it was. */
function startOfNew(base: Rows, rows: Rows): number {
  const free = endOfFilled(base)
  if (textOf(rows[free - 1]) === textOf(base[free - 1])) return free
  for (let at = free - 1; at >= 0; at--) {
    const text = textOf(base[at])
    const place = rows.findLastIndex((row) => textOf(row) === text)
    if (place >= 0) return place + free - at
  }
  return free
}

function makeWayIn(body: SheetBody, tab: number, base: Rows, first: Rows): SheetBody {
  const sheet = body.sheets[tab]
  if (!sheet || sheet.rows === base || first === base) return body
  const upper = first.slice(startOfNew(base, first), endOfFilled(first))
  const start = startOfNew(base, sheet.rows)
  const lower = sheet.rows.slice(start, endOfFilled(sheet.rows))
  if (!upper.some((row, at) => lower[at] && clash(row, lower[at]))) return body
  // The same entry may have come both ways.
  const known = new Set(upper.map(textOf))
  if (lower.some((row) => !isFree(row) && known.has(textOf(row)))) return body
  const grown = growSheet(sheet, start + upper.length + lower.length, sheet.columns.length)
  const order = grown.rows.map((_, r) => r)
  order.splice(start, lower.length)
  order.splice(start + upper.length, 0, ...lower.map((_, at) => start + at))
  return moveLines({ ...body, sheets: body.sheets.with(tab, grown) }, tab, 'row', order).fixed
}

/** The second version with its new rows where the first one has left room for them. Anything but workbooks stays as it is. */
export function makeWay<Body>(base: unknown, first: unknown, second: Body): Body {
  if (!isWorkbook(base) || !isWorkbook(first) || !isWorkbook(second)) return second
  let body: SheetBody = second
  for (const [tab, { id }] of second.sheets.entries()) {
    const [old, other] = [base, first].map(({ sheets }) => sheets.find((sheet) => sheet.id === id))
    if (old && other) body = makeWayIn(body, tab, old.rows, other.rows)
  }
  return body as Body & SheetBody
}
