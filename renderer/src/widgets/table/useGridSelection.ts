// Which cells of the grid are chosen, and which of them is being edited.
import { useRef, useState } from 'react'
import { type Cell, type Range, rangeOf } from './ranges.ts'

export interface Editing extends Cell {
  /** The letter that opened the editor and takes the place of the value. */
  typed?: string
}
interface Selection {
  /** Has the ring. */
  anchor: Cell
  focus: Cell
  /** The column in which one began to go along a row by Tab: there Enter begins the next one. */
  begun?: number
  /** On the way along this row something was written in it. */
  hasWritten?: boolean
}

type Parts = readonly { id: string }[]
/** Where this row or column stands now. One that is only about to come, or is gone, leaves its place to the next. */
function placeOf(at: number, before: Parts, now: Parts): number {
  const id = before[at]?.id
  if (id === undefined || now[at]?.id === id) return at
  const place = now.findIndex((part) => part.id === id)
  return place < 0 ? at : place
}

/** Whether a range still holds no row but those that it held. Those that were only about to come are no others. */
function isSameChoice([from, to]: readonly [Cell, Cell], [start, end]: readonly [Cell, Cell], before: Parts, now: Parts): boolean {
  const { r0, r1 } = rangeOf(from, to)
  if (r0 === r1 || r1 >= before.length) return true
  const were = new Set(before.slice(r0, r1 + 1).map(({ id }) => id))
  const range = rangeOf(start, end)
  return now.slice(range.r0, range.r1 + 1).every(({ id }) => were.has(id))
}

export function useGridSelection(rows: Parts, columns: Parts) {
  const [rowCount, columnCount] = [rows.length, columns.length]
  const [chosen, setSelection] = useState<Selection | null>(null)
  const [editing, setEditing] = useState<Editing | null>(null)
  /** Letters were typed with no cell chosen: what follows them belongs to no cell either, until one is chosen on purpose. */
  const astray = useRef<'word' | 'list' | null>(null)
  const [seen, setSeen] = useState({ rows, columns })
  if (seen.rows !== rows || seen.columns !== columns) {
    // Somebody else adds a row above or a column before it while one writes: the rest of the word belongs where it began.
    const columnNow = (c: number) => placeOf(c, seen.columns, columns)
    const follow = <Place extends Cell>(cell: Place): Place => ({ ...cell, r: placeOf(cell.r, seen.rows, rows), c: columnNow(cell.c) })
    setSeen({ rows, columns })
    const next = editing && follow(editing)
    const isOther = (before: Parts[number] | undefined, now: Parts[number] | undefined) => !!before && now?.id !== before.id
    // Whoever writes in a row or column that somebody else deletes goes on in no other one.
    const isGone = !!next && (isOther(seen.rows[editing.r], rows[next.r]) || isOther(seen.columns[editing.c], columns[next.c]))
    if (chosen) {
      const begun = chosen.begun === undefined ? {} : { begun: columnNow(chosen.begun) }
      const [anchor, focus] = [follow(chosen.anchor), follow(chosen.focus)]
      // A filter or a group that brings others between them must not have them emptied as well.
      const isSame = isSameChoice([chosen.anchor, chosen.focus], [anchor, focus], seen.rows, rows)
      setSelection(isGone ? null : { ...chosen, ...begun, anchor, focus: isSame ? focus : anchor })
    }
    if (next) setEditing(isGone ? null : next)
  }
  const within = ({ r, c }: Cell): Cell => ({
    r: Math.max(0, Math.min(r, rowCount - 1)),
    c: Math.max(0, Math.min(c, columnCount - 1)),
  })
  // Rows may have gone since: by a filter, another window, an undone step.
  const selection = chosen && rowCount && columnCount ? { anchor: within(chosen.anchor), focus: within(chosen.focus) } : null
  const range: Range | null = selection && rangeOf(selection.anchor, selection.focus)
  if (selection) astray.current = null
  return {
    astray,
    active: selection?.anchor ?? null,
    focus: selection?.focus ?? null,
    hasWritten: !!chosen?.hasWritten,
    begun: chosen?.begun ?? selection?.anchor.c ?? 0,
    range,
    editing: editing && editing.r < rowCount && editing.c < columnCount ? editing : null,
    select(anchor: Cell, focus: Cell = anchor) {
      setEditing(null)
      setSelection({ anchor, focus })
    },
    goAlong(cell: Cell, isWritten: boolean) {
      setEditing(null)
      setSelection((before) => {
        const hasWritten = before?.anchor.r === cell.r && (isWritten || before.hasWritten)
        return { anchor: cell, focus: cell, begun: before?.begun ?? before?.anchor.c, hasWritten }
      })
    },
    selectRange: ({ r0, c0, r1, c1 }: Range) => {
      setEditing(null)
      setSelection({ anchor: { r: r0, c: c0 }, focus: { r: r1, c: c1 } })
    },
    extend: (focus: Cell) => setSelection((before) => before && { ...before, focus: within(focus) }),
    clear() {
      setEditing(null)
      setSelection(null)
    },
    edit(cell: Cell, typed?: string) {
      setSelection((before) => {
        const isHere = before?.anchor.r === cell.r && before.anchor.c === cell.c
        return { anchor: cell, focus: cell, ...(isHere && { begun: before.begun, hasWritten: before.hasWritten }) }
      })
      setEditing({ ...cell, typed })
    },
    stopEditing: () => setEditing(null),
    within,
  }
}
export type GridSelection = ReturnType<typeof useGridSelection>
