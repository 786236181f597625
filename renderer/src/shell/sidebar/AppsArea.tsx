// The applications as tiles: those that make documents, then the tools.
import { type DragEvent, type MouseEvent, useState } from 'react'
import type { NavSection } from '../../lib/catalogue/navSections.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { solidIcon } from '../../lib/icons/solidIcon.ts'
import { toneStyle } from '../../lib/kit/tones.ts'
import { openMenu } from '../../lib/menu/openMenu.ts'
import { useAppBadge } from '../../lib/services/appBadges.ts'
import { readStored, writeStored } from '../../lib/storeKit/stored.ts'
import { useFilesPanelStore } from '../../lib/stores/filesPanel.ts'
import { WIDGET_KIND_DRAG_TYPE } from '../../lib/widgetKinds.ts'
import styles from './AppsArea.module.css'
import { navAppMenuItems } from './appMenu.ts'
import { NavTile, NavTiles } from './NavTile.tsx'
import { openApp } from './openApp.ts'
import { documentApps, toolApps, useIsAppShown } from './places.ts'

const allToolsKey = 'zv.sidebar.allTools'
/** With more of them the areas below would begin under the edge of a usual window. */
const FIRST_TOOLS = 6

export function AppsArea() {
  const [showsAll, setShowsAll] = useState(() => readStored(allToolsKey) === true)
  const turn = () => {
    setShowsAll(!showsAll)
    writeStored(allToolsKey, !showsAll)
  }
  return (
    <>
      <p className={styles.group} data-lasting>
        OmbrixApps
      </p>
      <Apps apps={documentApps()} />
      <div className={styles.group} data-lasting>
        <p>Tools</p>
        <button type="button" aria-expanded={showsAll} aria-label={showsAll ? 'Fewer tools' : 'All tools'} onClick={turn}>
          {showsAll ? 'Fewer' : 'All'}
        </button>
      </div>
      <Apps apps={showsAll ? toolApps() : toolApps().slice(0, FIRST_TOOLS)} />
    </>
  )
}

const Apps = ({ apps }: { apps: readonly NavSection[] }) => (
  <NavTiles className={styles.tiles} lasting>
    {apps.map((app) => (
      <AppTile key={app.key} app={app} />
    ))}
  </NavTiles>
)

function AppTile({ app }: { app: NavSection }) {
  const { key, label, icon, tone, widgetKinds } = app
  const shown = useIsAppShown()(app)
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
