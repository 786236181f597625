// A whole desk, small: every widget as a still picture at its place.
import { type CSSProperties, memo } from 'react'
import type { Widget } from '../../../../shared/records/widget.ts'
import { drawnRect, looseWidgets } from '../deskGeometry/sections.ts'
import styles from './DeskMiniPreview.module.css'
import { WidgetKindPreview } from './WidgetKindPreview.tsx'

const LEAST = 2
/** Below this scale a letter is less than a pixel high: a sheet of paper in the widget's colour says as much, and hundreds cost nothing. */
const READABLE = 0.09

export interface MiniPlace {
  x: number
  y: number
  width: number
  height: number
}

/** Where each widget stands in a miniature of that size. Never larger than on the desk, never too small to be seen. */
export function placeMiniatures(widgets: readonly Widget[], width: number, height: number, padding: number) {
  const rects = looseWidgets(widgets).map((widget) => ({ widget, rect: drawnRect(widget, widgets) }))
  const left = Math.min(...rects.map(({ rect }) => rect.x))
  const top = Math.min(...rects.map(({ rect }) => rect.y))
  const right = Math.max(...rects.map(({ rect }) => rect.x + rect.width))
  const bottom = Math.max(...rects.map(({ rect }) => rect.y + rect.height))
  const room = (length: number, size: number) => (length - 2 * padding) / Math.max(1, size)
  const scale = Math.max(0, Math.min(room(width, right - left), room(height, bottom - top), 1))
  const places = rects.map(({ widget, rect }) => {
    const place: MiniPlace = {
      x: padding + (rect.x - left) * scale,
      y: padding + (rect.y - top) * scale,
      width: Math.max(LEAST, rect.width * scale),
      height: Math.max(LEAST, rect.height * scale),
    }
    return { widget, size: rect, place }
  })
  return { scale, places }
}

const Paper = ({ widget: { kind, color } }: { widget: Widget }) =>
  kind === 'sticky' ? (
    <div className={`${styles.paper} ${styles.sticky}`} style={color ? ({ '--paper': color } as CSSProperties) : undefined} />
  ) : (
    <div className={styles.paper} />
  )

export interface DeskMiniPreviewProps {
  widgets: readonly Widget[]
  width: number
  height: number
  padding?: number
}

/** Drawn anew only for other widgets: a page shows many of them. */
export const DeskMiniPreview = memo(function DeskMiniPreview({ widgets, width, height, padding = 6 }: DeskMiniPreviewProps) {
  const { scale, places } = placeMiniatures(widgets, width, height, padding)
  if (!places.length) return <div className={styles.empty}>Empty desk</div>
  return (
    <div className={styles.desk} style={{ width, height }} inert>
      {places.map(({ widget, size, place: { x, y, ...box } }) => (
        <div
          key={widget.id}
          className={widget.kind === 'section' ? styles.section : styles.widget}
          style={{ ...box, translate: `${x}px ${y}px`, zIndex: widget.kind === 'section' ? 0 : Math.max(1, widget.zIndex) }}
        >
          {widget.kind !== 'section' && scale < READABLE && <Paper widget={widget} />}
          {widget.kind !== 'section' && scale >= READABLE && (
            <div className={styles.whole} style={{ width: size.width, height: size.height, scale: String(scale) }}>
              <WidgetKindPreview widget={widget} />
            </div>
          )}
        </div>
      ))}
    </div>
  )
})
