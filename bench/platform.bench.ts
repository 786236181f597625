// Calls between the window's page and the core, timed in the page.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { servePlatformPage, startPlatform } from '../e2e/platformPage.ts'
import type { Row } from './row.ts'

export const title = 'Window: calls between page and core'

const records = Array.from({ length: 8000 }, (_, k) => ({
  id: `id-${k}`,
  title: 'A title of the usual length, more or less',
  at: 17e11 + k,
  parent: null,
  tags: ['a', 'b'],
}))
const replies = {
  'a small call': { a: 1 },
  '1 MB of text': 'x'.repeat(1e6),
  '1 MB of bytes': new Uint8Array(1e6),
  '1 MB of records': records,
}

export async function run(): Promise<Row[]> {
  const folder = mkdtempSync(join(tmpdir(), 'ombrix-bench-'))
  const closeSources = await servePlatformPage(folder)
  const platform = await startPlatform(folder)
  try {
    const rows: Row[] = []
    for (const [name, reply] of Object.entries(replies)) {
      platform.bridge.serve(name, () => reply)
      const value = await platform.inPage<number>(`(async () => {
        const taken = []
        for (let k = 0; k < 100; k++) {
          const start = performance.now()
          await link.call('${name}', [])
          taken.push(performance.now() - start)
        }
        return taken.sort((a, b) => a - b)[50]
      })()`)
      rows.push({ name, value, unit: 'ms', target: name === 'a small call' ? 1 : 25 })
    }
    return rows
  } finally {
    await platform.end()
    await closeSources()
    rmSync(folder, { recursive: true, force: true })
  }
}
