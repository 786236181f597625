// The widgets of a desk as rows, a table, tiles or pills, the last changed first.
import { useVirtualizer } from '@tanstack/react-virtual'
import { type KeyboardEvent, memo, type ReactNode, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import type { Widget } from '../../../../../shared/records/widget.ts'
import { SymbolIcon } from '../../../lib/icons/SymbolIcon.tsx'
import { Chip } from '../../../lib/kit/Chip.tsx'
import { Table } from '../../../lib/kit/Table.tsx'
import { toneStyle } from '../../../lib/kit/tones.ts'
import { widgetDisplayTitle } from '../../../lib/widgetFrame/lookups.ts'
import { findWidgetKind } from '../../../lib/widgetKinds.ts'
import { RestContent } from '../../../lib/widgetPreview/RestContent.tsx'
import { DeskActionBar } from '../../menus/chrome/DeskPill.tsx'
import { viewEntryOf } from '../selector/viewList.tsx'
import { isShownInViews, openInFullView, openItemMenu, statusLabel } from '../viewParts.ts'
import styles from './DeskDataViews.module.css'
import { relativeDay } from './relativeDay.ts'

export type DataLayout = 'list' | 'table' | 'gallery' | 'compact'
interface Props {
  taskId: string
  widgets: readonly Widget[]
  layout: DataLayout
}

export function DeskDataViews({ taskId, widgets, layout }: Props) {
  const objects = useMemo(() => widgets.filter(isShownInViews).sort((a, b) => b.updatedAt - a.updatedAt), [widgets])
  const [scroller, setScroller] = useState<HTMLElement | null>(null)
  const { label, icon } = viewEntryOf(layout)
  return (
    <section className={styles.view} data-desk-view-host data-desk-view={layout} data-desk-id={taskId} aria-label={`${label} of this desk`}>
      <header className={styles.header}>
        <SymbolIcon name={icon} size={18} />
        <h2>{label}</h2>
        <span>
          {objects.length} {objects.length === 1 ? 'object' : 'objects'}
        </span>
        <DeskActionBar deskId={taskId} />
      </header>
      <div ref={setScroller} className={styles.scroller} tabIndex={objects.length ? undefined : 0}>
        {objects.length ? (
          <Objects objects={objects} layout={layout} scroller={scroller} />
        ) : (
          <p className={styles.empty}>This desk has no objects yet. Add one on the canvas and it shows up here.</p>
        )}
      </div>
    </section>
  )
}

interface ObjectsProps {
  objects: readonly Widget[]
  layout: DataLayout
  scroller: HTMLElement | null
}

function Objects({ objects, layout, scroller }: ObjectsProps) {
  if (layout === 'compact') return <Pills objects={objects} />
  if (layout === 'gallery') return <Gallery objects={objects} scroller={scroller} />
  if (layout === 'table') return <AsTable objects={objects} scroller={scroller} />
  return (
    <Virtual count={objects.length} size={52} scroller={scroller}>
      {(index) => {
        const widget = objects[index]
        return widget && <ListRow widget={widget} />
      }}
    </Virtual>
  )
}

const of = (widget: Widget) => ({
  title: widgetDisplayTitle(widget),
  kind: findWidgetKind(widget.kind),
  label: findWidgetKind(widget.kind)?.label ?? widget.kind,
})
const KindIcon = ({ widget, size = 18 }: { widget: Widget; size?: number }) => {
  const kind = findWidgetKind(widget.kind)
  return <SymbolIcon name={kind?.icon ?? 'widgets'} size={size} style={toneStyle(kind?.tone)} />
}
const choosing = (widget: Widget) => ({
  onClick: () => openInFullView(widget),
  onContextMenu: (event: React.MouseEvent) => openItemMenu(event, widget),
})

interface VirtualProps {
  count: number
  size: number
  scroller: HTMLElement | null
  children: (index: number) => ReactNode
}

/** Rows of one height, of which only those near the view are drawn. */
function Virtual({ count, size, scroller, children }: VirtualProps) {
  const rows = useVirtualizer({ count, getScrollElement: () => scroller, estimateSize: () => size, overscan: 8 })
  return (
    <div className={styles.rows} style={{ height: rows.getTotalSize() }}>
      {rows.getVirtualItems().map(({ key, index, start }) => (
        <div key={key} style={{ transform: `translateY(${start}px)`, height: size }}>
          {children(index)}
        </div>
      ))}
    </div>
  )
}

const ListRow = memo(function ListRow({ widget }: { widget: Widget }) {
  const { title, label } = of(widget)
  return (
    <button type="button" className={styles.row} data-testid={`desk-object-${widget.id}`} {...choosing(widget)}>
      <KindIcon widget={widget} />
      <span className={styles.words}>
        <strong>{title}</strong>
        {label !== title && <small>{label}</small>}
      </span>
      {widget.status && <Chip>{statusLabel(widget.status)}</Chip>}
      <time>{relativeDay(widget.updatedAt)}</time>
    </button>
  )
})

const Pill = memo(function Pill({ widget }: { widget: Widget }) {
  const { title, label } = of(widget)
  return (
    <li>
      <button type="button" className={styles.pill} data-tip={label} {...choosing(widget)}>
        <KindIcon widget={widget} size={16} />
        <span>{title}</span>
      </button>
    </li>
  )
})

const AT_ONCE = 150

/** Those in sight at once, the rest over the next frames. */
function Pills({ objects }: { objects: readonly Widget[] }) {
  const [count, setCount] = useState(AT_ONCE)
  useEffect(() => {
    if (count >= objects.length) return
    const frame = requestAnimationFrame(() => setCount(count + AT_ONCE))
    return () => cancelAnimationFrame(frame)
  }, [count, objects.length])
  return (
    <ul className={styles.pills}>
      {objects.slice(0, count).map((widget) => (
        <Pill key={widget.id} widget={widget} />
      ))}
    </ul>
  )
}

const ROW = 37

function AsTable({ objects, scroller }: Omit<ObjectsProps, 'layout'>) {
  const rows = useVirtualizer({ count: objects.length, getScrollElement: () => scroller, estimateSize: () => ROW, overscan: 12 })
  const shown = rows.getVirtualItems()
  const above = shown[0]?.start ?? 0
  const below = rows.getTotalSize() - (shown.at(-1)?.end ?? 0)
  const room = (height: number) =>
    height > 0 && (
      <tr data-room>
        <td colSpan={4} className={styles.room} style={{ height }} />
      </tr>
    )
  return (
    <Table className={styles.table} aria-rowcount={objects.length + 1}>
      <thead>
        <tr>
          <th>Name</th>
          <th>Type</th>
          <th>Status</th>
          <th>Updated</th>
        </tr>
      </thead>
      <tbody>
        {room(above)}
        {shown.map(({ index }) => {
          const widget = objects[index]
          return widget && <TableRow key={widget.id} widget={widget} index={index} />
        })}
        {room(below)}
      </tbody>
    </Table>
  )
}

const TableRow = memo(function TableRow({ widget, index }: { widget: Widget; index: number }) {
  const { title, label } = of(widget)
  const { onClick, onContextMenu } = choosing(widget)
  return (
    <tr aria-rowindex={index + 2} data-testid={`desk-object-${widget.id}`} onClick={onClick} onContextMenu={onContextMenu}>
      <td>
        <button type="button" className={styles.name}>
          <KindIcon widget={widget} size={16} />
          <span>{title}</span>
        </button>
      </td>
      <td>{label}</td>
      <td>{widget.status ? statusLabel(widget.status) : '—'}</td>
      <td>{relativeDay(widget.updatedAt)}</td>
    </tr>
  )
})

const TILE = 180
const GAP = 12
const columnsFor = (width: number) => (width >= 1100 ? 4 : width >= 760 ? 3 : 2)

function Gallery({ objects, scroller }: Omit<ObjectsProps, 'layout'>) {
  const grid = useRef<HTMLDivElement>(null)
  const [columns, setColumns] = useState(3)
  useLayoutEffect(() => {
    if (!scroller) return
    const observer = new ResizeObserver(() => setColumns(columnsFor(scroller.clientWidth)))
    observer.observe(scroller)
    return () => observer.disconnect()
  }, [scroller])
  const onKeyDown = (event: KeyboardEvent) => {
    const by = { ArrowLeft: -1, ArrowRight: 1, ArrowUp: -columns, ArrowDown: columns }[event.key]
    const tiles = [...(grid.current?.querySelectorAll('button') ?? [])]
    const next = by && tiles[tiles.indexOf(event.target as HTMLButtonElement) + by]
    if (!next) return
    event.preventDefault()
    next.focus()
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the arrow keys step through the buttons inside
    <div ref={grid} onKeyDown={onKeyDown}>
      <Virtual count={Math.ceil(objects.length / columns)} size={TILE + GAP} scroller={scroller}>
        {(row) => (
          <div className={styles.tiles} style={{ gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))` }}>
            {objects.slice(row * columns, (row + 1) * columns).map((widget) => (
              <Tile key={widget.id} widget={widget} />
            ))}
          </div>
        )}
      </Virtual>
    </div>
  )
}

const Tile = memo(function Tile({ widget }: { widget: Widget }) {
  const { title, label } = of(widget)
  return (
    <div className={styles.tile}>
      <div
        className={styles.preview}
        inert
        data-widget-kind={widget.kind}
        style={widget.color ? ({ '--paper': widget.color } as object) : undefined}
      >
        <RestContent widget={widget} />
      </div>
      <button type="button" data-testid={`desk-object-${widget.id}`} {...choosing(widget)}>
        <KindIcon widget={widget} />
        <span className={styles.words}>
          <strong>{title}</strong>
          {label !== title && <small>{label}</small>}
        </span>
      </button>
    </div>
  )
})
