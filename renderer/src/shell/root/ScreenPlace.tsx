// Draws the screen of the current view. The old one stays until the next has loaded, so that nothing flickers between them.
import { Activity, Suspense, useDeferredValue, useEffect } from 'react'
import { ErrorBoundary } from '../../lib/error/ErrorBoundary.tsx'
import { hasDeskPages } from '../../lib/guests/deskLayer.ts'
import { Skeleton } from '../../lib/kit/Skeleton.tsx'
import { useViewStore } from '../../lib/view/viewStore.ts'
import type { View } from '../../lib/view/views.ts'
import { tellScreenShown } from './firstScreen.ts'
import { tellNextScreenShown } from './nextScreen.ts'
import { screens } from './registry.ts'
import styles from './ScreenPlace.module.css'
import { screenOf } from './screenOf.ts'

// These read their parameter from the store, or draw the active desk.
const readsStore = new Set(['project-dashboard', 'task', 'attention', 'mail', 'knowledge'])

export function renderView(view: View) {
  const screen = screenOf(view)
  if (!screen) return null
  const { kind, ...parameters } = view
  const Component = screen.component
  return <Component key={kind} {...(readsStore.has(kind) ? {} : parameters)} />
}

export function ScreenPlace() {
  const wanted = useViewStore((state) => state.view)
  const view = useDeferredValue(wanted)
  const isDesk = view.kind === 'task'
  useEffect(warmScreens, [])
  // Also for whoever goes back before the next one was drawn.
  useEffect(() => {
    if (view === wanted) tellNextScreenShown()
  }, [view, wanted])
  return (
    <ErrorBoundary scope="screen" resetKey={view}>
      <Suspense fallback={<Skeleton className={styles.loading} lines={6} />}>
        {(isDesk || hasDeskPages()) && (
          // The sites of a desk lose their pages with its elements. Hidden, all else of it is at rest.
          <Activity key="desk" mode={isDesk ? 'visible' : 'hidden'}>
            {renderView({ kind: 'task', taskId: '' })}
          </Activity>
        )}
        {!isDesk && renderView(view)}
        <Shown />
      </Suspense>
    </ErrorBoundary>
  )
}

/** Stands beside the screen and so comes to life with it. */
function Shown() {
  useEffect(tellScreenShown, [])
  return null
}

/** One after the other, once the window has come to rest. */
function warmScreens() {
  const timer = setTimeout(async () => {
    for (const screen of screens.values()) if (screen.warm) await screen.load().catch(() => {})
  }, 1000)
  return () => clearTimeout(timer)
}
