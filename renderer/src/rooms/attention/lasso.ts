// A rectangle drawn with Shift held selects the rows it touches.
import type { PointerEvent } from 'react'
import { toStyleLength } from '../../lib/kit/place.ts'

const LEAST = 8

export interface LassoTarget {
  /** What was selected before. */
  base: readonly string[]
  select: (ids: string[]) => void
  className: string | undefined
}

export function lassoSelect(event: PointerEvent<HTMLElement>, { base, select, className }: LassoTarget): void {
  if (event.button !== 0 || !event.shiftKey) return
  event.preventDefault()
  const list = event.currentTarget
  const { clientX: startX, clientY: startY } = event
  const frame = document.createElement('div')
  if (className) frame.className = className
  document.body.append(frame)
  let moved = false
  let boxes: { id: string; box: DOMRect }[] = []
  const measure = () => {
    boxes = [...list.querySelectorAll<HTMLElement>('[data-item-row]')].map((row) => ({
      id: row.dataset.itemRow ?? '',
      box: row.getBoundingClientRect(),
    }))
  }
  measure()

  const follow = ({ clientX, clientY }: globalThis.PointerEvent) => {
    const left = Math.min(startX, clientX)
    const top = Math.min(startY, clientY)
    const right = Math.max(startX, clientX)
    const bottom = Math.max(startY, clientY)
    Object.assign(frame.style, {
      left: `${toStyleLength(left)}px`,
      top: `${toStyleLength(top)}px`,
      width: `${toStyleLength(right - left)}px`,
      height: `${toStyleLength(bottom - top)}px`,
    })
    moved ||= right - left + bottom - top > LEAST
    if (!moved) return
    const touched = boxes.filter(({ box }) => box.left < right && box.right > left && box.top < bottom && box.bottom > top)
    select([...new Set([...base, ...touched.map(({ id }) => id)])])
  }
  const end = () => {
    removeEventListener('pointermove', follow)
    removeEventListener('pointerup', end)
    removeEventListener('pointercancel', end)
    removeEventListener('scroll', measure, true)
    frame.remove()
    if (!moved) return
    // The click that ends the drag must open nothing.
    const swallow = (click: Event) => {
      click.preventDefault()
      click.stopPropagation()
    }
    addEventListener('click', swallow, { capture: true, once: true })
    setTimeout(() => removeEventListener('click', swallow, true))
  }
  addEventListener('pointermove', follow)
  addEventListener('pointerup', end)
  addEventListener('pointercancel', end)
  addEventListener('scroll', measure, true)
}
