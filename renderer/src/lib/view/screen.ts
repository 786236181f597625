// How an area adds a screen. Its screens.tsx exports `screens`, a list of these; the screen's own file loads when first shown.
import type { FunctionComponent } from 'react'
import type { ViewKind, ViewKinds } from './views.ts'

export interface Screen {
  kind: ViewKind
  load: () => Promise<{ default: FunctionComponent<never> }>
  /** The screen runs on behind the sidebar, which turns to glass. */
  fullBleed: boolean
  /** Loads soon after the start, so that its first opening waits for nothing. */
  warm: boolean
}

const defined = new Set<ViewKind>()

/** Whether the window has that screen: nobody is offered a way to one that is not there. */
export const hasScreen = (kind: ViewKind): boolean => defined.has(kind)

/** `defineScreen('desks', () => import('./DesksScreen.tsx'))`; the component gets the parameters of its view as properties. */
export function defineScreen<K extends ViewKind>(
  kind: K,
  load: () => Promise<{ default: FunctionComponent<ViewKinds[K]> }>,
  { fullBleed = false, warm = false }: { fullBleed?: boolean; warm?: boolean } = {},
): Screen {
  defined.add(kind)
  return { kind, load, fullBleed, warm }
}
