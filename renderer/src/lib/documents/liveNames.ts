// How the shared documents and folders that were open here are called, for places that show no more of them than their name.
import { isObject } from '../../../../shared/records/common.ts'
import { createWindowStore } from '../storeKit/createWindowStore.ts'
import { readStored, writeStored } from '../storeKit/stored.ts'

export interface LiveName {
  title: string
  docType: string
}
const KEY = 'zv.liveDocuments.names'
const MOST_NAMES = 200

function readKnown(): Record<string, LiveName> {
  const stored = readStored(KEY)
  const entries = isObject(stored) ? Object.entries(stored) : []
  return Object.fromEntries(
    entries.flatMap(([id, name]) =>
      isObject(name) && typeof name.title === 'string' && typeof name.docType === 'string'
        ? [[id, { title: name.title, docType: name.docType }]]
        : [],
    ),
  )
}

const useStore = createWindowStore<{ names: Readonly<Record<string, LiveName>> }>(() => ({ names: readKnown() }))

export const useLiveName = (liveId: string | null): LiveName | undefined =>
  useStore(({ names }) => (liveId === null ? undefined : names[liveId]))

export function noteLiveName({ id, title, docType }: LiveName & { id: string }): void {
  const { names } = useStore.getState()
  const known = names[id]
  if (known?.title === title && known.docType === docType) return
  const { [id]: _, ...others } = names
  const next = Object.fromEntries([...Object.entries(others), [id, { title, docType }] as const].slice(-MOST_NAMES))
  writeStored(KEY, next)
  useStore.setState({ names: next })
}
