// The column at the left edge: as wide as the user likes, or a narrow rail. It tells a desk that runs on behind it how much it covers.
import { type KeyboardEvent, useEffect, useRef } from 'react'
import { join } from '../../lib/kit/join.ts'
import { toStyleLength } from '../../lib/kit/place.ts'
import { reservedFilesWidth, useFilesPanelStore } from '../../lib/stores/filesPanel.ts'
import { publishDockInset } from './dockInset.ts'
import styles from './SidebarDock.module.css'
import { SidebarPanel } from './SidebarPanel.tsx'
import { sidebarLimits, useSidebarWidth } from './useSidebarWidth.ts'

export interface SidebarDockProps {
  collapsed: boolean
  onToggle: () => void
  fullBleed?: boolean
}

const step = 16

export function SidebarDock({ collapsed, onToggle, fullBleed = false }: SidebarDockProps) {
  const dock = useRef<HTMLDivElement>(null)
  const { width, resizing, onResizeStart, nudge } = useSidebarWidth()
  useDockInset(dock, fullBleed)

  const onKeyDown = (event: KeyboardEvent) => {
    const delta = event.key === 'ArrowLeft' ? -step : event.key === 'ArrowRight' ? step : 0
    if (!delta || event.ctrlKey || event.metaKey || event.altKey) return
    event.preventDefault()
    nudge(delta)
  }
  return (
    <nav
      ref={dock}
      aria-label="Workspace"
      className={join(styles.dock, resizing && styles.resizing)}
      style={{ width: collapsed ? 'var(--rail)' : width }}
      data-testid="sidebar-dock"
    >
      <SidebarPanel collapsed={collapsed} onToggle={onToggle} />
      {!collapsed && (
        // biome-ignore lint/a11y/useSemanticElements: a rule cannot be dragged or focused
        <div
          role="separator"
          tabIndex={0}
          aria-orientation="vertical"
          aria-label="Resize the workspace panel"
          aria-valuenow={width}
          aria-valuemin={sidebarLimits.least}
          aria-valuemax={sidebarLimits.most}
          aria-valuetext={`${width} pixels wide`}
          data-tip={resizing ? undefined : 'Drag to resize the workspace panel'}
          className={styles.handle}
          onPointerDown={onResizeStart}
          onKeyDown={onKeyDown}
        />
      )}
    </nav>
  )
}

function useDockInset(dock: React.RefObject<HTMLElement | null>, fullBleed: boolean) {
  const reserved = useFilesPanelStore(reservedFilesWidth)
  useEffect(() => {
    const own = dock.current
    if (!own || !fullBleed) return
    const measure = () => publishDockInset(Math.round(toStyleLength(own.getBoundingClientRect().width)) + reserved)
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(own)
    // The zoom of the interface changes no length in styles, so only this tells of it.
    addEventListener('resize', measure)
    return () => {
      observer.disconnect()
      removeEventListener('resize', measure)
      publishDockInset(0)
    }
  }, [dock, fullBleed, reserved])
}
