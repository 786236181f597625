// The whole desk as a small map. While the desk moves, only the frame of what is seen moves on it.
import { memo, type PointerEvent, type ReactNode, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import type { Rect } from '../../../../../shared/placement/types.ts'
import type { Widget } from '../../../../../shared/records/widget.ts'
import { drawnRect, looseWidgets } from '../../../lib/deskGeometry/sections.ts'
import { SymbolIcon } from '../../../lib/icons/SymbolIcon.tsx'
import { IconButton } from '../../../lib/kit/IconButton.tsx'
import { toneStyle } from '../../../lib/kit/tones.ts'
import { useWidgetStore } from '../../../lib/stores/widgets.ts'
import { findWidgetKind } from '../../../lib/widgetKinds.ts'
import { WidgetKindPreview } from '../../../lib/widgetPreview/WidgetKindPreview.tsx'
import { viewport } from '../../canvas/surface.ts'
import styles from './Minimap.module.css'
import { frameOfMap, MAP, type MapFrame, onMap, viewAt, viewOnMap } from './minimap.ts'

const ICON_FROM = 18

export function Minimap({ isShown, onClose }: { isShown: boolean; onClose: () => void }) {
  const widgets = useWidgetStore((state) => state.widgets)
  const drawn = useMemo(() => looseWidgets(widgets).map((widget) => ({ widget, rect: drawnRect(widget, widgets) })), [widgets])
  const frame = useMemo(() => frameOfMap(drawn.map(({ rect }) => rect)), [drawn])
  return (
    <div className={styles.panel} hidden={!isShown} data-testid={isShown ? 'minimap-fab-panel' : undefined}>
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

const Mark = memo(
  function Mark({ widget, rect }: Drawn) {
    const { x, y, width, height } = rect
    const { kind, color } = widget
    const entry = findWidgetKind(kind)
    const isDrawn = useIdleTurn()
    const style = { left: x, top: y, width, height, ...(color && { '--paper': color }) }
    if (kind === 'section') return <i className={styles.section} style={style} />
    return (
      <i className={styles.widget} style={style}>
        {isDrawn ? (
          <span className={styles.whole} style={{ width: widget.width, height: widget.height, scale: String(width / widget.width) }}>
            <WidgetKindPreview widget={widget} />
          </span>
        ) : (
          <SymbolIcon name={entry?.icon ?? 'apps'} size={12} style={toneStyle(entry?.tone)} />
        )}
      </i>
    )
  },
  (before, after) =>
    before.widget === after.widget && (['x', 'y', 'width', 'height'] as const).every((side) => before.rect[side] === after.rect[side]),
)

// One picture at each pause of the window: drawing all of them at once would hold up the pan that shows the map.
const waiting = new Set<() => void>()
let isPaused = true
function drawNext() {
  const [next] = waiting
  isPaused = !next
  if (!next) return
  waiting.delete(next)
  next()
  requestIdleCallback(drawNext)
}
function useIdleTurn(): boolean {
  const [isDue, setDue] = useState(false)
  useEffect(() => {
    const draw = () => setDue(true)
    waiting.add(draw)
    if (isPaused) {
      isPaused = false
      requestIdleCallback(drawNext)
    }
    return () => void waiting.delete(draw)
  }, [])
  return isDue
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
