// What the pointer does on the cells: it chooses them, opens them at the second press, and drags the fill handle.
import type { PointerEvent } from 'react'
import { cancelByEscape } from '../../lib/kit/cancelByEscape.ts'
import { cellOf, followCells } from './pointerCells.ts'
import { type Cell, type fillTarget, isSingle, type Range } from './ranges.ts'
import type { GridSelection } from './useGridSelection.ts'

interface PressOptions {
  grid: HTMLElement
  selection: GridSelection
  columnCount: number
  open: (cell: Cell) => void
  moveRow: (event: PointerEvent, id: string) => void
}

export function pressCells(event: PointerEvent, { grid, selection, columnCount, open, moveRow }: PressOptions) {
  const { active, range } = selection
  const target = event.target as Element
  if (event.button !== 0 || !grid.contains(target) || target.closest('[data-cell-editor]')) return
  const grip = target.closest<HTMLElement>('[data-row-grip]')
  if (grip) return moveRow(event, grip.dataset.rowGrip ?? '')
  const numbered = target.closest<HTMLElement>('[data-row-select]')?.dataset.rowSelect
  if (numbered !== undefined) {
    const r = Number(numbered)
    return selection.select({ r: event.shiftKey && active ? active.r : r, c: 0 }, { r, c: columnCount - 1 })
  }
  const cell = cellOf(target, grid)
  if (!cell) return
  if (target.closest('button, a, input')) return selection.select(cell)
  const isAgain = !event.shiftKey && !!range && isSingle(range) && range.r0 === cell.r && range.c0 === cell.c
  if (event.shiftKey && active) selection.extend(cell)
  else selection.select(cell)
  let isMoved = false
  followCells(
    grid,
    (to) => {
      isMoved ||= to.r !== cell.r || to.c !== cell.c
      if (isMoved) selection.extend(to)
    },
    () => isAgain && !isMoved && open(cell),
  )
}

type Fill = ReturnType<typeof fillTarget>

export function dragFillHandle(
  event: PointerEvent,
  {
    grid,
    find,
    show,
    fill,
  }: { grid: HTMLElement; find: (cell: Cell) => Fill; show: (range: Range | null) => void; fill: (wanted: Fill) => void },
) {
  if (event.button !== 0) return
  event.preventDefault()
  event.stopPropagation()
  let wanted: Fill = null
  followCells(
    grid,
    (cell) => {
      wanted = find(cell)
      show(wanted?.target ?? null)
    },
    (isDone) => {
      show(null)
      if (wanted && isDone) fill(wanted)
    },
  )
  cancelByEscape()
}
