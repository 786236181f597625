// Draws the screen of the current view. The old one stays until the next has loaded, so that nothing flickers between them.
import { Activity, Suspense, useDeferredValue, useEffect } from 'react'
import { findSectionEntry } from '../../lib/catalogue/navSections.ts'
import { ErrorBoundary } from '../../lib/error/ErrorBoundary.tsx'
import { hasDeskPages } from '../../lib/guests/deskLayer.ts'
import { Skeleton } from '../../lib/kit/Skeleton.tsx'
import { useViewStore } from '../../lib/view/viewStore.ts'
import type { View, ViewKind } from '../../lib/view/views.ts'
import { tellScreenShown } from './firstScreen.ts'
import { NotBuiltYet } from './NotBuiltYet.tsx'
import { isKnownPlace } from './placeNames.ts'
import { screens } from './registry.ts'
import styles from './ScreenPlace.module.css'

// These read their parameter from the store, or draw the active desk.
const readsStore = new Set(['project-dashboard', 'task', 'attention', 'mail', 'knowledge'])

/** Pages of a segment without a screen of its own have screens for themselves. */
function pageOf(view: View): ViewKind | undefined {
  if (view.kind !== 'ombridesk' && view.kind !== 'ombripeople' && view.kind !== 'zuderuvoze') return undefined
  return findSectionEntry(view.kind, view.app ?? 'home')?.screen
}

export function renderView(view: View) {
  // A kind that nobody knows, from another version, leads home.
  const screen = screens.get(view.kind) ?? screens.get(pageOf(view) ?? (isKnownPlace(view.kind) ? view.kind : 'home'))
  if (!screen) return <NotBuiltYet view={view} />
  const { kind, ...parameters } = view
  const Component = screen.component
  return <Component key={kind} {...(readsStore.has(kind) ? {} : parameters)} />
}

export function ScreenPlace() {
  const view = useDeferredValue(useViewStore((state) => state.view))
  const isDesk = view.kind === 'task'
  useEffect(warmScreens, [])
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
