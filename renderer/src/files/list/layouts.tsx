// biome-ignore-all lint/a11y/useSemanticElements: a table cannot hold rows that are placed by themselves
// biome-ignore-all lint/a11y/useFocusableInteractive: the grid around has the focus and names the entry it is on
// The two ways the Files screen shows a folder: a table with columns, and tiles in three sizes.
import { useEffect, useRef, useState } from 'react'
import type { FileEntry } from '../../../../shared/records/file.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { toStyleLength } from '../../lib/kit/place.ts'
import { openMenu } from '../../lib/menu/openMenu.ts'
import type { ViewMode } from '../store/browser.ts'
import { useFilesViewStore } from '../store/filesView.ts'
import { dateLabel, fileTypeLabel, isWidgetEntry, type SortKey, secondaryLine } from '../store/kinds.ts'
import { EntryArea, type EntryAreaProps } from './EntryArea.tsx'
import styles from './layouts.module.css'
import { EntryName, EntryPicture, isOverLimit, OverLimitBadge, PlacementLine } from './pieces.tsx'
import { useRowHeight } from './useRowHeight.ts'

export interface LayoutProps extends Omit<EntryAreaProps, 'label' | 'draw' | 'lineHeight' | 'head' | 'columns'> {
  renaming: string | null
  onRename: (entry: FileEntry) => void
  onName: (id: string, name: string) => unknown
  onRenamed: () => void
}

const COLUMNS: readonly [SortKey, string][] = [
  ['name', 'Name'],
  ['type', 'Type'],
  ['size', 'Size'],
  ['created', 'Date added'],
  ['modified', 'Date modified'],
]

function Heads() {
  const sortKey = useFilesViewStore((state) => state.sortKey)
  const sortDir = useFilesViewStore((state) => state.sortDir)
  const { setSort } = useFilesViewStore.getState()
  return (
    <div
      role="row"
      className={styles.heads}
      onContextMenu={(event) => {
        event.preventDefault()
        event.stopPropagation()
        openMenu(
          event,
          COLUMNS.map(([key, label]) => ({
            label: `Sort by ${label.toLowerCase()}`,
            checked: key === sortKey,
            onClick: () => setSort(key),
          })),
        )
      }}
    >
      {COLUMNS.map(([key, label]) => (
        <span key={key} role="columnheader" aria-sort={key !== sortKey ? 'none' : sortDir === 'asc' ? 'ascending' : 'descending'}>
          <button type="button" onClick={() => setSort(key)}>
            {label}
            {key === sortKey && <SymbolIcon name={sortDir === 'asc' ? 'arrow_upward' : 'arrow_downward'} size={14} />}
          </button>
        </span>
      ))}
    </div>
  )
}

export function EntryTable({ renaming, onName, onRenamed, ...area }: LayoutProps) {
  // Under the name of a work widget stands where it is.
  const lineHeight = Math.max(useRowHeight(), area.entries.some(isWidgetEntry) ? 42 : 0)
  const draw = (entry: FileEntry) => (
    <span className={styles.cells}>
      <span role="gridcell" className={styles.nameCell}>
        <EntryPicture entry={entry} iconSize={18} className={styles.rowPicture} />
        <span className={styles.words}>
          <EntryName entry={entry} renaming={renaming === entry.id} onRename={(name) => onName(entry.id, name)} onRenamed={onRenamed} />
          {entry.kind === 'doc' && isWidgetEntry(entry) && <PlacementLine entry={entry} />}
        </span>
      </span>
      <span role="gridcell">{fileTypeLabel(entry)}</span>
      <span role="gridcell" className={styles.figure}>
        {isOverLimit(entry) && <OverLimitBadge />}
        {entry.kind !== 'doc' && secondaryLine(entry)}
      </span>
      <span role="gridcell">{dateLabel(entry.createdAt)}</span>
      <span role="gridcell">{dateLabel(entry.updatedAt)}</span>
    </span>
  )
  return <EntryArea {...area} label="Entries" head={<Heads />} draw={draw} lineHeight={lineHeight} className={styles.table} />
}

const TILES: Record<Exclude<ViewMode, 'list'>, { width: number; picture: number; icon: number }> = {
  small: { width: 104, picture: 56, icon: 30 },
  large: { width: 152, picture: 92, icon: 44 },
  preview: { width: 220, picture: 150, icon: 64 },
}
/** Around the picture: the tile's edges and its name; and what a work widget says of its places. */
const TILE = { rest: 44, places: 18 }

export function EntryTiles({ renaming, onName, onRenamed, mode, ...area }: LayoutProps & { mode: Exclude<ViewMode, 'list'> }) {
  const { width, picture, icon } = TILES[mode]
  const line = picture + TILE.rest + (mode !== 'small' && area.entries.some(isWidgetEntry) ? TILE.places : 0)
  const frame = useRef<HTMLDivElement>(null)
  const [room, setRoom] = useState(0)
  useEffect(() => {
    const own = frame.current
    if (!own) return
    const observer = new ResizeObserver(() => setRoom(Math.round(toStyleLength(own.getBoundingClientRect().width))))
    observer.observe(own)
    return () => observer.disconnect()
  }, [])
  const columns = Math.max(2, Math.floor((room - 24) / (width + 12)))
  const draw = (entry: FileEntry) => (
    <span className={styles.tile}>
      <span className={styles.tilePicture} style={{ height: picture }}>
        <EntryPicture entry={entry} iconSize={icon} pictured={mode !== 'small'} className={styles.fill} />
      </span>
      <EntryName entry={entry} renaming={renaming === entry.id} onRename={(name) => onName(entry.id, name)} onRenamed={onRenamed} />
      {mode !== 'small' && entry.kind === 'doc' && isWidgetEntry(entry) && <PlacementLine entry={entry} />}
    </span>
  )
  return (
    <div ref={frame} className={styles.frame}>
      {room > 0 && <EntryArea {...area} label="Entries" columns={columns} draw={draw} lineHeight={line} className={styles.tiles} />}
    </div>
  )
}
