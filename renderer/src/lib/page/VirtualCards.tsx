// Cards side by side on a page that scrolls, of which only those near the view are drawn.
import { type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import styles from './VirtualRows.module.css'
import { VirtualRows } from './VirtualRows.tsx'

const GAP = 12
/** Up to here all of them are drawn, so that the whole page can be read, printed and walked through. */
const FEW = 60

export interface VirtualCardsProps<T> {
  items: readonly T[]
  keyOf: (item: T) => string
  draw: (item: T, index: number) => ReactNode
  /** What scrolls; null until it is there. */
  scroller: HTMLElement | null
  /** The least width of a card, and its height. */
  width: number
  height: number
}

export function VirtualCards<T>({ items, keyOf, draw, scroller, width, height }: VirtualCardsProps<T>) {
  const room = useRef<HTMLDivElement>(null)
  const [columns, setColumns] = useState(1)
  useLayoutEffect(() => {
    const own = room.current
    if (!own) return
    const measure = () => setColumns(Math.max(1, Math.floor((own.clientWidth + GAP) / (width + GAP))))
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(own)
    return () => observer.disconnect()
  }, [width])
  const line = (from: number, count: number) => (
    <div className={styles.line} style={{ gap: GAP, gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))` }}>
      {items.slice(from, from + count).map((item, at) => draw(item, from + at))}
    </div>
  )
  const rows = () =>
    Array.from({ length: Math.ceil(items.length / columns) }, (_, row) => {
      const own = items.slice(row * columns, (row + 1) * columns)
      return { key: own.map(keyOf).join(), height, draw: () => line(row * columns, columns) }
    })
  return <div ref={room}>{items.length <= FEW ? line(0, FEW) : <VirtualRows rows={rows()} scroller={scroller} gap={GAP} />}</div>
}
