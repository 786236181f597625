// Which of the documents here are shared, and as which live document. Whoever opens one of them opens the shared one.
import { isObject } from '../../../../shared/records/common.ts'
import { createWindowStore } from '../storeKit/createWindowStore.ts'
import { readStored, writeStored } from '../storeKit/stored.ts'

const KEY = 'zv.liveDocuments.twins'
type LiveIds = Readonly<Record<string, string>>

function readKnown(): LiveIds {
  const stored = readStored(KEY)
  const known = isObject(stored) ? Object.entries(stored) : []
  return Object.fromEntries(known.filter((entry): entry is [string, string] => typeof entry[1] === 'string'))
}

const useStore = createWindowStore<{ liveIds: LiveIds }>(() => ({ liveIds: readKnown() }))

export const useLiveTwin = (documentId: string): string | null => useStore(({ liveIds }) => liveIds[documentId] ?? null)
export const liveTwinOf = (documentId: string): string | null => useStore.getState().liveIds[documentId] ?? null
export const liveTwins = (): LiveIds => useStore.getState().liveIds
export const onLiveTwins = (run: () => void): (() => void) => useStore.subscribe(run)

/** The document here that a live one belongs to. */
export const documentOfLive = (liveId: string): string | null =>
  Object.entries(liveTwins()).find(([, shared]) => shared === liveId)?.[0] ?? null

/** Null: it is shared no more. */
export function noteLiveTwin(documentId: string, liveId: string | null): void {
  if (liveTwinOf(documentId) === liveId) return
  const { [documentId]: _, ...others } = liveTwins()
  const liveIds = liveId === null ? others : { ...others, [documentId]: liveId }
  writeStored(KEY, liveIds)
  useStore.setState({ liveIds })
}
