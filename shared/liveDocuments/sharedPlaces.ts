// What belongs to places of a shared sheet: merged cells, heights and widths, filters, groups, what is printed, the ranges of rules,
// charts and pivots, and the cells of widgets.
// It belongs to its rows and columns by name, or it would stay behind when others insert a row above at that moment.
import type * as Y from 'yjs'
import { isObject } from '../records/common.ts'
import { formatRange, parseRange, type Rect } from '../sheets/address.ts'
import type { Merge, OutlineGroup } from '../sheets/body.ts'
import type { Places } from './lineNames.ts'
import type { Lines } from './sharedFormulas.ts'

export interface LinePlaces {
  readonly rows: Places
  readonly columns: Places
}
type Entries = ReadonlyMap<string, unknown>
type Kind = 'rows' | 'columns'

interface Form {
  toNames(value: unknown, lines: Lines): Entries
  toPlaces(named: Entries, places: LinePlaces): unknown
}

const BETWEEN = ' '
const join = (...names: readonly (string | undefined)[]) => (names.includes(undefined) ? null : names.join(BETWEEN))

/** By the number of a line. */
const ofLines = (kind: Kind): Form => ({
  toNames: (value, lines) =>
    new Map(
      Object.entries(isObject(value) ? value : {}).flatMap(([at, one]): [string, unknown][] => {
        const name = lines[kind][Number(at)]
        return name === undefined ? [] : [[name, one]]
      }),
    ),
  toPlaces(named, places) {
    const found = [...named].flatMap(([name, one]): [number, unknown][] => {
      const at = places[kind].of(name)
      return at === undefined ? [] : [[at, one]]
    })
    return Object.fromEntries(found.sort((a, b) => a[0] - b[0]))
  },
})
const groups = (kind: Kind): Form => ({
  toNames: (value, lines) =>
    new Map(
      (Array.isArray(value) ? (value as OutlineGroup[]) : []).flatMap(({ start, end, collapsed }): [string, unknown][] => {
        const key = join(lines[kind][start], lines[kind][end])
        return key === null ? [] : [[key, collapsed]]
      }),
    ),
  toPlaces: (named, places) =>
    [...named]
      .flatMap(([key, collapsed]): OutlineGroup[] => {
        const [start, end] = key.split(BETWEEN).map((name) => places[kind].of(name))
        return start === undefined || end === undefined || end <= start ? [] : [{ start, end, collapsed: collapsed === true }]
      })
      .sort((a, b) => a.start - b.start || b.end - a.end),
})
const overlap = (one: Rect, other: Rect) => one.r1 <= other.r2 && other.r1 <= one.r2 && one.c1 <= other.c2 && other.c1 <= one.c2
const merges: Form = {
  toNames: (value, { rows, columns }) =>
    new Map(
      (Array.isArray(value) ? (value as Merge[]) : []).flatMap(({ r1, c1, r2, c2 }): [string, unknown][] => {
        const key = join(rows[r1], columns[c1], rows[r2], columns[c2])
        return key === null ? [] : [[key, true]]
      }),
    ),
  toPlaces(named, { rows, columns }) {
    const found = [...named.keys()].flatMap((key): Merge[] => {
      const [top = '', left = '', bottom = '', right = ''] = key.split(BETWEEN)
      const [r1, c1, r2, c2] = [rows.of(top), columns.of(left), rows.of(bottom), columns.of(right)]
      if (r1 === undefined || c1 === undefined || r2 === undefined || c2 === undefined || r2 < r1 || c2 < c1) return []
      return [{ r1, c1, r2, c2 }]
    })
    found.sort((a, b) => a.r1 - b.r1 || a.c1 - b.c1 || b.r2 - a.r2 || b.c2 - a.c2)
    // Two people may have merged the same cells each in their own way.
    return found.filter((one, at) => !found.slice(0, at).some((other) => overlap(one, other)))
  },
}

/** An end that somebody deleted leaves its place to the next line. */
function spanOf(places: Places, [first, last]: readonly [string, string], length: number): [number, number] | null {
  const [from, to] = [places.of(first), places.of(last)]
  if (from !== undefined && to !== undefined) return [Math.min(from, to), Math.max(from, to)]
  if (from !== undefined) return [from, from + Math.max(0, length - 1)]
  return to === undefined ? null : [Math.max(0, to - Math.max(0, length - 1)), to]
}

/**
 * What is printed, and what again on each page. There is but one of each: whoever inserts a row into it must not write over what
 * somebody else chose meanwhile, so its ends stand apart from how far they are from each other.
 */
const spanned = (read: (text: string) => Rect | undefined, write: (rect: Rect) => string): Form => ({
  toNames(value, { rows, columns }) {
    const rect = typeof value === 'string' ? read(value) : undefined
    const ends = rect && join(rows[rect.r1], columns[rect.c1], rows[rect.r2], columns[rect.c2])
    // Reaching beyond the sheet, it has no lines to follow.
    if (!rect || !ends) return new Map(value === undefined ? [] : [['text', value]])
    return new Map([
      ['ends', ends],
      ['size', `${rect.r2 - rect.r1} ${rect.c2 - rect.c1}`],
    ])
  },
  toPlaces(named, { rows, columns }) {
    const ends = named.get('ends')
    if (typeof ends !== 'string') return named.get('text')
    const [top = '', left = '', bottom = '', right = ''] = ends.split(BETWEEN)
    const [high = 0, wide = 0] = String(named.get('size')).split(BETWEEN).map(Number)
    const height = spanOf(rows, [top, bottom], high)
    const width = spanOf(columns, [left, right], wide)
    return height && width ? write({ r1: height[0], r2: height[1], c1: width[0], c2: width[1] }) : undefined
  },
})
function readBand(text: string): Rect | undefined {
  const [first, last] = /^(\d+):(\d+)$/.exec(text)?.slice(1).map(Number) ?? []
  return first && last ? { r1: first - 1, r2: last - 1, c1: 0, c2: 0 } : undefined
}

export const PLACED: Readonly<Record<string, Form>> = {
  rowHeights: ofLines('rows'),
  colWidths: ofLines('columns'),
  columnFormats: ofLines('columns'),
  filters: ofLines('columns'),
  rowGroups: groups('rows'),
  colGroups: groups('columns'),
  merges,
  printArea: spanned(parseRange, formatRange),
  repeatRows: spanned(readBand, ({ r1, r2 }) => `${r1 + 1}:${r2 + 1}`),
}
export const formOf = (field: string): Form | undefined => (Object.hasOwn(PLACED, field) ? PLACED[field] : undefined)
/** Beside the field as windows of earlier versions know it. */
export const namedKey = (field: string): string => `#${field}`

const entriesOf = (shared: Y.Map<unknown>): Entries => new Map(shared.entries())
export const readPlaced = (field: string, shared: Y.Map<unknown>, places: LinePlaces): unknown =>
  shared.size ? formOf(field)?.toPlaces(entriesOf(shared), places) : undefined

/** Writes only what is another one than before; what others added meanwhile stays. */
export function writePlaced(shared: Y.Map<unknown>, { before, after }: { before: Entries; after: Entries }): void {
  for (const key of before.keys()) if (!after.has(key)) shared.delete(key)
  for (const [key, value] of after) {
    const isSame = before.has(key) && JSON.stringify(before.get(key)) === JSON.stringify(value)
    if (!isSame) shared.set(key, value)
  }
}

// ── ranges of rules, charts and pivots, cells of widgets ─────────────────────
export const RANGED: ReadonlySet<string> = new Set(['condRules', 'validations', 'charts', 'pivots', 'widgets'])
export const RANGE_NOTE = '#range'
type Element = Readonly<Record<string, unknown>> & { readonly id: string }

const cellOf = ({ mode, r, c }: Element) => (mode === 'cell' && typeof r === 'number' && typeof c === 'number' ? { r, c } : undefined)

/** With the names of the lines at the ends of its range, or of its cell. */
export function withRangeNote(element: Element, { rows, columns }: Lines): Element {
  const cell = cellOf(element)
  if (cell) {
    const name = join(rows[cell.r], columns[cell.c])
    return name ? { ...element, [RANGE_NOTE]: name } : element
  }
  const rect = typeof element.range === 'string' ? parseRange(element.range) : undefined
  const note = rect && join(rows[rect.r1], columns[rect.c1], rows[rect.r2], columns[rect.c2])
  return note ? { ...element, [RANGE_NOTE]: `${element.range}${BETWEEN}${note}` } : element
}

export function followRange(element: Element, { rows, columns }: LinePlaces): Element {
  const { [RANGE_NOTE]: note, ...rest } = element as Element & Record<string, unknown>
  if (typeof note !== 'string') return element
  const own = rest as Element
  const cell = cellOf(own)
  if (cell) {
    const [row = '', column = ''] = note.split(BETWEEN)
    return { ...own, r: rows.of(row) ?? cell.r, c: columns.of(column) ?? cell.c }
  }
  const [text = '', top = '', left = '', bottom = '', right = ''] = note.split(BETWEEN)
  const rect = parseRange(text)
  // Written by a window that knows nothing of names.
  if (!rect || own.range !== text) return own
  const height = spanOf(rows, [top, bottom], rect.r2 - rect.r1)
  const width = spanOf(columns, [left, right], rect.c2 - rect.c1)
  const range = height && width ? formatRange({ r1: height[0], r2: height[1], c1: width[0], c2: width[1] }) : '#REF!'
  return { ...own, range }
}
