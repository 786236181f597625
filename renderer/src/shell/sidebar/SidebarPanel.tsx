// What the sidebar shows: the workspace at its top, then all the places; collapsed, the most used ones as a rail of icons.
import { memo, useEffect, useRef } from 'react'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { keepFocus } from '../../lib/kit/keepFocus.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { MainSidebar } from './MainSidebar.tsx'
import styles from './SidebarPanel.module.css'
import { SidebarRail } from './SidebarRail.tsx'
import { WorkspaceSwitcher } from './WorkspaceSwitcher.tsx'

/** In a low window the place one has come to may lie below the edge, and nothing would tell where one is. */
function useCurrentInSight(collapsed: boolean) {
  const list = useRef<HTMLDivElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: each look of the sidebar is a list of its own
  useEffect(() => {
    let frame = 0
    const show = () => {
      cancelAnimationFrame(frame)
      frame = requestAnimationFrame(() => list.current?.querySelector('[aria-current="page"]')?.scrollIntoView?.({ block: 'nearest' }))
    }
    show()
    const stop = useViewStore.subscribe(({ view }, before) => view !== before.view && show())
    return () => {
      cancelAnimationFrame(frame)
      stop()
    }
  }, [collapsed])
  return list
}

/** Drawn once, not for every step of its width. */
export const SidebarPanel = memo(function SidebarPanel({ collapsed, onToggle }: { collapsed: boolean; onToggle: () => void }) {
  const list = useCurrentInSight(collapsed)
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
          onMouseDown={keepFocus}
          onClick={onToggle}
        />
      </div>
      {/* Each look scrolls for itself. */}
      <div key={String(collapsed)} ref={list} className={styles.scroll} data-tip-side={collapsed ? 'right' : undefined}>
        {collapsed ? <SidebarRail /> : <MainSidebar />}
      </div>
    </div>
  )
})
