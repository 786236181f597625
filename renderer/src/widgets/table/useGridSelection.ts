// Which cells of the grid are chosen, and which of them is being edited.
import { useState } from 'react'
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

export function useGridSelection(rowCount: number, columnCount: number) {
  const [chosen, setSelection] = useState<Selection | null>(null)
  const [editing, setEditing] = useState<Editing | null>(null)
  const within = ({ r, c }: Cell): Cell => ({
    r: Math.max(0, Math.min(r, rowCount - 1)),
    c: Math.max(0, Math.min(c, columnCount - 1)),
  })
  // Rows may have gone since: by a filter, another window, an undone step.
  const selection = chosen && rowCount && columnCount ? { anchor: within(chosen.anchor), focus: within(chosen.focus) } : null
  const range: Range | null = selection && rangeOf(selection.anchor, selection.focus)
  return {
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
