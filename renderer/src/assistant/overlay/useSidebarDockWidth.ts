import { useEffect, useState } from 'react'
import { useViewStore } from '../../lib/view/viewStore.ts'

/** How much of the window's left the sidebar takes, in style lengths. */
export function useSidebarDockWidth(active: boolean): number {
  const [width, setWidth] = useState(0)
  const kind = useViewStore((state) => state.view.kind)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another screen may have another sidebar
  useEffect(() => {
    const dock = active ? document.querySelector<HTMLElement>('[data-testid="sidebar-dock"]') : null
    const measure = () => setWidth(Math.round(dock?.offsetWidth ?? 0))
    measure()
    if (!dock) return
    const observer = new ResizeObserver(measure)
    observer.observe(dock)
    return () => observer.disconnect()
  }, [active, kind])
  return width
}
