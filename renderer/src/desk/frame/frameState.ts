// What a frame shows besides its widget: whether it is awake (its tools are out), active, selected or renamed.
// Active and selected are marks on the element; only waking and renaming draw anything.
import { useEffect } from 'react'
import { IdWatchers, useWatched } from '../../lib/storeKit/idWatchers.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { frameElement } from './frameElements.ts'

let hovered: string | null = null
let renaming: string | null = null
const watchers = new IdWatchers()

const tell = (...ids: (string | null)[]) => {
  for (const id of new Set(ids)) if (id) watchers.tell(id)
}

/** Whether that is news. */
export function setHoveredFrame(id: string | null): boolean {
  if (hovered === id) return false
  const old = hovered
  hovered = id
  tell(old, id)
  return true
}

export function setRenaming(id: string | null) {
  const old = renaming
  renaming = id
  tell(old, id)
}

const isAwake = (id: string) => hovered === id || useWidgetStore.getState().activeWidgetId === id

export const useIsAwake = (id: string) => useWatched(watchers, id, () => isAwake(id))
/**
 * A field that goes away with its desk is told nothing more. Coming back, it would have the keyboard, and a stray letter for a name. When
 * only the body comes alive, another field takes its place.
 */
export function useIsRenaming(id: string): boolean {
  useEffect(() => () => void (renaming === id && !frameElement(id) && setRenaming(null)), [id])
  return useWatched(watchers, id, () => renaming === id)
}

const mark = (id: string | null, name: 'data-active' | 'data-selected', on: boolean) => id && frameElement(id)?.toggleAttribute(name, on)

/** For a frame that has just come into the document. */
export function markFrame(id: string) {
  const { activeWidgetId, selectedIds } = useWidgetStore.getState()
  mark(id, 'data-active', activeWidgetId === id)
  mark(id, 'data-selected', selectedIds.includes(id))
}

useWidgetStore.subscribe((state, before) => {
  if (state.activeWidgetId !== before.activeWidgetId) {
    mark(before.activeWidgetId, 'data-active', false)
    mark(state.activeWidgetId, 'data-active', true)
    tell(before.activeWidgetId, state.activeWidgetId)
  }
  if (state.selectedIds !== before.selectedIds) {
    const now = new Set(state.selectedIds)
    for (const id of before.selectedIds) if (!now.has(id)) mark(id, 'data-selected', false)
    for (const id of now) mark(id, 'data-selected', true)
  }
})
