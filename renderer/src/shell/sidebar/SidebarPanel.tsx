// What the sidebar shows: the workspace at its top, then all the places; collapsed, the most used ones as a rail of icons.
import { memo } from 'react'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { MainSidebar } from './MainSidebar.tsx'
import styles from './SidebarPanel.module.css'
import { SidebarRail } from './SidebarRail.tsx'
import { WorkspaceSwitcher } from './WorkspaceSwitcher.tsx'

/** Drawn once, not for every step of its width. */
export const SidebarPanel = memo(function SidebarPanel({ collapsed, onToggle }: { collapsed: boolean; onToggle: () => void }) {
  return (
    <div
      className={collapsed ? styles.rail : styles.panel}
      // The desk looks for these to know what of it is covered.
      data-testid={collapsed ? 'desk-sidebar-collapsed' : 'desk-sidebar'}
    >
      <div className={styles.head}>
        <WorkspaceSwitcher rail={collapsed} />
        <IconButton
          className={styles.fold}
          icon={collapsed ? 'left_panel_open' : 'left_panel_close'}
          label={collapsed ? 'Show the whole sidebar' : 'Collapse the sidebar'}
          aria-expanded={!collapsed}
          onClick={onToggle}
        />
      </div>
      {/* Each look scrolls for itself. */}
      <div key={String(collapsed)} className={styles.scroll} data-tip-side={collapsed ? 'right' : undefined}>
        {collapsed ? <SidebarRail /> : <MainSidebar />}
      </div>
    </div>
  )
})
