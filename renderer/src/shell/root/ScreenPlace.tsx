// Draws the screen of the current view. The old one stays until the next has loaded, so that nothing flickers between them.
import { Suspense, useDeferredValue, useEffect } from 'react'
import { ErrorBoundary } from '../../lib/error/ErrorBoundary.tsx'
import { Skeleton } from '../../lib/kit/Skeleton.tsx'
import { useViewStore } from '../../lib/view/viewStore.ts'
import type { View, ViewKind } from '../../lib/view/views.ts'
import { NotBuiltYet } from './NotBuiltYet.tsx'
import { isKnownPlace } from './placeNames.ts'
import { screens } from './registry.ts'
import styles from './ScreenPlace.module.css'

// These read their parameter from the store, or draw the active desk.
const readsStore = new Set(['project-dashboard', 'task', 'attention', 'mail', 'knowledge'])

/** Pages of the desk segment that are screens of their own too. */
const deskPages: Partial<Record<string, ViewKind>> = {
  home: 'home',
  desk: 'my-desk',
  workspaces: 'organization',
  plans: 'projects',
  tasks: 'all-tasks',
  recent: 'documents',
}

export function renderView(view: View) {
  const page = view.kind === 'ombridesk' ? deskPages[view.app ?? 'home'] : undefined
  // A kind that nobody knows, from another version, leads home.
  const screen = screens.get(page ?? view.kind) ?? (isKnownPlace(view.kind) ? undefined : screens.get('home'))
  if (!screen) return <NotBuiltYet view={view} />
  const { kind, ...parameters } = view
  const Component = screen.component
  return <Component key={kind} {...(readsStore.has(kind) ? {} : parameters)} />
}

export function ScreenPlace() {
  const view = useDeferredValue(useViewStore((state) => state.view))
  useEffect(warmScreens, [])
  return (
    <ErrorBoundary scope="screen" resetKey={view}>
      <Suspense fallback={<Skeleton className={styles.loading} lines={6} />}>{renderView(view)}</Suspense>
    </ErrorBoundary>
  )
}

/** One after the other, once the window has come to rest. */
function warmScreens() {
  const timer = setTimeout(async () => {
    for (const screen of screens.values()) if (screen.warm) await screen.load().catch(() => {})
  }, 1000)
  return () => clearTimeout(timer)
}
