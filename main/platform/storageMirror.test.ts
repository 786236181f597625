import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { mirrorStorage } from './storageMirror.ts'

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
