// From the pointer to the cell below it, and on while a button is held: near an edge the sheet scrolls.
import { cancelByEscape } from '../../lib/kit/cancelByEscape.ts'
import { type Axis, COLUMN_HEADER, ROW_HEADER } from './axis.ts'
import type { Cell } from './types.ts'

export interface GridGeometry {
  rows: Axis
  columns: Axis
  frozenRows: number
  frozenColumns: number
}

export interface GridPlace extends Cell {
  /** On the scrolled content, in style lengths, heads included. */
  x: number
  y: number
  /** Beyond the last row or column, where the nearest one stands for it. */
  beyond: boolean
}

/** Screen lengths for one style length: the zoom of the window and that of a desk. */
export const scaleOf = (element: HTMLElement): number => element.getBoundingClientRect().width / element.offsetWidth || 1

export function placeAt(scroller: HTMLElement, geometry: GridGeometry, clientX: number, clientY: number): GridPlace {
  const { rows, columns, frozenRows, frozenColumns } = geometry
  const box = scroller.getBoundingClientRect()
  const scale = scaleOf(scroller)
  const [left, top] = [(clientX - box.left) / scale - ROW_HEADER, (clientY - box.top) / scale - COLUMN_HEADER]
  const x = left < columns.start(frozenColumns) ? left : left + scroller.scrollLeft
  const y = top < rows.start(frozenRows) ? top : top + scroller.scrollTop
  const beyond = x >= columns.total || y >= rows.total
  return { r: rows.at(y), c: columns.at(x), x: x + ROW_HEADER, y: y + COLUMN_HEADER, beyond }
}

const EDGE = 16

/** Tells every cell that the pointer comes to until the button is let go. `onEnd` hears false when the drag was called off. */
export function followPointer(
  scroller: HTMLElement,
  geometry: () => GridGeometry,
  { onMove, onEnd }: { onMove: (place: GridPlace) => void; onEnd?: (isDone: boolean) => void },
): void {
  let point: { x: number; y: number } | null = null
  let frame = 0
  let last = ''
  const look = () => {
    if (!point) return
    const place = placeAt(scroller, geometry(), point.x, point.y)
    const key = `${place.r} ${place.c}`
    if (key === last) return
    last = key
    onMove(place)
  }
  const scroll = () => {
    frame = 0
    if (!point) return
    const { left, right, top, bottom } = scroller.getBoundingClientRect()
    const scale = scaleOf(scroller)
    // The further out, the faster.
    const by = (at: number, from: number, to: number) => (at > to - EDGE ? (at - to + EDGE) / 2 : at < from ? (at - from) / 2 : 0)
    const x = by(point.x, left + ROW_HEADER * scale, right)
    const y = by(point.y, top + COLUMN_HEADER * scale, bottom)
    if (!x && !y) return
    scroller.scrollBy(x, y)
    look()
    frame = requestAnimationFrame(scroll)
  }
  const move = ({ clientX, clientY }: PointerEvent) => {
    point = { x: clientX, y: clientY }
    look()
    frame ||= requestAnimationFrame(scroll)
  }
  const end = ({ type }: PointerEvent) => {
    cancelAnimationFrame(frame)
    removeEventListener('pointermove', move)
    removeEventListener('pointerup', end)
    removeEventListener('pointercancel', end)
    onEnd?.(type === 'pointerup')
  }
  addEventListener('pointermove', move)
  addEventListener('pointerup', end)
  addEventListener('pointercancel', end)
  // Where cells are only chosen, the key belongs to the sheet.
  if (onEnd) cancelByEscape()
}
