// Where a cell stands after others have inserted, removed or moved rows and columns around it.
import type { Sheet } from '../../../../shared/sheets/body.ts'
import type { Cell } from '../grid/types.ts'

/** So far a row is looked for beside its old neighbours. */
const NEIGHBOURS = 5
/** Rows that are compared to find an inserted column. */
const COMPARED_ROWS = 50

/** Null for a cell that is gone. A row that nobody changed is the same list as before. */
export function followCells(before: Sheet, after: Sheet): (cell: Cell) => Cell | null {
  const columns = followColumns(before, after)
  return (cell) => {
    const r = followRow(before.rows, after.rows, cell.r)
    const c = columns(cell.c)
    return r === null || c === null ? null : { r, c }
  }
}

function followRow(before: Sheet['rows'], after: Sheet['rows'], at: number): number | null {
  const row = before[at]
  if (row === undefined || after[at] === row) return at
  const moved = after.indexOf(row)
  if (moved >= 0) return moved
  const find = (place: number) => (before[place] === undefined ? -1 : after.indexOf(before[place]))
  // It was changed itself: then it still stands between its neighbours, unless these have moved together.
  const [above, below] = [find(at - 1), find(at + 1)]
  if (above >= 0 && below === above + 1) return null
  for (let far = 1; far <= NEIGHBOURS; far++) {
    const over = find(at - far)
    if (over >= 0) return over + far
    const under = find(at + far)
    if (under >= 0) return under - far
  }
  return Math.min(at, Math.max(0, after.length - 1))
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
