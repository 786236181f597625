// The few documents that the user keeps at hand.
import { createWindowStore } from '../../lib/storeKit/createWindowStore.ts'
import { readStored, writeStored } from '../../lib/storeKit/stored.ts'

const KEY = 'zv.office.starred'

interface StarredState {
  ids: ReadonlySet<string>
  toggle(id: string): void
}

function readIds(): ReadonlySet<string> {
  const stored = readStored(KEY)
  return new Set(Array.isArray(stored) ? stored.filter((id) => typeof id === 'string') : [])
}

export const useStarredDocuments = createWindowStore<StarredState>((set, get) => ({
  ids: readIds(),
  toggle(id) {
    const ids = new Set(get().ids)
    if (!ids.delete(id)) ids.add(id)
    writeStored(KEY, [...ids])
    set({ ids })
  },
}))
