// Exact lookups: the first search of a column walks it, the next ones use an index that is kept until the column changes.
import { readAmount, readWrittenAmount } from '../numbers.ts'
import { type Content, FormulaError, momentKey, toText, type Value } from '../values.ts'
import type { Area } from './blocks.ts'
import { type Column, NUMBER, OTHER, UNREAD } from './column.ts'
import type { ColumnLookup, LookupKey } from './ranges.ts'
import type { Tab } from './tab.ts'

/** Values that a lookup takes for the same have the same key: without regard to case, and 5 like "5". */
export function lookupKey(value: Value): LookupKey {
  if (typeof value === 'number') return value
  if (typeof value === 'boolean') return toText(value).toLowerCase()
  return readAmount(value) ?? momentKey(value) ?? value.toLowerCase()
}

const keyOf = (content: Content): LookupKey | undefined =>
  content === null || content instanceof FormulaError ? undefined : lookupKey(content)

function indexColumn(tab: Tab, c: number, from: number, to: number): Map<LookupKey, number | number[]> {
  const places = new Map<LookupKey, number | number[]>()
  for (let r = from; r <= to; r++) {
    const key = keyOf(tab.read(r, c))
    if (key === undefined) continue
    const known = places.get(key)
    if (known === undefined) places.set(key, r)
    else if (typeof known === 'number') places.set(key, [known, r])
    else known.push(r)
  }
  return places
}

/** The first row from `from` on, or the last up to `to`, in a sorted list. */
function placeWithin(rows: number | number[] | undefined, from: number, to: number, fromEnd: boolean): number {
  if (rows === undefined) return -1
  if (typeof rows === 'number') return rows >= from && rows <= to ? rows : -1
  let [low, high] = [0, rows.length]
  while (low < high) {
    const middle = (low + high) >> 1
    const row = rows[middle] ?? 0
    if (fromEnd ? row <= to : row < from) low = middle + 1
    else high = middle
  }
  const found = rows[fromEnd ? low - 1 : low] ?? -1
  return found >= from && found <= to ? found : -1
}

function columnLookup(column: Column, from: number, to: number, height: number): ColumnLookup {
  const known = column.lookup
  if (known?.version === column.version && known.from <= from && known.to >= to) return known
  // While other cells of the column are not computed yet, only the range itself can be indexed.
  const all = column.pending === 0
  const fresh: ColumnLookup = { version: column.version, from: all ? 0 : from, to: all ? height - 1 : to, places: undefined }
  column.lookup = fresh
  return fresh
}

/** The index of a column for these rows; undefined when it is searched the first time since a change. */
function placesIn(tab: Tab, c: number, from: number, to: number): ColumnLookup['places'] {
  const column = tab.column(c)
  const known = column.lookup
  const lookup = columnLookup(column, from, to, tab.height)
  if (lookup !== known) return undefined
  lookup.places ??= indexColumn(tab, c, lookup.from, lookup.to)
  return lookup.places
}

/** Counted from the start of one column or row of cells; -1 when the value is not there. */
export function findExact(tab: Tab, area: Area, wanted: Value, fromEnd: boolean): number {
  const { height, width } = tab.range(area)
  const key = lookupKey(wanted)
  const to = area.r1 + height - 1
  const places = width === 1 && height > 1 ? placesIn(tab, area.c1, area.r1, to) : undefined
  if (places) {
    const row = placeWithin(places.get(key), area.r1, to, fromEnd)
    return row < 0 ? -1 : row - area.r1
  }
  const count = height * width
  for (let k = 0; k < count; k++) {
    const place = fromEnd ? count - 1 - k : k
    const content = width === 1 ? tab.read(area.r1 + place, area.c1) : tab.read(area.r1, area.c1 + place)
    if (keyOf(content) === key) return place
  }
  return -1
}

/** All places of a value in one column, counted from its start; undefined where there is no index to ask. */
export function findAll(tab: Tab, area: Area, key: LookupKey): readonly number[] | undefined {
  const { height, width } = tab.range(area)
  const to = area.r1 + height - 1
  const places = width === 1 && height > 1 ? placesIn(tab, area.c1, area.r1, to) : undefined
  if (!places) return undefined
  const rows = places.get(key) ?? []
  return (typeof rows === 'number' ? [rows] : rows).filter((row) => row >= area.r1 && row <= to).map((row) => row - area.r1)
}

/** The place of the largest number up to the wanted one, or of the smallest from it on; of equal ones the last. */
export function findNearest(tab: Tab, area: Area, wanted: number, direction: 'down' | 'up'): number {
  const { height, width } = tab.range(area)
  // Looking up is looking down among the numbers with their signs turned.
  const sign = direction === 'down' ? 1 : -1
  const limit = wanted * sign
  let found = -1
  let best = Number.NEGATIVE_INFINITY
  for (let c = 0; c < width; c++) {
    const { tags, numbers, others } = tab.column(area.c1 + c)
    for (let row = area.r1; row < area.r1 + height; row++) {
      if (tags[row] === UNREAD) tab.read(row, area.c1 + c)
      const text = tags[row] === OTHER ? others[row] : undefined
      const number = tags[row] === NUMBER ? numbers[row] : typeof text === 'string' ? readWrittenAmount(text) : undefined
      if (number === undefined) continue
      const value = number * sign
      if (value > limit || value < best) continue
      best = value
      found = row - area.r1 + c
    }
  }
  return found
}
