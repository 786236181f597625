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

export function readsOf(text: string, { rows, columns }: Lines): Reads {
  const note = (names: readonly string[], found: Record<string, string>): IndexMap => {
    return (at) => {
      const name = names[at]
      if (name !== undefined) found[at] = name
      return at
    }
  }
  const found = { rows: {}, columns: {} }
  remapFormulaRefs(text, note(rows, found.rows), note(columns, found.columns))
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
  const now = remapFormulaRefs(text, map('rows'), map('columns'))
  return isMoved ? now : text
}
