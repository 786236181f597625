// The collapsed sidebar: the places people go most, as icons.
import type { NavSection } from '../../lib/catalogue/navSections.ts'
import { solidIcon } from '../../lib/icons/solidIcon.ts'
import { useFilesPanelStore } from '../../lib/stores/filesPanel.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { RailIconButton } from './NavItems.tsx'
import { openApp } from './openApp.ts'
import { documentApps, firstPlaces, placesOf, toolApps } from './places.ts'
import styles from './SidebarRail.module.css'
import { RailWidgetButtons } from './SideMenuWidgetLists.tsx'

const daily = ['mail', 'calendar', 'chat', 'files']

export function SidebarRail() {
  const view = useViewStore((state) => state.view)
  const filesBeside = useFilesPanelStore(({ open, mode }) => open && mode === 'beside')
  const app = ({ key, icon, label, tone }: NavSection) => (
    <RailIconButton
      key={key}
      {...{ icon: solidIcon(icon), label, tone }}
      active={(view.kind === 'office' && view.app === key) || (key === 'files' && filesBeside)}
      onClick={() => openApp(key)}
    />
  )
  return (
    <div className={styles.rail}>
      {[...firstPlaces, ...placesOf('ombridesk')].map(({ key, icon, label, tone, isActive, go }) => (
        <RailIconButton key={key} {...{ icon, label, tone }} active={isActive(view)} onClick={go} />
      ))}
      <hr />
      {documentApps().map(app)}
      <hr />
      {toolApps()
        .filter(({ key }) => daily.includes(key))
        .map(app)}
      <hr />
      <RailWidgetButtons />
    </div>
  )
}
