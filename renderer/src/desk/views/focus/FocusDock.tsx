// The dock of the focus view: a tile for each group and each widget outside the groups, then those that add something.
import { type KeyboardEvent, type MouseEvent, memo, type PointerEvent, type ReactNode, useEffect, useLayoutEffect, useRef } from 'react'
import { shortcutLabel } from '../../../../../shared/commands.ts'
import type { FocusPaneRecord, PaneSource } from '../../../../../shared/records/focus.ts'
import type { Widget } from '../../../../../shared/records/widget.ts'
import { api } from '../../../lib/api/index.ts'
import { SymbolIcon } from '../../../lib/icons/SymbolIcon.tsx'
import { join } from '../../../lib/kit/join.ts'
import { moveFocus } from '../../../lib/kit/moveFocus.ts'
import { toneStyle } from '../../../lib/kit/tones.ts'
import { widgetById } from '../../../lib/stores/widgets.ts'
import { findWidgetKind } from '../../../lib/widgetKinds.ts'
import { WidgetKindPreview } from '../../../lib/widgetPreview/WidgetKindPreview.tsx'
import { frameMenuHooks } from '../../frame/frameMenu.ts'
import { buildWidgetMenuContext, type DeskAction } from '../../menus/actions.ts'
import { showDeskMenu } from '../../menus/openMenu.ts'
import styles from './FocusDock.module.css'
import { dockTiles, type FocusGroup } from './focusStore.ts'
import { CHROME, describeCluster, describeSource, widgetLabel } from './labels.ts'
import { clusterGridTemplate } from './layout.ts'
import { useDragTools } from './paneDrag.tsx'

export type ChromeTab = keyof typeof CHROME

/** What a tile does when it is chosen; `beside`: next to what is open instead of in its place. */
type Choose = (beside: boolean) => void

interface TileProps {
  label: string
  tip?: string
  name?: string
  active: boolean
  kind: 'group' | 'widget' | 'chrome'
  onChoose: Choose
  onPointerDown?: (event: PointerEvent<HTMLElement>) => void
  onContextMenu?: (event: MouseEvent<HTMLElement>) => void
  children: ReactNode
}

const Tile = ({ label, tip = label, name = label, active, kind, onChoose, onPointerDown, onContextMenu, children }: TileProps) => (
  <button
    type="button"
    className={join(styles.tile, styles[kind], active && styles.active)}
    aria-label={name}
    aria-current={active || undefined}
    data-tip={tip}
    data-focus-tile={kind}
    // Of the whole row, which the arrow keys walk through.
    tabIndex={active ? 0 : -1}
    onPointerDown={onPointerDown}
    onContextMenu={onContextMenu}
    onClick={(event) => onChoose(event.shiftKey)}
  >
    {children}
  </button>
)

/** The widget at a fixed size, scaled to the tile: its words stay the same picture whatever size it has on the desk. */
const Miniature = memo(function Miniature({ widget }: { widget: Widget }) {
  return (
    <span className={styles.miniature}>
      <span>
        <WidgetKindPreview widget={widget} />
      </span>
    </span>
  )
})

export function ClusterPaneThumb({ pane: { source }, widgets }: { pane: FocusPaneRecord; widgets: readonly Widget[] }) {
  const widget = source.type === 'widget' ? widgets.find(({ id }) => id === source.widgetId) : undefined
  if (widget) return <Miniature widget={widget} />
  const icon = source.type === 'widget' ? 'remove' : describeSource(source, widgets).icon
  return <SymbolIcon name={icon} size={16} />
}

interface ClusterTileProps {
  group: FocusGroup
  widgets: readonly Widget[]
  active: boolean
  onOpen: () => void
}

export function ClusterDockTile({ group, widgets, active, onOpen }: ClusterTileProps) {
  const description = describeCluster(group, widgets)
  const { columns, rows, areas, cells } = clusterGridTemplate(group.shape, group.ratios)
  const name = `Open group of ${group.panes.length} — ${description}${active ? ' (open)' : ''}`
  return (
    <Tile label={description} name={name} active={active} kind="group" onChoose={onOpen}>
      <span className={styles.panes} style={{ gridTemplateColumns: columns, gridTemplateRows: rows, gridTemplateAreas: areas }}>
        {group.panes.map((pane) => (
          <span key={pane.id} className={styles.slot} style={{ gridArea: cells[pane.cell] }}>
            <span className={styles.pane}>
              <ClusterPaneThumb pane={pane} widgets={widgets} />
            </span>
          </span>
        ))}
      </span>
      <span className={styles.caption}>
        <SymbolIcon name="grid_view" size={14} />
        <span>{group.panes.length}</span>
      </span>
    </Tile>
  )
}

interface WidgetTileProps {
  widget: Widget
  active: boolean
  onPick: (widgetId: string) => void
  onAddBeside: (source: PaneSource) => void
}

const WidgetTile = memo(function WidgetTile({ widget, active, onPick, onAddBeside }: WidgetTileProps) {
  const { beginDrag } = useDragTools()
  const { id } = widget
  const kind = findWidgetKind(widget.kind)
  const label = widgetLabel(widget)
  const source: PaneSource = { type: 'widget', widgetId: id }
  const openMenu = (event: MouseEvent<HTMLElement>) => {
    event.preventDefault()
    event.stopPropagation()
    const latest = widgetById(id)
    if (!latest) return
    const contributions: DeskAction[] = [
      {
        id: 'focus/open',
        group: 'object',
        priority: -50,
        opens: true,
        icon: 'open_in_full',
        label: 'Show in full view',
        onSelect: () => onPick(id),
      },
      {
        id: 'focus/beside',
        group: 'object',
        priority: -49,
        fold: 5,
        icon: 'vertical_split',
        label: 'Show beside',
        shortcut: shortcutLabel(['shift', 'enter'], api.platform),
        onSelect: () => onAddBeside(source),
      },
    ]
    const { onMakeTask, onShare, onSaveAsSnippet } = frameMenuHooks(latest, null)
    showDeskMenu(buildWidgetMenuContext(latest, event, { contributions, frame: { onMakeTask, onShare, onSaveAsSnippet } }))
  }
  return (
    <Tile
      label={label}
      active={active}
      kind="widget"
      onChoose={(beside) => (beside ? onAddBeside(source) : onPick(id))}
      onPointerDown={(event) => beginDrag(event, source, label)}
      onContextMenu={openMenu}
    >
      <Miniature widget={widget} />
      <span className={styles.caption}>
        <SymbolIcon name={kind?.icon ?? 'apps'} size={14} style={toneStyle(kind?.tone)} />
        <span>{label}</span>
      </span>
    </Tile>
  )
})

const TIPS: Record<ChromeTab, string> = {
  add: 'Add — create or open a document',
  chat: 'AI Chat — your workspace assistant',
}

export interface FocusDockProps {
  widgets: readonly Widget[]
  activeWidgetId: string | null
  onPick: (widgetId: string) => void
  activeChromeTab: ChromeTab | null
  onPickChrome: (tab: ChromeTab) => void
  groups: readonly FocusGroup[]
  activeGroupId: string | null
  onOpenCluster: (group: FocusGroup) => void
  onAddBeside: (source: PaneSource) => void
}

export function FocusDock(props: FocusDockProps) {
  const { widgets, activeWidgetId, onPick, activeChromeTab, onPickChrome, groups, activeGroupId, onOpenCluster, onAddBeside } = props
  const { beginDrag } = useDragTools()
  const row = useRef<HTMLDivElement>(null)
  const { loose } = dockTiles(widgets, groups)
  const at = loose.findIndex(({ id }) => id === activeWidgetId)
  const caption = activeGroupId ? 'Group' : activeChromeTab ? CHROME[activeChromeTab].label : at >= 0 ? `${at + 1} / ${loose.length}` : '·'

  // biome-ignore lint/correctness/useExhaustiveDependencies: another tile has become the active one
  useLayoutEffect(() => {
    const own = row.current
    const tile = own?.querySelector<HTMLElement>('[aria-current]')
    if (own && tile) own.scrollTo?.({ left: Math.max(0, tile.offsetLeft - own.clientWidth / 2 + tile.offsetWidth / 2), behavior: 'smooth' })
  }, [activeWidgetId, activeChromeTab, activeGroupId])
  const isEmpty = !widgets.length
  // Listened to by hand: React's own wheel listener may not keep the browser from scrolling.
  useEffect(() => {
    const own = isEmpty ? null : row.current
    const onWheel = (event: WheelEvent) => {
      if (!own || Math.abs(event.deltaY) <= Math.abs(event.deltaX)) return
      event.preventDefault()
      own.scrollLeft += event.deltaY
    }
    own?.addEventListener('wheel', onWheel, { passive: false })
    return () => own?.removeEventListener('wheel', onWheel)
  }, [isEmpty])
  if (isEmpty) return null

  const onKeyDown = (event: KeyboardEvent<HTMLDivElement>) => moveFocus(event, 'button')
  return (
    <nav className={styles.dock} aria-label="Work widgets of this desk" data-testid="focus-dock">
      <p className={styles.place} aria-live="polite">
        {caption}
      </p>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the arrow keys step through the buttons inside */}
      <div ref={row} className={styles.row} onKeyDown={onKeyDown}>
        {groups.map((group) => (
          <ClusterDockTile
            key={group.id}
            group={group}
            widgets={widgets}
            active={group.id === activeGroupId}
            onOpen={() => onOpenCluster(group)}
          />
        ))}
        {loose.map((widget) => (
          <WidgetTile
            key={widget.id}
            widget={widget}
            active={!activeGroupId && !activeChromeTab && widget.id === activeWidgetId}
            onPick={onPick}
            onAddBeside={onAddBeside}
          />
        ))}
        <i className={styles.line} />
        {(['add', 'chat'] as const).map((tab) => (
          <Tile
            key={tab}
            label={CHROME[tab].label}
            tip={TIPS[tab]}
            active={!activeGroupId && activeChromeTab === tab}
            kind="chrome"
            onChoose={(beside) => (beside ? onAddBeside({ type: 'chrome', tab }) : onPickChrome(tab))}
            onPointerDown={(event) => beginDrag(event, { type: 'chrome', tab }, CHROME[tab].label)}
          >
            <SymbolIcon name={CHROME[tab].icon} size={22} />
            <span className={styles.caption}>
              <span>{CHROME[tab].label}</span>
            </span>
          </Tile>
        ))}
      </div>
    </nav>
  )
}
