import { mkdirSync, mkdtempSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { allowedRoot, readMarkdown, writeMarkdown } from './externalMarkdown.ts'

test('only files of the console, read before, are written; no link leads out of its folder', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'ombrix-md-'))
  const top = join(folder, 'ops')
  mkdirSync(top)
  const note = join(top, 'note.md')
  // As older editors write it.
  writeFileSync(note, 'M\xfcller', 'latin1')
  writeFileSync(join(folder, 'secret.md'), 'secret')
  symlinkSync(join(folder, 'secret.md'), join(top, 'link.md'))
  expect(await readMarkdown(note)).toEqual({ ok: false, error: 'the ops console is not reachable, so external editing is disabled' })

  const console = createServer((_, response) => response.end(JSON.stringify({ workspace_root: top })))
  await new Promise<void>((done) => console.listen(0, '127.0.0.1', done))
  await allowedRoot(Date.now(), `http://127.0.0.1:${(console.address() as AddressInfo).port}`)
  console.close()

  const refusals = {
    'note.md': 'path must be absolute',
    [join(top, 'note.txt')]: 'only .md files can be edited externally',
    [`${top}/x/../note.md`]: 'path traversal refused',
    [join(folder, 'secret.md')]: 'path is outside the ops workspace',
    [join(top, 'link.md')]: 'path is outside the ops workspace',
  }
  for (const [path, error] of Object.entries(refusals)) expect(await readMarkdown(path)).toEqual({ ok: false, error })
  expect(await writeMarkdown(note, 'new')).toEqual({ ok: false, error: 'refusing to write a file this session never read' })
  expect(await readMarkdown(note)).toEqual({ ok: true, content: 'Müller' })
  expect(await writeMarkdown(note, 'new')).toEqual({ ok: true })
  expect([readFileSync(note, 'utf8'), readdirSync(top).sort()]).toEqual(['new', ['link.md', 'note.md']])
})
