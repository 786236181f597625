// Formulas in a shared sheet know by name which lines they read, and say where these stand now: whoever writes one does not know yet
// what others insert above it at that moment.
import { isObject } from '../records/common.ts'
import { type IndexMap, remapFormulaRefs } from '../sheets/language/rewrite.ts'
import type { Places } from './lineNames.ts'

export const isFormula = (text: string): boolean => text !== '' && text.trimStart().startsWith('=')

type Names = Readonly<Record<string, string>>
/** The names of the lines that a formula reads, by the numbers it calls them in this text. */
export interface Reads {
  text: string
  rows: Names
  columns: Names
}
export interface Lines {
  rows: readonly string[]
  columns: readonly string[]
}

/** Of longer ranges only the ends are known by name: where each row has its share of the total, all of them have the whole list. */
const MOST_ROWS_NOTED = 100

export function readsOf(text: string, { rows, columns }: Lines): Reads {
  const note = (names: readonly string[], found: Record<string, string>): IndexMap => {
    return (at) => {
      const name = names[at]
      if (name !== undefined) found[at] = name
      return at
    }
  }
  const found = { rows: {}, columns: {} }
  const noteRow = note(rows, found.rows)
  noteRow.boundsOf = (from, to) => {
    if (to - from < MOST_ROWS_NOTED) for (let at = from; at <= to; at++) noteRow(at)
    return null
  }
  remapFormulaRefs(text, noteRow, note(columns, found.columns))
  return { text, ...found }
}

/** What others send is looked at before it is trusted. */
export const isReads = (value: unknown): value is Reads =>
  isObject(value) && typeof value.text === 'string' && isObject(value.rows) && isObject(value.columns)

/** What a line was called when the formula was written. */
export type NameAt = (at: number) => string | undefined
export const namesIn =
  (names: Names): NameAt =>
  (at) =>
    Object.hasOwn(names, at) ? String(names[at]) : undefined

export function followReads(text: string, names: Record<'rows' | 'columns', NameAt>, places: Record<'rows' | 'columns', Places>): string {
  let isMoved = false
  const map = (kind: 'rows' | 'columns'): IndexMap => {
    // Between the ends of a range nobody has noted the names.
    let last: { at: number; place: number } | undefined
    return (at) => {
      const name = names[kind](at)
      const place = name === undefined ? at + (last ? last.place - last.at : 0) : places[kind].of(name)
      if (name !== undefined && place !== undefined) last = { at, place }
      isMoved ||= place !== at
      return place
    }
  }
  const rows = map('rows')
  // When two sort at once, or one deletes an end of it meanwhile, a total still counts all its rows.
  rows.boundsOf = (from, to) => {
    if (to - from >= MOST_ROWS_NOTED) return null
    let [first, last] = [Number.POSITIVE_INFINITY, -1]
    for (let at = from; at <= to; at++) {
      const name = names.rows(at)
      if (name === undefined) return null
      const place = places.rows.of(name)
      first = Math.min(first, place ?? first)
      last = Math.max(last, place ?? last)
    }
    if (last < 0) return null
    isMoved ||= first !== from || last !== to
    return [first, last]
  }
  const now = remapFormulaRefs(text, rows, map('columns'))
  return isMoved ? now : text
}
