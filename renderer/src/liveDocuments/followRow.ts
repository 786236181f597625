// Whoever has a shared document open takes in what is written in the stored one meanwhile, as on a desk or by the assistant.
import { api } from '../lib/api/index.ts'
import { useDocumentsStore } from '../lib/stores/documents.ts'
import type { LiveDocument } from './liveDocument.ts'
import type { RowOfDocument } from './rowOfDocument.ts'

/** Most who write there bring their words themselves, within this time. */
const REST_MS = 5000
/** One after the other: the same words brought by two at once would stand there twice. */
const NEXT_MS = 2000

export function followRow(row: RowOfDocument, live: LiveDocument): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  const stop = api.documents.onChanged((id, bodyRev) => {
    if (id !== row.id) return
    clearTimeout(timer)
    const windows = [...live.connection.awareness.getStates().keys()].sort((one, other) => one - other)
    const wait = REST_MS + Math.max(0, windows.indexOf(live.doc.clientID)) * NEXT_MS
    timer = setTimeout(() => void (live.isReady && bodyRev > row.revision && row.takeIn(live, true)), wait)
  })
  const nameIn = ({ list }: ReturnType<typeof useDocumentsStore.getState>) => list.find(({ id }) => id === row.id)?.title
  const stopNames = useDocumentsStore.subscribe((now, before) => {
    const name = now.list === before.list ? undefined : nameIn(now)
    if (name !== undefined && name !== nameIn(before)) void row.takeName(name)
  })
  return () => {
    stop()
    stopNames()
    clearTimeout(timer)
  }
}
