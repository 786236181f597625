// A copy of the page's local storage beside the database. Installing the window's page anew wipes the browser's own, and after a crash
// that lacks its last minutes; the copy then goes back before the page's first script.
import { readFileSync } from 'node:fs'
import { rename, writeFile } from 'node:fs/promises'
import type { Channel } from './pipe.ts'
import { appOrigin } from './webApp.ts'

export interface StorageMirror {
  items(): ReadonlyMap<string, string>
  watch(page: Channel): Promise<void>
  /** What the page has stored by now: it tells of the last changes a moment later, and no more once it closes. */
  read(page: Channel): Promise<void>
  /** The next page starts with an empty storage. */
  restoreNext(): void
  restoringScript(): string
  save(): Promise<void>
}

/** What was taken out lately: a browser that has not written that yet would bring it back. */
const MOST_REMOVED = 200

export function mirrorStorage(file: string): StorageMirror {
  const stored = readItems(file)
  const items = new Map<string, string>(stored.filter((item): item is [string, string] => item.length === 2))
  const removed = new Set(stored.flatMap(([key, ...value]) => (value.length ? [] : key)))
  let restoring = false
  /** The browser writes its storage now and then, the copy follows at once: for the first page of a start the copy is the newer one. */
  let isFirst = items.size > 0
  let timer: NodeJS.Timeout | null = null
  let writing = Promise.resolve()

  function save(): Promise<void> {
    if (!timer) return writing
    clearTimeout(timer)
    timer = null
    writing = writing.then(async () => {
      const taken = [...removed].slice(-MOST_REMOVED).map((key) => [key])
      await writeFile(`${file}.new`, JSON.stringify([...items, ...taken]), { mode: 0o600 })
      await rename(`${file}.new`, file)
    })
    writing = writing.catch((error) => console.error('[window] the copy of the page storage could not be written:', error))
    return writing
  }
  function remove(key: string) {
    items.delete(key)
    removed.delete(key)
    removed.add(key)
  }
  function set(key: string, value: string) {
    items.set(key, value)
    removed.delete(key)
  }
  function changed() {
    timer ??= setTimeout(save, 200).unref()
  }

  return {
    items: () => items,
    save,
    restoreNext: () => {
      restoring = items.size > 0
    },
    restoringScript: () => {
      const isNewer = isFirst
      isFirst = false
      if (!isNewer && !restoring) return ''
      const differs = isNewer ? 'localStorage.getItem(key) !== value' : 'isEmpty'
      const taken = isNewer ? [...removed] : []
      return `const isEmpty = !localStorage.length; for (const key of ${JSON.stringify(taken)}) localStorage.removeItem(key); for (const [key, value] of ${JSON.stringify([...items])}) if (${differs}) localStorage.setItem(key, value);`
    },
    async watch(page) {
      const ours = (id: { isLocalStorage: boolean; securityOrigin?: string; storageKey?: string }) =>
        id.isLocalStorage && `${id.securityOrigin ?? id.storageKey}`.startsWith(appOrigin)
      const take = (id: Parameters<typeof ours>[0], key: string, value: string | null) => {
        if (!ours(id)) return
        if (value === null) remove(key)
        else set(key, value)
        changed()
      }
      page.on('DOMStorage.domStorageItemAdded', ({ storageId, key, newValue }) => take(storageId, key, newValue))
      page.on('DOMStorage.domStorageItemUpdated', ({ storageId, key, newValue }) => take(storageId, key, newValue))
      page.on('DOMStorage.domStorageItemRemoved', ({ storageId, key }) => take(storageId, key, null))
      page.on('DOMStorage.domStorageItemsCleared', ({ storageId }) => {
        if (!ours(storageId)) return
        for (const key of [...items.keys()]) remove(key)
        changed()
      })
      await page.send('DOMStorage.enable')
    },
    async read(page) {
      const storageId = { storageKey: `${appOrigin}/`, isLocalStorage: true }
      const { entries } = await page.send('DOMStorage.getDOMStorageItems', { storageId })
      // A storage that could not be read must not cost the copy.
      if (!entries.length) return
      const stored = new Map(entries as [string, string][])
      for (const key of [...items.keys()]) if (!stored.has(key)) remove(key)
      for (const [key, value] of stored) set(key, value)
      changed()
    },
  }
}

/** A key alone was taken out. */
function readItems(file: string): [key: string, value?: string][] {
  try {
    const read: unknown = JSON.parse(readFileSync(file, 'utf8'))
    return Array.isArray(read)
      ? read.filter(
          (item) => Array.isArray(item) && (item.length === 1 || item.length === 2) && item.every((part) => typeof part === 'string'),
        )
      : []
  } catch {
    return []
  }
}
