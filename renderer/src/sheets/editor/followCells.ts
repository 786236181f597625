// Where a cell stands after others have inserted, removed or moved rows and columns around it, and what is typed there beside their words.
import { joinByWord } from '../../../../shared/carryOver.ts'
import { isWording } from '../../../../shared/liveDocuments/mergeBodies.ts'
import { isFormula } from '../../../../shared/liveDocuments/sharedFormulas.ts'
import type { Sheet } from '../../../../shared/sheets/body.ts'
import type { Cell } from '../grid/types.ts'

/** `stored` is what others have made of `before` meanwhile: their words stay beside one's own. */
export const joinTyped = (before: string, text: string, stored: string): string =>
  isWording(stored) && isWording(text) ? (before && joinByWord(before, text, stored)) || `${stored} / ${text}` : text

/** So far a row is looked for beside its old neighbours, where each search goes through the whole sheet. */
const NEIGHBOURS = 5
/** Rows that are compared to find an inserted column. */
const COMPARED_ROWS = 50

type Rows = Sheet['rows']
/** Where a row of before stands now; -1 for one that is gone or says something else. */
type FindRow = (at: number) => number

/** Null for a cell that is gone. `isStored`: the sheet was read anew, and its rows are told by what they say. */
export function followCells(before: Sheet, after: Sheet, isStored = false): (cell: Cell) => Cell | null {
  const columns = followColumns(before, after)
  const find = isStored ? findByWords(before.rows, after.rows) : findByList(before.rows, after.rows)
  const farthest = isStored ? before.rows.length : NEIGHBOURS
  return (cell) => {
    const r = cell.r < before.rows.length ? followRow(find, cell.r, farthest) : cell.r
    const c = columns(cell.c)
    return r === null || c === null ? null : { r: r ?? Math.min(cell.r, Math.max(0, after.rows.length - 1)), c }
  }
}

/** While several write in it, a row that nobody changed is the same list as before. */
function findByList(before: Rows, after: Rows): FindRow {
  return (at) => {
    const row = before[at]
    if (row === undefined) return -1
    return after[at] === row ? at : after.indexOf(row)
  }
}

/** Formulas are rewritten when lines move, and all else in the row stays. A new last column is empty. */
function wordsOf(row: Rows[number] = []): string {
  const words = row.map((text) => (isFormula(text) ? '=' : text))
  return words.slice(0, words.findLastIndex((text) => text !== '') + 1).join('\0')
}
const endOf = (rows: Rows) => rows.findLastIndex((row) => row.some((text) => text !== '')) + 1

function findByWords(before: Rows, after: Rows): FindRow {
  // The empty rows below say nothing about their place.
  const [end, nextEnd] = [endOf(before), endOf(after)]
  const shorter = Math.min(end, nextEnd)
  const isSame = (old: number, next: number) => before[old] === after[next] || wordsOf(before[old]) === wordsOf(after[next])
  let top = 0
  while (top < shorter && isSame(top, top)) top++
  let below = 0
  while (below < shorter - top && isSame(end - 1 - below, nextEnd - 1 - below)) below++
  const between = new Map<string, number[]>()
  for (let at = top; at < nextEnd - below; at++) {
    const words = wordsOf(after[at])
    if (between.has(words)) between.get(words)?.push(at)
    else between.set(words, [at])
  }
  const moved = new Map<number, number>()
  for (let at = top; at < end - below; at++) {
    const place = before[at]?.some((text) => text !== '') ? between.get(wordsOf(before[at]))?.shift() : undefined
    if (place !== undefined) moved.set(at, place)
  }
  return (at) => {
    if (at < top) return at
    return at >= end - below && at < end ? at - end + nextEnd : (moved.get(at) ?? -1)
  }
}

/** Undefined where nothing around it is known any more. */
function followRow(find: FindRow, at: number, farthest: number): number | null | undefined {
  const moved = find(at)
  if (moved >= 0) return moved
  // It was changed itself: then it still stands between its neighbours, unless these have moved together.
  const [above, below] = [find(at - 1), find(at + 1)]
  if (above >= 0 && below === above + 1) return null
  for (let far = 1; far <= farthest; far++) {
    const over = find(at - far)
    if (over >= 0) return over + far
    const under = find(at + far)
    if (under >= 0) return under - far
  }
  return undefined
}

function followColumns(before: Sheet, after: Sheet): (c: number) => number | null {
  const added = after.columns.length - before.columns.length
  if (!added) return (c) => c
  let place = Math.min(before.columns.length, after.columns.length)
  for (let r = 0; r < Math.min(COMPARED_ROWS, before.rows.length, after.rows.length); r++) {
    const [old, next] = [before.rows[r] ?? [], after.rows[r] ?? []]
    let same = 0
    while (same < place && (old[same] ?? '') === (next[same] ?? '')) same++
    place = same
  }
  return (c) => {
    if (c < place) return c
    return c < place - added ? null : c + added
  }
}
