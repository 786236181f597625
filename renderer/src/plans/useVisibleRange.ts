// Which rows and columns of a scrolled area are in sight, so that only these are drawn.
import { type RefObject, useLayoutEffect, useState } from 'react'

export interface VisibleRange {
  rows: [from: number, to: number]
  columns: [from: number, to: number]
}
/** Drawn beyond the edge, so that scrolling does not redraw at every step. */
const SPARE = 8
const block = (value: number) => Math.floor(value / SPARE) * SPARE
const range = (start: number, length: number, size: number): [number, number] => [
  Math.max(0, block(start / size) - SPARE),
  block((start + length) / size) + 2 * SPARE,
]

export function useVisibleRange(scroller: RefObject<HTMLElement | null>, rowHeight: number, columnWidth = rowHeight): VisibleRange {
  const [visible, setVisible] = useState<VisibleRange>({ rows: [0, 32], columns: [0, 80] })
  useLayoutEffect(() => {
    const element = scroller.current
    if (!element) return
    const measure = () => {
      const { scrollTop, scrollLeft, clientHeight, clientWidth } = element
      const next: VisibleRange = {
        rows: range(scrollTop, clientHeight || 800, rowHeight),
        columns: range(scrollLeft, clientWidth || 1200, columnWidth),
      }
      setVisible((old) => (String([old.rows, old.columns]) === String([next.rows, next.columns]) ? old : next))
    }
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(element)
    element.addEventListener('scroll', measure, { passive: true })
    return () => {
      observer.disconnect()
      element.removeEventListener('scroll', measure)
    }
  }, [scroller, rowHeight, columnWidth])
  return visible
}
