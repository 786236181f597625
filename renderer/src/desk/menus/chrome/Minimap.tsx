// The whole desk as a small map. While the desk moves, only the frame of what is seen moves on it.
import { memo, type PointerEvent, type ReactNode, useLayoutEffect, useMemo, useRef } from 'react'
import type { Rect } from '../../../../../shared/placement/types.ts'
import type { Widget } from '../../../../../shared/records/widget.ts'
import { drawnRect, looseWidgets } from '../../../lib/deskGeometry/sections.ts'
import { SymbolIcon } from '../../../lib/icons/SymbolIcon.tsx'
import { IconButton } from '../../../lib/kit/IconButton.tsx'
import { toneStyle } from '../../../lib/kit/tones.ts'
import { useWidgetStore } from '../../../lib/stores/widgets.ts'
import { findWidgetKind } from '../../../lib/widgetKinds.ts'
import { viewport } from '../../canvas/surface.ts'
import styles from './Minimap.module.css'
import { frameOfMap, MAP, type MapFrame, onMap, viewAt, viewOnMap } from './minimap.ts'

const ICON_FROM = 18

export function Minimap({ onClose }: { onClose: () => void }) {
  const widgets = useWidgetStore((state) => state.widgets)
  const drawn = useMemo(() => looseWidgets(widgets).map((widget) => ({ widget, rect: drawnRect(widget, widgets) })), [widgets])
  const frame = useMemo(() => frameOfMap(drawn.map(({ rect }) => rect)), [drawn])
  return (
    <div className={styles.panel} data-testid="minimap-fab-panel">
      {frame ? (
        <MapOf frame={frame}>
          <Marks drawn={drawn} frame={frame} />
        </MapOf>
      ) : (
        <div className={styles.empty}>
          <SymbolIcon name="map" size={20} />
          Empty canvas
        </div>
      )}
      <footer>
        <Percent />
        <IconButton small icon="close" iconSize={14} label="Close minimap" onClick={onClose} />
      </footer>
    </div>
  )
}

// Apart from the map, which must not be drawn again at every step of a zoom.
const Percent = () => <span>{useWidgetStore((state) => Math.round(state.zoom * 100))}%</span>

interface Drawn {
  widget: Widget
  rect: Rect
}

/** Marks too small for an icon are one drawing for each colour: a desk may have thousands. */
const Marks = memo(function Marks({ drawn, frame }: { drawn: readonly Drawn[]; frame: MapFrame }) {
  const sheets = new Map<string, string>()
  const marks: Drawn[] = []
  for (const { widget, rect } of drawn) {
    const { x, y, width, height } = onMap(frame, rect)
    if (widget.kind === 'section' || Math.min(width, height) >= ICON_FROM) marks.push({ widget, rect: { x, y, width, height } })
    else sheets.set(widget.color ?? '', `${sheets.get(widget.color ?? '') ?? ''}M${x} ${y}h${width}v${height}h${-width}z`)
  }
  return (
    <>
      <svg className={styles.sheets} aria-hidden="true">
        {Array.from(sheets, ([colour, shape]) => (
          <path key={colour} d={shape} fill={colour || undefined} />
        ))}
      </svg>
      {marks.map(({ widget, rect }) => (
        <Mark key={widget.id} widget={widget} rect={rect} />
      ))}
    </>
  )
})

function Mark({ widget: { kind, color }, rect }: Drawn) {
  const { x, y, width, height } = rect
  const entry = findWidgetKind(kind)
  const style = { left: x, top: y, width, height, ...(color && { '--paper': color }) }
  return (
    <i className={kind === 'section' ? styles.section : styles.widget} style={style}>
      {kind !== 'section' && <SymbolIcon name={entry?.icon ?? 'apps'} size={12} style={toneStyle(entry?.tone)} />}
    </i>
  )
}

function MapOf({ frame, children }: { frame: MapFrame; children: ReactNode }) {
  const view = useRef<HTMLElement>(null)
  useLayoutEffect(() => {
    const show = () => {
      const { x, y, width, height } = viewOnMap(frame, useWidgetStore.getState(), viewport())
      if (view.current) Object.assign(view.current.style, { translate: `${x}px ${y}px`, width: `${width}px`, height: `${height}px` })
    }
    show()
    return useWidgetStore.subscribe((state, before) => {
      if (state.panX !== before.panX || state.panY !== before.panY || state.zoom !== before.zoom) show()
    })
  }, [frame])

  const moveTo = (event: PointerEvent<HTMLDivElement>) => {
    const box = event.currentTarget.getBoundingClientRect()
    const scale = MAP.width / box.width
    const at = { x: (event.clientX - box.left) * scale, y: (event.clientY - box.top) * scale }
    const { zoom, setPan } = useWidgetStore.getState()
    const { panX, panY } = viewAt(frame, at, zoom, viewport())
    setPan(panX, panY)
  }
  return (
    <div
      className={styles.map}
      style={{ width: MAP.width, height: MAP.height }}
      role="img"
      aria-label="Canvas overview"
      onPointerDown={(event) => {
        if (event.button !== 0) return
        event.stopPropagation()
        event.preventDefault()
        event.currentTarget.setPointerCapture(event.pointerId)
        moveTo(event)
      }}
      onPointerMove={(event) => event.currentTarget.hasPointerCapture(event.pointerId) && moveTo(event)}
    >
      {children}
      <i ref={view} className={styles.view} />
    </div>
  )
}
