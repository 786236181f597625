// Up to four panes side by side, and the empty places that a drag opens between them.
import { memo, type RefObject, useLayoutEffect, useMemo, useRef, useState } from 'react'
import type { ClusterLayout, FocusPaneRecord, PaneSource } from '../../../../../shared/records/focus.ts'
import type { Widget } from '../../../../../shared/records/widget.ts'
import { AssistantChatPanel } from '../../../assistant/index.ts'
import { SymbolIcon } from '../../../lib/icons/SymbolIcon.tsx'
import { EmptyState } from '../../../lib/kit/EmptyState.tsx'
import { IconButton } from '../../../lib/kit/IconButton.tsx'
import { join } from '../../../lib/kit/join.ts'
import { toneStyle } from '../../../lib/kit/tones.ts'
import { PaneAsideContext } from '../../../lib/widgetFrame/surroundings.ts'
import { findWidgetKind, paneFitOfKind } from '../../../lib/widgetKinds.ts'
import { FocusAddPanel } from './FocusAddPanel.tsx'
import { describeSource } from './labels.ts'
import { cellCount, clusterGridTemplate, type DropPreview, type GridTemplate } from './layout.ts'
import { PaneWidget } from './PaneWidget.tsx'
import styles from './SplitGrid.module.css'

export const PanePlaceholder = ({ icon, title, note }: { icon: string; title: string; note: string }) => (
  <div className={styles.placeholder}>
    <EmptyState icon={icon} title={title}>
      {note}
    </EmptyState>
  </div>
)

export function renderPaneBody(source: PaneSource, widgets: readonly Widget[], onOpenWidget: (widgetId: string) => void) {
  if (source.type === 'meet') {
    const note = 'Your call stands in its own card, over whatever you look at. Drag another tab in to fill this pane.'
    return <PanePlaceholder icon="videocam" title="OmbrixCall" note={note} />
  }
  if (source.type === 'chrome') return source.tab === 'add' ? <FocusAddPanel onOpenWidget={onOpenWidget} /> : <AssistantChatPanel />
  const widget = widgets.find(({ id }) => id === source.widgetId)
  if (widget) return <PaneWidget key={widget.id} widget={widget} />
  const note = 'This work widget was removed or moved off the desk. Drag another tab in to fill this pane.'
  return <PanePlaceholder icon="widgets" title="Work widget unavailable" note={note} />
}

interface PaneProps {
  pane: FocusPaneRecord
  widgets: readonly Widget[]
  area: string
  active: boolean
  isOneOfSeveral: boolean
  /** A drop here takes the place of this pane. */
  replaces: boolean
  onActivate: (paneId: string) => void
  onClose: (paneId: string) => void
  onOpenWidget: (paneId: string, widgetId: string) => void
}

export const FocusPane = memo(function FocusPane(props: PaneProps) {
  const { pane, widgets, area, active, isOneOfSeveral, replaces, onActivate, onClose, onOpenWidget } = props
  const { id, cell, source } = pane
  const { title, icon } = describeSource(source, widgets)
  const widget = source.type === 'widget' ? widgets.find((one) => one.id === source.widgetId) : undefined
  const isCard = !!widget && paneFitOfKind(widget.kind) === 'center'
  // A single widget is named as well; a card on its own lies on the ground without anything around it.
  const hasHeader = isOneOfSeveral || (!!widget && !isCard)
  const [aside, setAside] = useState<HTMLElement | null>(null)
  return (
    <div className={styles.cell} style={{ gridArea: area }} data-split-cell={cell}>
      <section
        className={join(styles.pane, isCard && styles.ground, !hasHeader && styles.alone, active && isOneOfSeveral && styles.active)}
        aria-label={title}
        data-focus-pane={id}
        onPointerDownCapture={() => onActivate(id)}
        onFocusCapture={() => onActivate(id)}
      >
        {hasHeader && (
          <header className={styles.header}>
            <SymbolIcon name={icon} size={16} style={toneStyle(findWidgetKind(widget?.kind ?? '')?.tone)} />
            <h3>{title}</h3>
            <span ref={setAside} className={styles.aside} />
            {isOneOfSeveral && (
              <IconButton small icon="close" label={`Close ${title} pane`} data-tip="Remove pane" onClick={() => onClose(id)} />
            )}
          </header>
        )}
        <div className={join(styles.body, isCard && styles.centred)} data-pane-body>
          <PaneAsideContext value={aside}>{renderPaneBody(source, widgets, (widgetId) => onOpenWidget(id, widgetId))}</PaneAsideContext>
        </div>
      </section>
      {replaces && <DropWell hovered showGlyph replace />}
    </div>
  )
})

export const DropWell = ({ hovered, showGlyph, replace }: { hovered: boolean; showGlyph: boolean; replace?: boolean }) => (
  <div className={join(styles.well, hovered && styles.hovered, replace && styles.replacing)}>
    {showGlyph && <SymbolIcon name={replace ? 'swap_horiz' : 'add'} size={28} />}
  </div>
)

/** The grid with the incoming cell still closed. */
function seamTemplate({ columns, rows }: GridTemplate, incoming: string): Pick<GridTemplate, 'columns' | 'rows'> {
  if (incoming === 'L') return { columns: '0% 100%', rows }
  if (incoming === 'R') return { columns: '100% 0%', rows }
  return { columns, rows: incoming === 'Q1' || incoming === 'Q2' || incoming === 'R1' ? '0% 100%' : '100% 0%' }
}

interface Shown {
  key: string
  size: number
  incoming: string | undefined
}

/** Opens the new cell from its edge instead of letting it appear. */
function useSeam(template: GridTemplate, shown: Shown) {
  const [closed, setClosed] = useState<{ key: string; columns: string; rows: string } | null>(null)
  const before = useRef(shown)
  const { key } = shown
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key stands for all that is shown
  useLayoutEffect(() => {
    const old = before.current
    before.current = shown
    const grows = shown.size > old.size || (shown.size === 2 && old.size === 2 && shown.incoming !== old.incoming)
    if (old.key === key || !shown.incoming || !grows || matchMedia('(prefers-reduced-motion: reduce)').matches) return setClosed(null)
    setClosed({ key, ...seamTemplate(template, shown.incoming) })
    let frame = requestAnimationFrame(() => {
      frame = requestAnimationFrame(() => setClosed(null))
    })
    return () => cancelAnimationFrame(frame)
  }, [key])
  return closed?.key === key ? closed : template
}

export interface SplitGridProps {
  ref: RefObject<HTMLDivElement | null>
  state: ClusterLayout
  widgets: readonly Widget[]
  /** Where a drag would land; null without one. */
  preview: DropPreview | null
  hoveredCell: string | null
  onActivatePane: (paneId: string) => void
  onClosePane: (paneId: string) => void
  onOpenWidget: (paneId: string, widgetId: string) => void
}

export function SplitGrid({ ref, state, widgets, preview, hoveredCell, onActivatePane, onClosePane, onOpenWidget }: SplitGridProps) {
  const previews = !!preview?.wells.length
  const { shape, panes } = previews ? preview : state
  const wells = previews ? preview.wells : []
  const template = useMemo(() => clusterGridTemplate(shape, state.ratios), [shape, state.ratios])
  const count = panes.length + wells.length
  const key = [shape, ...wells, ...panes.map(({ id }) => id)].join(' ')
  const { columns, rows } = useSeam(template, { key, size: cellCount(shape), incoming: wells[0] })
  const isFull = !!preview && !previews
  return (
    <div
      ref={ref}
      className={styles.grid}
      data-shape={shape}
      style={{ gridTemplateColumns: columns, gridTemplateRows: rows, gridTemplateAreas: template.areas }}
    >
      {panes.map((pane) => (
        <FocusPane
          key={pane.id}
          pane={pane}
          widgets={widgets}
          area={template.cells[pane.cell] ?? pane.cell}
          active={pane.id === state.activePaneId}
          isOneOfSeveral={count > 1}
          replaces={isFull && hoveredCell === pane.cell}
          onActivate={onActivatePane}
          onClose={onClosePane}
          onOpenWidget={onOpenWidget}
        />
      ))}
      {wells.map((cell) => (
        <div key={cell} className={styles.cell} style={{ gridArea: template.cells[cell] ?? cell }} data-split-cell={cell}>
          <DropWell hovered={hoveredCell === cell} showGlyph={hoveredCell === cell && count >= 3} />
        </div>
      ))}
    </div>
  )
}
