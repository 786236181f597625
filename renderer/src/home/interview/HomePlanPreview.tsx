// A plan as the grid would show it, scaled down to the room there is.
import type { CSSProperties, ReactNode } from 'react'
import { homeGridRows, homeSlotRect, packHomeGrid } from '../layout/packing.ts'
import type { HomeWidgetSlot } from '../types.ts'
import styles from './HomePlanPreview.module.css'

interface Props {
  slots: readonly HomeWidgetSlot[]
  cols: number
  cell: number
  gap: number
  maxWidth: number
  maxHeight: number
  children: (slot: HomeWidgetSlot) => ReactNode
}

export function HomePlanPreview({ slots, cols, cell, gap, maxWidth, maxHeight, children }: Props) {
  const places = packHomeGrid(slots, cols)
  const rows = homeGridRows(slots, places)
  const width = cols * cell + (cols - 1) * gap
  const height = Math.max(1, rows) * cell + Math.max(0, rows - 1) * gap
  const scale = Math.min(1, maxWidth / width, maxHeight / height)
  const geometry = { originX: 0, originY: 0, cellW: cell, cellH: cell, gap, cols }
  return (
    <div style={{ width: width * scale, height: height * scale }} aria-hidden="true">
      <div className={styles.grid} style={{ width, height, scale: String(scale) }}>
        {slots.map((slot) => {
          const at = places.get(slot.key)
          if (!at) return null
          const { left, top, ...size } = homeSlotRect(at, slot.size, geometry)
          return (
            <div key={slot.key} className={styles.card} style={{ ...size, '--x': `${left}px`, '--y': `${top}px` } as CSSProperties}>
              {children(slot)}
            </div>
          )
        })}
      </div>
    </div>
  )
}
