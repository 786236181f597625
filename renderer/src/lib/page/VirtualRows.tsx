// Rows of a scrolling page of which only those near the view are drawn.
import { useVirtualizer } from '@tanstack/react-virtual'
import { type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import styles from './VirtualRows.module.css'

export interface VirtualRow {
  key: string
  /** A first guess; what is drawn is measured. */
  height: number
  draw: () => ReactNode
}

export interface VirtualRowsProps {
  rows: readonly VirtualRow[]
  /** What scrolls; null until it is there. */
  scroller: HTMLElement | null
  gap?: number
  /** So many are drawn beyond each edge of the view. */
  spare?: number
}

export function VirtualRows({ rows, scroller, gap = 0, spare = 3 }: VirtualRowsProps) {
  const list = useRef<HTMLDivElement>(null)
  const [above, setAbove] = useState(0)
  const virtualizer = useVirtualizer({
    count: rows.length,
    getScrollElement: () => scroller,
    estimateSize: (index) => rows[index]?.height ?? 0,
    getItemKey: (index) => rows[index]?.key ?? index,
    scrollMargin: above,
    overscan: spare,
    gap,
    // Until it is measured, the first rows are drawn.
    initialRect: { width: 1000, height: 800 },
  })
  // What stands above the list can change its height, as the bar of a selection does.
  useLayoutEffect(() => {
    const own = list.current
    if (own && scroller) setAbove(Math.round(own.getBoundingClientRect().top - scroller.getBoundingClientRect().top + scroller.scrollTop))
  })
  return (
    <div ref={list} className={styles.rows} style={{ height: virtualizer.getTotalSize() }}>
      {virtualizer.getVirtualItems().map(({ key, index, start }) => (
        <div key={key} ref={virtualizer.measureElement} data-index={index} style={{ transform: `translateY(${start - above}px)` }}>
          {rows[index]?.draw()}
        </div>
      ))}
    </div>
  )
}
