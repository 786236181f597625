// Widgets that stay on the screen while the desk moves below them.
import { useLayoutEffect, useRef, useState } from 'react'
import type { Widget } from '../../../../shared/records/widget.ts'
import { childrenOf, normaliseSectionLayout, SECTION_INSET, sectionCells, sectionSizeFor } from '../../lib/deskGeometry/sections.ts'
import { useOfWidgets, useWidgetStore } from '../../lib/stores/widgets.ts'
import { useShownApart } from '../stores/shownApart.ts'
import styles from './PinnedLayer.module.css'
import { inReach, layoutPinZones, PIN_LAYER_INSETS } from './pinZones.ts'
import { SectionAt } from './SectionWidget.tsx'
import { FrameAt } from './WorkWidgetFrame.tsx'

const isShown = (widget: Widget) => widget.pinned && !widget.archived && !widget.parentSectionId && widget.kind !== 'minimap'

function childrenOfPinned(widgets: readonly Widget[]): Widget[] {
  const sections = new Set(widgets.filter((widget) => widget.kind === 'section' && isShown(widget)).map((widget) => widget.id))
  return sections.size ? widgets.filter((widget) => sections.has(widget.parentSectionId ?? '')) : []
}

export function PinnedLayer() {
  const element = useRef<HTMLDivElement>(null)
  const focused = useWidgetStore((state) => state.focusedWidgetId)
  const apart = useShownApart((state) => state.ids)
  const [size, setSize] = useState({ width: 0, height: 0 })
  const inset = useWidgetStore((state) => state.dockInset)
  const pinned = useOfWidgets((widgets) => widgets.filter(isShown))
  // Read again whenever a child of a pinned section changes.
  const widgets = useOfWidgets(childrenOfPinned)
  useLayoutEffect(() => {
    const own = element.current
    if (!own) return
    const observer = new ResizeObserver(() => setSize({ width: own.clientWidth, height: own.clientHeight }))
    setSize({ width: own.clientWidth, height: own.clientHeight })
    observer.observe(own)
    return () => observer.disconnect()
  }, [])
  const zones = layoutPinZones(pinned, size, { ...PIN_LAYER_INSETS, left: PIN_LAYER_INSETS.left + inset })
  const sizeOf = (widget: Widget) =>
    widget.kind === 'section' ? sectionSizeFor(childrenOf(widget.id, widgets), normaliseSectionLayout(widget.layout)) : widget
  const placed = pinned.map((widget) => {
    const { width, height } = sizeOf(widget)
    const at = inReach({ x: widget.pinnedScreenX ?? inset, y: widget.pinnedScreenY ?? 0, width, height }, size, inset)
    return { widget, place: { ...(zones.get(widget.id) ?? at), zIndex: widget.zIndex } }
  })
  const isSection = ({ widget }: { widget: Widget }) => widget.kind === 'section'
  // A pinned section has taken its widgets along.
  const children = placed.filter(isSection).flatMap(({ widget: section, place }) => {
    const layout = normaliseSectionLayout(section.layout)
    if (layout === 'icons' || layout === 'list') return []
    const own = childrenOf(section.id, widgets)
    return sectionCells(own, layout).flatMap((cell, index) => {
      const widget = own[index]
      const at = { ...cell, x: place.x + SECTION_INSET + cell.x, y: place.y + SECTION_INSET + cell.y }
      return widget ? [{ widget, place: { ...at, zIndex: widget.zIndex } }] : []
    })
  })
  return (
    <div ref={element} className={styles.layer} data-pinned-layer>
      {size.width > 0 && (
        <>
          {placed.filter(isSection).map(({ widget, place }) => (
            <SectionAt key={`${widget.id}-pin`} section={widget} place={place} />
          ))}
          {[...children, ...placed.filter((one) => !isSection(one))]
            .filter(({ widget }) => widget.id !== focused && !apart.includes(widget.id))
            .map(({ widget, place }) => (
              <FrameAt key={`${widget.id}-pin`} widget={widget} place={place} />
            ))}
        </>
      )}
    </div>
  )
}
