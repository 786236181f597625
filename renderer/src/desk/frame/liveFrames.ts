// Which frames hold their live body. The others show their content at rest, which costs next to nothing, and come alive when the
// desk stands still, when the pointer reaches them, or when they are worked in.
import { useCallback, useSyncExternalStore } from 'react'
import { useWidgetStore } from '../../lib/stores/widgets.ts'

const live = new Set<string>()
const watchers = new Map<string, () => void>()

export const isLive = (id: string) => live.has(id)

export function enliven(id: string | null) {
  if (!id || live.has(id)) return
  live.add(id)
  watchers.get(id)?.()
}

/** A frame that has left the document starts at rest again. */
export function forgetLive(keep: ReadonlySet<string>) {
  for (const id of live) if (!keep.has(id)) live.delete(id)
}

export function useIsLive(id: string): boolean {
  const subscribe = useCallback(
    (run: () => void) => {
      watchers.set(id, run)
      return () => {
        if (watchers.get(id) === run) watchers.delete(id)
      }
    },
    [id],
  )
  return useSyncExternalStore(subscribe, () => live.has(id))
}

useWidgetStore.subscribe((state, before) => {
  if (state.activeWidgetId !== before.activeWidgetId) enliven(state.activeWidgetId)
})
