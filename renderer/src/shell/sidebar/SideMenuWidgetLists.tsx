// The work widgets of the sidebar: a short list at hand, all others below it, and ways to bring one in from elsewhere.
import { type DragEvent, lazy, type MouseEvent, type ReactNode, useState } from 'react'
import { WIDGET_FILE_TYPES } from '../../../../shared/widgetFileTypes.ts'
import { importFileToDesk, openDeskDialog } from '../../desk/index.ts'
import { api } from '../../lib/api/index.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { join } from '../../lib/kit/join.ts'
import { keepFocus } from '../../lib/kit/keepFocus.ts'
import { LateDialog } from '../../lib/kit/LateDialog.tsx'
import { Row } from '../../lib/kit/Row.tsx'
import { toneStyle } from '../../lib/kit/tones.ts'
import { openMenu } from '../../lib/menu/openMenu.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { WIDGET_FILE_KIND_DRAG_TYPE } from '../../lib/services/dragTypes.ts'
import { useOpenDeskId } from '../../lib/services/openDesk.ts'
import { readStored, writeStored } from '../../lib/storeKit/stored.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { isKindReady } from '../../lib/widgetBodies.ts'
import { WIDGET_KIND_DRAG_TYPE, type WidgetKindEntry } from '../../lib/widgetKinds.ts'
import { RailIconButton } from './NavItems.tsx'
import { NavTile, NavTiles } from './NavTile.tsx'
import styles from './SideMenuWidgetLists.module.css'
import {
  chooseWidgetKind,
  type ListName,
  menuEntries,
  resolveWidgetMenuLists,
  useWidgetMenu,
  widgetKindMenuHint,
  widgetKindMenuItems,
} from './widgetMenu.ts'

const AddSeveralDialog = lazy(() => import('./AddSeveralDialog.tsx'))

const reorderType = 'application/x-zv-sidebar-widget'
const expandedKey = 'zv.sidebar.otherWidgets'

/** Kinds that cannot be used yet keep their place in the lists for the day when they can. */
function useLists() {
  const layout = useWidgetMenu((state) => state.layout)
  const { main, other } = resolveWidgetMenuLists(layout, menuEntries)
  const ready = (entries: readonly WidgetKindEntry[]) => entries.filter(({ kind }) => isKindReady(kind))
  return { main: ready(main), other: ready(other) }
}

export function SideMenuWidgetLists() {
  const { main, other } = useLists()
  const deskId = useOpenDeskId()
  const [adding, setAdding] = useState(false)
  const [expanded, setExpanded] = useState(() => readStored(expandedKey) === true)
  const turn = () => {
    setExpanded(!expanded)
    writeStored(expandedKey, !expanded)
  }
  return (
    <>
      <KindList name="main" entries={main}>
        Drag work widgets here from Other work widgets to keep them one click away.
      </KindList>
      <button
        type="button"
        className={styles.turn}
        aria-expanded={expanded}
        data-tip={`${expanded ? 'Collapse' : 'Expand'} Other work widgets`}
        onMouseDown={keepFocus}
        onClick={turn}
      >
        Other work widgets
        <span className={styles.count}>{other.length}</span>
        <SymbolIcon name={expanded ? 'expand_less' : 'expand_more'} size={16} />
      </button>
      {expanded && (
        <KindList name="other" entries={other}>
          Every work widget is in the main list. Right-click one to move it here.
        </KindList>
      )}
      <p className={styles.group}>Bring in</p>
      <ul className={styles.rows}>
        <BringInButton
          icon="upload_file"
          label="Import work widget file…"
          title="Open a .ombrix-table, .ombrix-tasks, .ombrix-doc … file exported from Ombrix"
          onClick={importWidgetFile}
        />
        {deskId && (
          <>
            <BringInButton
              icon="library_add"
              label="Add several to this desk…"
              title="Choose work widgets and put them side by side"
              onClick={() => setAdding(true)}
            />
            <BringInButton
              icon="description"
              label="Import file to this desk…"
              title=".txt / .md become a note, .csv / .json a table"
              onClick={() => void importFileToDesk()}
            />
            <BringInButton
              icon="link"
              label="Bring a synced work widget…"
              title="Put a linked copy of a work widget from another desk on this one"
              onClick={() => openDeskDialog('synced-copy', deskId)}
            />
          </>
        )}
      </ul>
      {adding && (
        <LateDialog>
          <AddSeveralDialog onClose={() => setAdding(false)} />
        </LateDialog>
      )}
    </>
  )
}

async function importWidgetFile() {
  const answer = await api.widgetFiles.import({}).catch((error: unknown) => ({ ok: false as const, error: String(error) }))
  if (answer.ok) return useViewStore.getState().goDocument('document' in answer ? answer.document.id : answer.file.id)
  if (!('canceled' in answer)) showNotice({ text: answer.error || 'Import failed.', icon: 'error' })
}

export interface BringInButtonProps {
  icon: string
  label: string
  title: string
  onClick: () => void
}
export const BringInButton = ({ title, ...row }: BringInButtonProps) => (
  <li>
    <Row {...row} data-tip={title} />
  </li>
)

function KindList({ name, entries, children }: { name: ListName; entries: readonly WidgetKindEntry[]; children: ReactNode }) {
  const move = useWidgetMenu((state) => state.move)
  const [target, setTarget] = useState(false)
  const onDragOver = (event: DragEvent) => {
    if (!event.dataTransfer.types.includes(reorderType)) return
    event.preventDefault()
    event.dataTransfer.dropEffect = 'move'
    setTarget(true)
  }
  const onDrop = (event: DragEvent) => {
    setTarget(false)
    const kind = event.dataTransfer.getData(reorderType)
    if (!kind) return
    event.preventDefault()
    const before = event.target instanceof Element ? event.target.closest('[data-kind]')?.getAttribute('data-kind') : null
    move(kind, name, before ?? undefined)
  }
  const onDragLeave = (event: DragEvent) => {
    if (!event.currentTarget.contains(event.relatedTarget as Node | null)) setTarget(false)
  }
  return (
    <div className={join(styles.list, target && styles.target)} {...{ onDragOver, onDrop, onDragLeave }}>
      {entries.length === 0 && <p className={styles.none}>{children}</p>}
      <NavTiles>
        {entries.map((entry) => (
          <KindTile key={entry.kind} entry={entry} list={name} />
        ))}
      </NavTiles>
    </div>
  )
}

const showMenu = (event: MouseEvent, entry: WidgetKindEntry, list: ListName) => {
  event.preventDefault()
  openMenu(event, widgetKindMenuItems(entry, list, useWidgetMenu.getState().move), { label: entry.label })
}

function dragKind({ dataTransfer }: DragEvent, { kind }: WidgetKindEntry) {
  dataTransfer.setData(WIDGET_FILE_TYPES.has(kind) ? WIDGET_FILE_KIND_DRAG_TYPE : WIDGET_KIND_DRAG_TYPE, kind)
  dataTransfer.effectAllowed = 'copyMove'
}

function KindTile({ entry, list }: { entry: WidgetKindEntry; list: ListName }) {
  const { kind, label, icon, tone } = entry
  return (
    <NavTile
      kind={kind}
      label={label}
      hint={widgetKindMenuHint(entry)}
      active={false}
      onClick={() => void chooseWidgetKind(entry)}
      onContextMenu={(event) => showMenu(event, entry, list)}
      onDragStart={(event) => {
        event.dataTransfer.setData(reorderType, kind)
        dragKind(event, entry)
      }}
    >
      <SymbolIcon name={icon} size={20} style={toneStyle(tone)} />
    </NavTile>
  )
}

/** The same for the collapsed sidebar. */
export function RailWidgetButtons() {
  const { main, other } = useLists()
  const [more, setMore] = useState(false)
  const button = (list: ListName) => (entry: WidgetKindEntry) => (
    <RailIconButton
      key={entry.kind}
      icon={entry.icon}
      label={entry.label}
      active={false}
      onClick={() => void chooseWidgetKind(entry)}
      draggable
      onDragStart={(event) => dragKind(event, entry)}
      onContextMenu={(event) => showMenu(event, entry, list)}
    />
  )
  return (
    <>
      {main.map(button('main'))}
      <IconButton
        className={styles.more}
        icon={more ? 'expand_less' : 'more_horiz'}
        label={more ? 'Hide other work widgets' : 'Other work widgets'}
        aria-expanded={more}
        onMouseDown={keepFocus}
        onClick={() => setMore(!more)}
      />
      {more && other.map(button('other'))}
    </>
  )
}
