// The applications as tiles: those that make documents, then the tools.
import type { DragEvent, MouseEvent } from 'react'
import { MENU } from '../../../../shared/commands.ts'
import type { NavSection } from '../../lib/catalogue/navSections.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { SectionLabel } from '../../lib/kit/SectionLabel.tsx'
import { toneStyle } from '../../lib/kit/tones.ts'
import { composeMenuGroups, type MenuAction } from '../../lib/menu/items.ts'
import { openMenu } from '../../lib/menu/openMenu.ts'
import { addToOpenDesk, openDeskId } from '../../lib/services/openDesk.ts'
import { useFilesPanelStore } from '../../lib/stores/filesPanel.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { WIDGET_KIND_DRAG_TYPE } from '../../lib/widgetKinds.ts'
import { NavTile, NavTiles } from './NavTile.tsx'
import { documentApps, toolApps } from './places.ts'
import styles from './AppsArea.module.css'
import { solidIcon } from './solidIcon.ts'

export function AppsArea() {
  return (
    <>
      <Apps title="OmbrixApps" apps={documentApps} />
      <Apps title="Tools" apps={toolApps} />
    </>
  )
}

function Apps({ title, apps }: { title: string; apps: readonly NavSection[] }) {
  return (
    <>
      <SectionLabel>{title}</SectionLabel>
      <NavTiles className={styles.tiles}>
        {apps.map((app) => (
          <AppTile key={app.key} app={app} />
        ))}
      </NavTiles>
    </>
  )
}

function AppTile({ app }: { app: NavSection }) {
  const { key, label, icon, tone, widgetKinds } = app
  const shown = useViewStore(({ view }) => view.kind === 'office' && view.app === key)
  const beside = useFilesPanelStore(({ open, mode }) => key === 'files' && open && mode === 'beside')
  const active = shown || beside
  const open = () => (key === 'files' ? useFilesPanelStore.getState().toggleBeside() : useViewStore.getState().goOffice(key))
  const kind = widgetKinds?.[0]
  const onDragStart = (event: DragEvent) => {
    if (kind) event.dataTransfer.setData(WIDGET_KIND_DRAG_TYPE, kind)
    event.dataTransfer.effectAllowed = 'copy'
  }
  const onContextMenu = (event: MouseEvent) => {
    event.preventDefault()
    openMenu(event, navAppMenuItems(app, open), { label })
  }
  return (
    <NavTile
      label={label}
      short={label.replace(/^Ombrix/, '')}
      active={active}
      onClick={open}
      onContextMenu={onContextMenu}
      onDragStart={kind ? onDragStart : undefined}
    >
      <SymbolIcon name={solidIcon(icon)} size={20} style={active ? undefined : toneStyle(tone)} />
    </NavTile>
  )
}

export function navAppMenuItems({ key, widgetKinds }: NavSection, open: () => void) {
  const { openBeside, openFloating } = useFilesPanelStore.getState()
  const ways: MenuAction[] =
    key === 'files'
      ? [
          { label: 'Open beside', icon: 'dock_to_right', onClick: openBeside },
          { label: 'Open floating', icon: 'picture_in_picture_alt', onClick: openFloating },
          { label: 'Open full screen', icon: 'open_in_full', onClick: () => useViewStore.getState().goOffice('files') },
        ]
      : [{ label: MENU.open.label, icon: 'open_in_new', onClick: open }]
  const kind = widgetKinds?.[0]
  return composeMenuGroups({ object: kind ? [...ways, addToDeskItem(() => addToOpenDesk(kind))] : ways })
}

export function addToDeskItem(add: () => unknown): MenuAction {
  const disabled = !openDeskId()
  return { label: MENU.addToThisDesk.label, icon: 'add_to_queue', onClick: add, disabled, ...(disabled && { hint: 'Open a desk first' }) }
}
