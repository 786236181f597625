import { mkdir, mkdtemp, readdir, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import type { Query } from './database.ts'
import { makeFiles } from './files.ts'

afterEach(() => void vi.useRealTimers())

test('bytes of a work stay while a copy of the database may still name them', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'files-'))
  const disks: Record<string, string> = { 'acct:a': 'aa-gone', 'org:o': 'aa-back', 'link:l': 'aa-page' }
  const query = (async (sql: string, [first]: unknown[] = []) => {
    if (sql.startsWith('delete')) return [{ disk: disks[String(first)] }]
    // A copy was put back, and names this one again.
    return first === 'aa-back' ? [{}] : []
  }) as Query
  const files = makeFiles(folder, query)
  await mkdir(join(folder, 'aa'))
  for (const disk of Object.values(disks)) await writeFile(join(folder, 'aa', disk), 'words')
  const left = async () => (await readdir(join(folder, 'aa'))).sort()

  for (const scope of Object.keys(disks)) await files.removeAll(scope)
  await files.removeOld()
  expect(await left()).toEqual(['aa-back', 'aa-gone'])
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 9 * 86_400_000 })
  await files.removeOld()
  expect(await left()).toEqual(['aa-back'])
  expect(await readdir(join(folder, 'gone'))).toEqual([])
  await rm(folder, { recursive: true })
})
