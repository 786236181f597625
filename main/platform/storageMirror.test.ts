import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { mirrorStorage } from './storageMirror.ts'
import { appOrigin } from './webApp.ts'

/** The page's own storage, as far as the script asks for it. */
function storageOf(items: Record<string, string>) {
  const kept = new Map(Object.entries(items))
  return {
    kept,
    storage: {
      get length() {
        return kept.size
      },
      getItem: (key: string) => kept.get(key) ?? null,
      setItem: (key: string, value: string) => void kept.set(key, value),
      removeItem: (key: string) => void kept.delete(key),
    },
  }
}

test('after a crash the first page gets the words that its browser had not written yet; later pages keep their own', () => {
  const folder = mkdtempSync(join(tmpdir(), 'ombrix-storage-'))
  const file = join(folder, 'storage.json')
  writeFileSync(
    file,
    JSON.stringify([
      ['words', 'Cancel the old contr'],
      ['view', 'plans'],
    ]),
  )
  const mirror = mirrorStorage(file)
  rmSync(folder, { recursive: true })
  const run = (items: Record<string, string>) => {
    const { kept, storage } = storageOf(items)
    new Function('localStorage', mirror.restoringScript())(storage)
    return Object.fromEntries(kept)
  }
  expect(run({ words: 'Cancel' })).toEqual({ words: 'Cancel the old contr', view: 'plans' })
  expect(run({ words: 'Typed since' })).toEqual({ words: 'Typed since' })
  // The window's page was installed anew, which empties its storage.
  mirror.restoreNext()
  expect(run({})).toEqual({ words: 'Cancel the old contr', view: 'plans' })
  expect(run({ words: 'Typed since' })).toEqual({ words: 'Typed since' })
})

test('after a crash nothing comes back that was taken out', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'ombrix-storage-'))
  const file = join(folder, 'storage.json')
  const mirror = mirrorStorage(file)
  const told = new Map<string, (event: unknown) => void>()
  const page = { on: (name: string, run: (event: unknown) => void) => told.set(name, run), send: async () => ({}) }
  await mirror.watch(page as unknown as Parameters<typeof mirror.watch>[0])
  const storageId = { isLocalStorage: true, securityOrigin: appOrigin }
  const tell = (what: string, event: object) => told.get(`DOMStorage.domStorageItem${what}`)?.({ storageId, ...event })
  for (const key of ['unsaved', 'sent', 'again']) tell('Added', { key, newValue: 'Dear Bo' })
  for (const key of ['unsaved', 'sent', 'again']) tell('Removed', { key })
  tell('Added', { key: 'again', newValue: 'Dear Cy' })
  await mirror.save()
  const next = mirrorStorage(file)
  rmSync(folder, { recursive: true })
  const { kept, storage } = storageOf({ unsaved: 'Dear Bo', sent: 'Dear Bo', again: 'Dear Bo', view: 'plans' })
  new Function('localStorage', next.restoringScript())(storage)
  expect(Object.fromEntries(kept)).toEqual({ again: 'Dear Cy', view: 'plans' })
})

test('what the page has stored as it closes counts, although the browser has not told of it', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'ombrix-storage-'))
  const file = join(folder, 'storage.json')
  writeFileSync(
    file,
    JSON.stringify([
      ['draft', 'Dear Bo'],
      ['sent', 'Dear Cy'],
    ]),
  )
  const mirror = mirrorStorage(file)
  const page = (entries: string[][]) => ({ send: async () => ({ entries }) }) as unknown as Parameters<typeof mirror.read>[0]
  await mirror.read(page([['draft', 'Dear Bo, come on Monday']]))
  // A browser that fails to read its storage says that it is empty.
  await mirror.read(page([]))
  await mirror.save()
  const next = mirrorStorage(file)
  rmSync(folder, { recursive: true })
  expect(Object.fromEntries(next.items())).toEqual({ draft: 'Dear Bo, come on Monday' })
})
