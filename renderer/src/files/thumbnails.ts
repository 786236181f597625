// Small pictures of entries. Only what is on the screen asks for one, four at a time, the newest request first.
import { useEffect, useState } from 'react'
import type { FileEntry } from '../../../shared/records/file.ts'
import { useStoredFileStore } from './store/storedFiles.ts'

const SIZE = 256
const AT_ONCE = 4
const MOST_KEPT = 600
/** What only flies past while the list is scrolled is not worth asking for. */
const SETTLED_MS = 40

/** Null: there is none. A file that has changed has another key. */
const known = new Map<string, string | null>()
const waiting = new Map<string, { id: string; done: Set<() => void> }>()
let running = 0
let soon: ReturnType<typeof setTimeout>

const PICTURED = /^(image\/|video\/|application\/pdf$)/
export const hasPreview = (entry: FileEntry): boolean =>
  entry.kind === 'file' && (PICTURED.test(entry.mimeType ?? '') || /^\.(png|jpe?g|webp|gif|avif|tiff?|svg|pdf)$/.test(entry.ext))
const keyOf = (entry: FileEntry) => `${entry.id} ${entry.updatedAt}`

function next() {
  const key = [...waiting.keys()].at(-1)
  const wanted = key === undefined ? undefined : waiting.get(key)
  if (!wanted || key === undefined || running >= AT_ONCE) return
  waiting.delete(key)
  running++
  void useStoredFileStore
    .getState()
    .thumbnail(wanted.id, SIZE)
    .then((address) => {
      known.set(key, address)
      const oldest = known.keys().next().value
      if (known.size > MOST_KEPT && oldest !== undefined) known.delete(oldest)
      for (const tell of wanted.done) tell()
    })
    .finally(() => {
      running--
      next()
    })
  next()
}

export function useFileThumbnail(entry: FileEntry, enabled = true): string | null {
  const key = enabled && hasPreview(entry) ? keyOf(entry) : null
  const [, redraw] = useState(0)
  useEffect(() => {
    if (!key || known.has(key)) return
    const tell = () => redraw((count) => count + 1)
    const wanted = waiting.get(key) ?? { id: entry.id, done: new Set() }
    wanted.done.add(tell)
    waiting.set(key, wanted)
    clearTimeout(soon)
    soon = setTimeout(next, SETTLED_MS)
    return () => {
      wanted.done.delete(tell)
      // Scrolled past before its turn came.
      if (!wanted.done.size && waiting.get(key) === wanted) waiting.delete(key)
    }
  }, [key, entry.id])
  return key ? (known.get(key) ?? null) : null
}
