// One has inserted, deleted, moved or sorted rows or columns of a sheet while another wrote in it. All versions get the same lines first,
// with everything that hangs on them, so that each cell meets itself.
import { isObject } from '../records/common.ts'
import type { Sheet, SheetBody } from '../sheets/body.ts'
import { arrange, type Line } from '../sheets/structure.ts'
import { findLines, type LineWords } from './findLines.ts'

export const isGrid = (value: unknown): value is Sheet =>
  isObject(value) &&
  Array.isArray(value.columns) &&
  Array.isArray(value.rows) &&
  value.rows.every((row) => Array.isArray(row) && row.every((cell) => typeof cell === 'string'))
const isWorkbook = (value: unknown): value is SheetBody => isObject(value) && Array.isArray(value.sheets) && value.sheets.every(isGrid)

type Versions = readonly [base: SheetBody, first: SheetBody, second: SheetBody]
type Sheets = readonly [base: Sheet, first: Sheet, second: Sheet]
/** Where a line of the result stands in the three versions; -1 where it is missing. */
type Place = readonly [base: number, first: number, second: number]

/** Formulas are rewritten when lines move. */
const wordOf = (cell: string) => (cell.startsWith('=') ? '=' : cell)
const sizeOf = (sheet: Sheet, kind: Line) => (kind === 'row' ? sheet.rows : sheet.columns).length
const cellsOf = ({ rows }: Sheet, kind: Line, at: number): readonly string[] =>
  kind === 'row' ? (rows[at] ?? []) : rows.map((row) => row[at] ?? '')
const isFilled = (cells: readonly string[]) => cells.some((cell) => cell !== '')

function endOfFilled(sheet: Sheet, kind: Line): number {
  if (kind === 'row') return sheet.rows.findLastIndex(isFilled) + 1
  return sheet.rows.reduce((end, row) => Math.max(end, row.findLastIndex((cell) => cell !== '') + 1), 0)
}

/** Rows are compared by the columns that both versions have; columns by what stands in them, in whatever order. */
type IsCompared = (column: number) => boolean

function readLines(sheet: Sheet, kind: Line, [from, end]: readonly [number, number], isCompared: IsCompared): LineWords {
  const lines = Array.from({ length: end - from }, (_, at) => cellsOf(sheet, kind, from + at).map(wordOf))
  const compared = kind === 'row' ? lines.map((cells) => cells.filter((_, c) => isCompared(c))) : lines
  const words = compared.map((cells) => new Set(cells.filter((cell) => cell !== '')))
  const texts = compared.map((cells, at) => {
    const said = kind === 'row' ? cells : [...(words[at] ?? [])].sort()
    return isFilled(said) ? JSON.stringify(said) : ''
  })
  return { texts, words }
}

/** Most of a long sheet is as it was: only what lies between is read. */
function findIn(base: Sheet, other: Sheet, kind: Line, [high, wide]: readonly [number, number], isCompared: IsCompared): number[] {
  const headOf = ({ rows }: Sheet, c: number) => rows.find((row) => row[c])?.[c]
  const isSameRow = (row: readonly string[] = [], now: readonly string[] = []) =>
    row === now ||
    (row.length === now.length && row.every((cell, c) => cell === now[c] || !isCompared(c) || wordOf(cell) === wordOf(now[c] ?? '')))
  const isSame = (at: number, place: number) =>
    kind === 'row' ? isSameRow(base.rows[at], other.rows[place]) : headOf(base, at) === headOf(other, place)
  const isAsLong = sizeOf(base, kind) === sizeOf(other, kind)
  const shorter = Math.min(high, wide)
  let from = 0
  while (from < shorter && isSame(from, from)) from++
  if (kind === 'col' && !(isAsLong && from === high)) from = 0
  let end = 0
  while (kind === 'row' && end < shorter - from && isSame(high - 1 - end, wide - 1 - end)) end++
  const lines = [readLines(base, kind, [from, high - end], isCompared), readLines(other, kind, [from, wide - end], isCompared)] as const
  const places = findLines(...lines, end ? high === wide : isAsLong)
  return Array.from({ length: high }, (_, at) => {
    if (at < from) return at
    if (at >= high - end) return at + wide - high
    const place = places[at - from] ?? -1
    return place < 0 ? -1 : place + from
  })
}

const isReordered = (places: readonly number[]) => {
  const found = places.filter((place) => place >= 0)
  return found.some((place, at) => place < (found[at - 1] ?? 0))
}

/** The lines that all versions get, and how many free ones follow. */
interface Plan {
  places: readonly Place[]
  ends: Place
  free: number
}

function planLines(sheets: Sheets, kind: Line, columns: readonly Place[]): Plan {
  const [base, first, second] = sheets
  const filled = endOfFilled(base, kind)
  const freeInBase = sizeOf(base, kind) - filled
  // A last line that was cleared is still there, one that was deleted is not.
  const endIn = (sheet: Sheet) => Math.max(endOfFilled(sheet, kind), Math.min(filled, sizeOf(sheet, kind) - freeInBase))
  const ends: Place = [filled, endIn(first), endIn(second)]
  const find = (version: 1 | 2) => {
    const isCompared = (c: number) => !columns[c] || ((columns[c]?.[0] ?? 0) >= 0 && (columns[c]?.[version] ?? 0) >= 0)
    return findIn(base, sheets[version], kind, [ends[0], ends[version]], isCompared)
  }
  const [inFirst, inSecond] = [find(1), find(2)]
  const cellsIn = (version: 0 | 1 | 2, at: number) => cellsOf(sheets[version], kind, at)
  const hasNewWords = (version: 1 | 2, old: number, at: number) => {
    if (at < 0) return false
    const before = cellsIn(0, old).map(wordOf)
    // The rows may stand in another order there.
    const words = kind === 'col' ? new Set(before) : null
    return cellsIn(version, at).some((cell, c) => cell !== '' && !(words?.has(wordOf(cell)) ?? wordOf(cell) === before[c]))
  }

  const lines: Record<1 | 2, (Place | undefined)[]> = { 1: Array(ends[1]).fill(undefined), 2: Array(ends[2]).fill(undefined) }
  const put = (place: Place) => {
    if (place[1] >= 0) lines[1][place[1]] = place
    if (place[2] >= 0) lines[2][place[2]] = place
  }
  const gone: Place = [-1, -1, -1]
  /** Nothing of the old line is left in it: it may as well be another one in its place. */
  const isOther = (version: 1 | 2, old: number, at: number) => {
    const words = new Set(cellsIn(version, at).map(wordOf))
    return !cellsIn(0, old).some((cell) => cell !== '' && words.has(wordOf(cell)))
  }
  const nameIn = (version: 1 | 2, at: number) => cellsIn(version, at).find((cell) => cell !== '')
  const mayBeTwo = (old: number, f: number, s: number) =>
    f >= 0 && s >= 0 && doMeet(old, f, s) && (!isFilled(cellsIn(0, old)) || (kind === 'row' && nameIn(1, f) !== nameIn(2, s)))
  /** Whoever writes in free rows gets them alone: only in the others a column can be taken. Its formulas are those of the rows. */
  const isTaken = (at: number, own: string, other: string) =>
    kind === 'row' || (isFilled(base.rows[at] ?? []) && wordOf(own) !== wordOf(other))
  const doMeet = (old: number, f: number, s: number) => {
    const [before, own, other] = [old < 0 ? [] : cellsIn(0, old), cellsIn(1, f), cellsIn(2, s)]
    return own.some((cell, at) => {
      const [was = '', theirs = ''] = [before[at], other[at]]
      return cell !== '' && theirs !== '' && cell !== theirs && cell !== was && theirs !== was && isTaken(at, cell, theirs)
    })
  }
  inFirst.forEach((f, old) => {
    const s = inSecond[old] ?? -1
    const areTwo = mayBeTwo(old, f, s)
    if (areTwo && isOther(2, old, s)) put([old, f, -1])
    else if (areTwo && isOther(1, old, f)) put([old, -1, s])
    else if (f >= 0 && s >= 0) put([old, f, s])
    // Deleted by one while the other wrote in it, it stays.
    else if (hasNewWords(1, old, f) || hasNewWords(2, old, s)) put([old, f, s])
    else {
      if (f >= 0) lines[1][f] = gone
      if (s >= 0) lines[2][s] = gone
    }
  })
  const shared = pairNew(lines, { inFirst, inSecond, cellsIn, doMeet })
  for (const pair of shared) put(pair)
  for (const version of [1, 2] as const)
    lines[version].forEach((place, at) => {
      if (!place) lines[version][at] = version === 1 ? [-1, at, -1] : [-1, -1, at]
    })
  const leader = isReordered(inFirst) || !isReordered(inSecond) ? 1 : 2
  const places = joinOrders(lines[leader] as Place[], lines[leader === 1 ? 2 : 1] as Place[]).filter((place) => place !== gone)
  const freeIn = (version: 0 | 1 | 2) => sizeOf(sheets[version], kind) - ends[version]
  const free = freeIn(1) + freeIn(2) - freeIn(0) + shared.filter(([, at]) => at >= filled).length
  return { places, ends, free: Math.max(places.length ? 0 : 1, free) }
}

interface Found {
  inFirst: readonly number[]
  inSecond: readonly number[]
  cellsIn: (version: 0 | 1 | 2, at: number) => readonly string[]
  doMeet: (old: number, inFirst: number, inSecond: number) => boolean
}
/** What both have begun in the free lines at the end is one line, unless their words meet in a cell; elsewhere only where it says the same. */
function pairNew(lines: Record<1 | 2, (Place | undefined)[]>, { inFirst, inSecond, cellsIn, doMeet }: Found): Place[] {
  const startOf = (places: readonly number[]) => places.reduce((end, place) => Math.max(end, place + 1), 0)
  const [startFirst, startSecond] = [startOf(inFirst), startOf(inSecond)]
  const newIn = (version: 1 | 2) => lines[version].flatMap((place, at) => (place ? [] : [at]))
  const [upper, lower] = [newIn(1), newIn(2)]
  const said = new Map<string, number>()
  for (const at of upper) if (isFilled(cellsIn(1, at))) said.set(JSON.stringify(cellsIn(1, at)), at)
  const same = lower.flatMap((at): Place[] => {
    const text = JSON.stringify(cellsIn(2, at))
    const place = said.get(text)
    said.delete(text)
    return place === undefined ? [] : [[-1, place, at]]
  })
  if (same.length) return same
  const [begun, others] = [upper.filter((at) => at >= startFirst), lower.filter((at) => at >= startSecond)]
  const pairs = begun.slice(0, others.length).map((at, k): Place => [-1, at, others[k] ?? -1])
  return pairs.some((pair) => doMeet(...pair)) ? [] : pairs
}

/** The order of the leader, and what only the other has behind the line it stands behind there. */
function joinOrders(own: readonly Place[], others: readonly Place[]): Place[] {
  const isShared = (place: Place) => place[1] >= 0 && place[2] >= 0
  const behind = new Map<Place | null, Place[]>()
  let before: Place | null = null
  for (const place of others) {
    if (isShared(place)) before = place
    else if (behind.has(before)) behind.get(before)?.push(place)
    else behind.set(before, [place])
  }
  const joined: Place[] = []
  let waiting = behind.get(null) ?? []
  for (const place of own) {
    if (isShared(place)) joined.push(...waiting.splice(0))
    joined.push(place)
    if (isShared(place)) waiting = behind.get(place) ?? []
  }
  return [...joined, ...waiting]
}

function arrangeVersion(body: SheetBody, tab: number, kind: Line, { places, ends, free }: Plan, version: 0 | 1 | 2): SheetBody {
  const sheet = body.sheets[tab]
  const count = sheet ? sizeOf(sheet, kind) : 0
  const end = ends[version]
  const order = [...places.map((place) => place[version]), ...Array.from({ length: free }, (_, at) => (end + at < count ? end + at : -1))]
  if (order.length === count && order.every((old, at) => old === at)) return body
  const found = new Map(order.map((old, at) => [old, at]))
  const toNew = (index: number) => (index < count ? found.get(index) : index - count + order.length)
  return arrange(body, tab, kind, { order, toNew, monotone: !isReordered(order) })
}

/** What one has deleted and the other written in is there again as it was, with its formats and what read it. */
function restoreLines(body: SheetBody, tab: number, old: Sheet, isBack: (r: number, c: number) => boolean): SheetBody {
  const sheet = body.sheets[tab]
  if (!sheet) return body
  const isBroken = (cell: string, before: string) => cell.includes('#REF!') && !before.includes('#REF!')
  const rows = sheet.rows.map((row, r) =>
    row.map((cell, c) => {
      const before = old.rows[r]?.[c] ?? ''
      return isBack(r, c) || isBroken(cell, before) ? before : cell
    }),
  )
  const formats = Object.entries(old.formats ?? {}).filter(([key]) => {
    const [r = 0, c = 0] = key.split(',').map(Number)
    return isBack(r, c)
  })
  const next = { ...sheet, rows, ...(formats.length && { formats: { ...sheet.formats, ...Object.fromEntries(formats) } }) }
  return { ...body, sheets: body.sheets.with(tab, next) }
}

function alignTab(versions: Versions, id: string): Versions {
  const tabs = versions.map(({ sheets }) => sheets.findIndex((sheet) => sheet.id === id)) as [number, number, number]
  const sheetsOf = (bodies: Versions) => bodies.map(({ sheets }, version) => sheets[tabs[version] ?? -1]) as unknown as Sheets
  if (sheetsOf(versions).some((sheet) => !sheet)) return versions
  const arrangeAll = (bodies: Versions, kind: Line, plan: Plan) =>
    bodies.map((body, version) => arrangeVersion(body, tabs[version] ?? 0, kind, plan, version as 0 | 1 | 2)) as unknown as Versions
  const columns = planLines(sheetsOf(versions), 'col', [])
  const wide = arrangeAll(versions, 'col', columns)
  const rows = planLines(sheetsOf(wide), 'row', columns.places)
  const aligned = arrangeAll(wide, 'row', rows)
  const isBackIn = (version: 1 | 2, { places }: Plan) =>
    new Set(places.flatMap((place, at) => (place[0] >= 0 && place[version] < 0 ? at : [])))
  const restore = (version: 1 | 2) => {
    const [backRows, backColumns] = [isBackIn(version, rows), isBackIn(version, columns)]
    if (!backRows.size && !backColumns.size) return aligned[version]
    return restoreLines(aligned[version], tabs[version], sheetsOf(aligned)[0], (r, c) => backRows.has(r) || backColumns.has(c))
  }
  return [aligned[0], restore(1), restore(2)]
}

/** Anything but workbooks stays as it is. */
export function alignLines<Body>(versions: readonly [base: Body, first: Body, second: Body]): readonly [Body, Body, Body] {
  const [base, first, second] = versions
  if (!isWorkbook(base) || !isWorkbook(first) || !isWorkbook(second)) return versions
  let aligned: Versions = [base, first, second]
  for (const { id } of base.sheets) aligned = alignTab(aligned, id)
  return aligned as readonly [Body & SheetBody, Body & SheetBody, Body & SheetBody]
}
