// Whether there is nothing yet that a card could show.
import { useEffect, useState } from 'react'
import { useDocumentsStore } from '../../lib/stores/documents.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useWorkItemStore } from '../../lib/stores/workItems.ts'
import { useHomeLayouts } from '../layout/layoutStore.ts'
import { type DashboardId, isOwnLayout } from '../layout/storedLayout.ts'

/** null for the moment in which nobody knows: showing either would make the page jump. */
export function useHomeIsNew(dashboard: DashboardId): boolean | null {
  const isKnown = useNodeStore(({ loaded, error }) => loaded || error !== null)
  const hasPlaces = useNodeStore(({ nodes, loaded }) => !loaded || nodes.some((node) => !node.archived))
  const hasItems = useWorkItemStore(({ items }) => items.length > 0)
  const hasDocuments = useHasDocuments(isKnown && !hasPlaces && !hasItems)
  // Looked at again when the layout changes.
  useHomeLayouts((state) => state.layouts[dashboard])
  if (dashboard !== 'home' || isOwnLayout(dashboard)) return false
  if (!isKnown) return null
  if (hasPlaces || hasItems) return false
  return hasDocuments === null ? null : !hasDocuments
}

const OPENING = 700
/** The first desk opens at once. Cards that stood here for that moment would only flash. */
export function useUnhurried(isNew: boolean | null): boolean | null {
  const [shown, setShown] = useState(isNew)
  const isLeaving = shown === true && isNew === false
  useEffect(() => {
    if (!isLeaving) return setShown(isNew)
    const wait = setTimeout(() => setShown(isNew), OPENING)
    return () => clearTimeout(wait)
  }, [isLeaving, isNew])
  return isLeaving || isNew
}

/** Whoever wrote a letter before making a desk finds it on a card. Asked only when nothing else is there. */
function useHasDocuments(isAsked: boolean): boolean | null {
  const [isRead, setRead] = useState(false)
  const hasSome = useDocumentsStore(({ list }) => list.length > 0)
  useEffect(() => {
    if (!isAsked) return
    useDocumentsStore
      .getState()
      .refresh()
      .catch((error) => console.warn('[home] the documents could not be listed', error))
      .finally(() => setRead(true))
  }, [isAsked])
  return hasSome || (isRead ? false : null)
}
