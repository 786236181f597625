// Dragging a card to another column. The board and the column under the pointer scroll while it is held near their edges.
import { type PointerEvent, type RefObject, useEffect, useRef, useState } from 'react'
import type { Widget } from '../../../../../shared/records/widget.ts'
import { widgetDisplayTitle } from '../../../lib/widgetFrame/lookups.ts'
import { followPointer } from '../../canvas/followPointer.ts'
import { DRAG_THRESHOLD } from '../../constants.ts'
import { guardArrangeDrag } from '../../menus/arrangeGate.ts'

const BAND = 64
const FASTEST = 22

interface CardDrag {
  title: string
  x: number
  y: number
  columnId: string | null
}

/** Pixels a frame: more the nearer the pointer is to either edge. */
export function edgeSpeed(at: number, start: number, end: number): number {
  if (at < start + BAND) return -FASTEST * Math.min(1, (start + BAND - at) / BAND)
  if (at > end - BAND) return FASTEST * Math.min(1, (at - (end - BAND)) / BAND)
  return 0
}

/** The empty space below a short column belongs to it. */
function columnAt(x: number, y: number): HTMLElement | null {
  const under = document.elementFromPoint(x, y)
  const isAbove = (column: HTMLElement) => {
    const { left, right, bottom } = column.getBoundingClientRect()
    return x >= left && x <= right && y > bottom
  }
  const own = under?.closest<HTMLElement>('[data-column-id]')
  return own ?? [...(under?.querySelectorAll<HTMLElement>('[data-column-id]') ?? [])].find(isAbove) ?? null
}

/** The card that the dropped one goes above: the first whose middle lies below the pointer. */
function cardBelow(column: HTMLElement, y: number): string | null {
  for (const card of column.querySelectorAll<HTMLElement>('[data-card-id]')) {
    const { top, height } = card.getBoundingClientRect()
    if (y < top + height / 2) return card.dataset.cardId ?? null
  }
  return null
}

export function useCardDrag(board: RefObject<HTMLElement | null>, drop: (card: Widget, columnId: string, beforeId: string | null) => void) {
  const [drag, setDrag] = useState<CardDrag | null>(null)
  const frame = useRef(0)
  const stop = () => {
    cancelAnimationFrame(frame.current)
    frame.current = 0
    setDrag(null)
  }
  useEffect(() => () => cancelAnimationFrame(frame.current), [])

  const startDrag = (press: PointerEvent, card: Widget) => {
    if (press.button !== 0 || guardArrangeDrag(press.nativeEvent, 'move')) return
    let [x, y] = [press.clientX, press.clientY]
    let moved = false
    const show = () => setDrag({ title: widgetDisplayTitle(card), x, y, columnId: columnAt(x, y)?.dataset.columnId ?? null })
    const scroll = () => {
      const own = board.current
      if (own) {
        const { left, right } = own.getBoundingClientRect()
        own.scrollLeft += edgeSpeed(x, left, right)
        const column = columnAt(x, y)?.querySelector('[data-col-scroll]')
        if (column) {
          const { top, bottom } = column.getBoundingClientRect()
          column.scrollTop += edgeSpeed(y, top, bottom)
        }
      }
      frame.current = requestAnimationFrame(scroll)
    }
    followPointer(press.nativeEvent, null, {
      move(event) {
        x = event.clientX
        y = event.clientY
        if (!moved && Math.hypot(x - press.clientX, y - press.clientY) <= DRAG_THRESHOLD) return
        if (!moved) {
          moved = true
          // The click that ends the drag must not open the card.
          addEventListener('click', swallow, { capture: true, once: true })
          frame.current ||= requestAnimationFrame(scroll)
        }
        show()
      },
      end(event) {
        stop()
        setTimeout(() => removeEventListener('click', swallow, true))
        const column = moved ? columnAt(event.clientX, event.clientY) : null
        if (column?.dataset.columnId) drop(card, column.dataset.columnId, cardBelow(column, event.clientY))
      },
      cancel() {
        stop()
        removeEventListener('click', swallow, true)
      },
    })
  }
  return { drag, startDrag }
}

const swallow = (event: MouseEvent) => {
  event.preventDefault()
  event.stopPropagation()
}
