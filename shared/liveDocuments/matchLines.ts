// Which rows and columns of a changed sheet are those of before. The editor tells nobody: it gives a whole new sheet.
import { newName } from './lineNames.ts'
import { isFormula } from './sharedFormulas.ts'

type Rows = readonly (readonly string[])[]

/** Formulas are rewritten when lines move, and all else in the row stays. */
export const wordsOf = (row: readonly string[]) => JSON.stringify(row.map((text) => (isFormula(text) ? '=' : text)))

/** A row that the editor did not touch is the same list as before, wherever it stands now. */
export function nameRows(before: Rows, next: Rows, names: readonly string[]): string[] {
  const places = new Map(before.map((row, r) => [row, r]))
  const taken = new Set<number>()
  const matched: (number | undefined)[] = next.map((row, r) => {
    const place = before[r] === row ? r : places.get(row)
    if (place === undefined || taken.has(place)) return undefined
    taken.add(place)
    return place
  })
  const left = new Map<string, number[]>()
  before.forEach((row, r) => {
    if (taken.has(r)) return
    const words = wordsOf(row)
    left.set(words, [...(left.get(words) ?? []), r])
  })
  next.forEach((row, r) => {
    if (matched[r] !== undefined || !left.size) return
    const place = left.get(wordsOf(row))?.shift()
    if (place === undefined) return
    taken.add(place)
    matched[r] = place
  })
  // Changed rows stand between the same neighbours as before.
  const free = names.flatMap((_, r) => (taken.has(r) ? [] : r))
  const isReplaced = matched.filter((place) => place === undefined).length === free.length
  return matched.map((place) => names[place ?? (isReplaced ? (free.shift() ?? -1) : -1)] ?? newName())
}

/** Whether each changed row has the same words as before, in another order. */
export function haveColumnsMoved(before: Rows, next: Rows): boolean {
  const sorted = (row: readonly string[]) => wordsOf(row.map((text) => (isFormula(text) ? '=' : text)).sort())
  let hasMoved = false
  for (let r = 0; r < next.length; r++) {
    const old = before[r] ?? []
    const row = next[r] ?? []
    if (old === row) continue
    if (sorted(old) !== sorted(row)) return false
    hasMoved ||= wordsOf(old) !== wordsOf(row)
  }
  return hasMoved && before.length === next.length
}

function nameMovedColumns(before: Rows, next: Rows, names: readonly string[]): string[] {
  const wordsAt = (rows: Rows, c: number) => wordsOf(rows.map((row) => row[c] ?? ''))
  const old = names.map((_, c) => wordsAt(before, c))
  const now = names.map((_, c) => wordsAt(next, c))
  const taken = new Set(names.flatMap((_, c) => (old[c] === now[c] ? c : [])))
  const places = now.map((words, c) => {
    const place = old[c] === words ? c : old.findIndex((one, at) => one === words && !taken.has(at))
    taken.add(place)
    return place
  })
  return places.includes(-1) ? [...names] : places.map((place) => names[place] ?? newName())
}

interface Columns {
  columns: readonly string[]
  rows: Rows
}

/** Inserted and removed columns are found by what stands beside them, and moved ones by what stands in them. */
export function nameColumns(before: Columns, next: Columns, names: readonly string[], width: number): string[] {
  const added = width - names.length
  if (!added) return haveColumnsMoved(before.rows, next.rows) ? nameMovedColumns(before.rows, next.rows, names) : [...names]
  let place = Math.min(width, names.length)
  const isSame = (old = '', text = '') => old === text || (isFormula(old) && isFormula(text))
  const compare = (old: readonly string[] = [], row: readonly string[] = []) => {
    let same = 0
    while (same < place && isSame(old[same], row[same])) same++
    place = same
  }
  compare(before.columns, next.columns)
  const rows = Math.min(before.rows.length, next.rows.length)
  for (let r = 0; r < rows; r++) compare(before.rows[r], next.rows[r])
  const fresh = Array.from({ length: Math.max(0, added) }, () => newName())
  return [...names.slice(0, place), ...fresh, ...names.slice(place + Math.max(0, -added))]
}
