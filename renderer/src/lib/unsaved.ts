// Whether everything that was typed is stored, for the places that say so.
import { useEffect, useState } from 'react'
import { createWindowStore } from './storeKit/createWindowStore.ts'

/** "waiting": it could not be stored, and is kept here until it can. */
export type Unsaved = 'saving' | 'waiting'

const owners = new Map<object, Unsaved>()
const useUnsavedStore = createWindowStore<{ unsaved: Unsaved | null }>(() => ({ unsaved: null }))

/** Null once all of the owner's words are stored, or are not to be. */
export function noteUnsaved(owner: object, state: Unsaved | null): void {
  if (state) owners.set(owner, state)
  else if (!owners.delete(owner)) return
  const all = [...owners.values()]
  const unsaved = all.find((one) => one === 'waiting') ?? all[0] ?? null
  if (unsaved !== useUnsavedStore.getState().unsaved) useUnsavedStore.setState({ unsaved })
}

const REST_MS = 1000

/** What is unsaved is said at once. That all is stored is said when the typing has come to rest, or the words would flicker with every save. */
export function useCalm<State>(unsaved: State): State {
  const [shown, setShown] = useState(unsaved)
  useEffect(() => {
    if (unsaved) return setShown(unsaved)
    const timer = setTimeout(() => setShown(unsaved), REST_MS)
    return () => clearTimeout(timer)
  }, [unsaved])
  return unsaved || shown
}

export const useUnsaved = (): Unsaved | null => useCalm(useUnsavedStore((state) => state.unsaved))
