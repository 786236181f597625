// The collapsed sidebar: the places people go most, as icons.
import type { NavSection } from '../../lib/catalogue/navSections.ts'
import { solidIcon } from '../../lib/icons/solidIcon.ts'
import { useFilesPanelStore } from '../../lib/stores/filesPanel.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { RailIconButton } from './NavItems.tsx'
import { openApp } from './openApp.ts'
import { documentApps, firstPlaces, lastPlaces, placesOf, toolApps, useIsAppShown } from './places.ts'
import styles from './SidebarRail.module.css'
import { RailWidgetButtons } from './SideMenuWidgetLists.tsx'

const daily = ['mail', 'calendar', 'chat', 'files']

export function SidebarRail() {
  const view = useViewStore((state) => state.view)
  const isShown = useIsAppShown()
  const filesBeside = useFilesPanelStore(({ open, mode }) => open && mode === 'beside')
  const app = (section: NavSection) => (
    <RailIconButton
      key={section.key}
      icon={solidIcon(section.icon)}
      label={section.label}
      active={isShown(section) || (section.key === 'files' && filesBeside)}
      onClick={() => openApp(section.key)}
    />
  )
  return (
    <div className={styles.rail}>
      <div className={styles.places} data-lasting>
        {[...firstPlaces, ...placesOf('ombridesk'), ...lastPlaces].map(({ key, icon, label, isActive, go }) => (
          <RailIconButton key={key} {...{ icon, label }} active={isActive(view)} onClick={go} />
        ))}
        <hr />
        {documentApps().map(app)}
        <hr />
        {toolApps()
          .filter(({ key }) => daily.includes(key))
          .map(app)}
      </div>
      <hr />
      <RailWidgetButtons />
    </div>
  )
}
