// The applications as tiles: those that make documents, then the tools.
import type { DragEvent, MouseEvent } from 'react'
import type { NavSection } from '../../lib/catalogue/navSections.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { solidIcon } from '../../lib/icons/solidIcon.ts'
import { toneStyle } from '../../lib/kit/tones.ts'
import { openMenu } from '../../lib/menu/openMenu.ts'
import { useAppBadge } from '../../lib/services/appBadges.ts'
import { useFilesPanelStore } from '../../lib/stores/filesPanel.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { WIDGET_KIND_DRAG_TYPE } from '../../lib/widgetKinds.ts'
import styles from './AppsArea.module.css'
import { navAppMenuItems } from './appMenu.ts'
import { NavTile, NavTiles } from './NavTile.tsx'
import { openApp } from './openApp.ts'
import { documentApps, isAppShown, toolApps } from './places.ts'

export function AppsArea() {
  return (
    <>
      <Apps title="OmbrixApps" apps={documentApps()} />
      <Apps title="Tools" apps={toolApps()} />
    </>
  )
}

function Apps({ title, apps }: { title: string; apps: readonly NavSection[] }) {
  return (
    <>
      <p className={styles.group} data-lasting>
        {title}
      </p>
      <NavTiles className={styles.tiles} lasting>
        {apps.map((app) => (
          <AppTile key={app.key} app={app} />
        ))}
      </NavTiles>
    </>
  )
}

function AppTile({ app }: { app: NavSection }) {
  const { key, label, icon, tone, widgetKinds } = app
  const shown = useViewStore(({ view }) => isAppShown(view, app))
  const beside = useFilesPanelStore(({ open, mode }) => key === 'files' && open && mode === 'beside')
  const active = shown || beside
  const open = () => openApp(key)
  const waiting = useAppBadge(key)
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
      badge={waiting}
      unit="messages"
      onClick={open}
      onContextMenu={onContextMenu}
      onDragStart={kind ? onDragStart : undefined}
    >
      <SymbolIcon name={solidIcon(icon)} size={20} style={active ? undefined : toneStyle(tone)} />
    </NavTile>
  )
}
