// The column at the left edge: as wide as the user likes, or a narrow rail. It tells a desk that runs on behind it how much it covers.
import { type KeyboardEvent, useLayoutEffect, useRef } from 'react'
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
  useDockInset(dock, fullBleed, resizing)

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
      data-resizing={resizing || undefined}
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

/** Everything on the desk takes its styles anew from this number: too much for each frame of a drag, so it waits until the pointer rests. */
const REST = 100

function useDockInset(dock: React.RefObject<HTMLElement | null>, fullBleed: boolean, resizing: boolean) {
  const reserved = useFilesPanelStore(reservedFilesWidth)
  const isDragged = useRef(resizing)
  isDragged.current = resizing
  // Before the picture: what lies beside the sidebar would first be drawn below it.
  useLayoutEffect(() => {
    const own = dock.current
    if (!own || !fullBleed) return
    const measure = () => publishDockInset(Math.round(toStyleLength(own.getBoundingClientRect().width)) + reserved)
    measure()
    let rest: ReturnType<typeof setTimeout> | undefined
    const observer = new ResizeObserver(() => {
      clearTimeout(rest)
      if (isDragged.current) rest = setTimeout(measure, REST)
      else measure()
    })
    observer.observe(own)
    // The zoom of the interface changes no length in styles, so only this tells of it.
    addEventListener('resize', measure)
    return () => {
      clearTimeout(rest)
      observer.disconnect()
      removeEventListener('resize', measure)
      publishDockInset(0)
    }
  }, [dock, fullBleed, reserved])
}
