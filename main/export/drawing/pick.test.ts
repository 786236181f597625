import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { setPlatform } from '../../platform/contract.ts'
import { createStandInPlatform, type StandIn } from '../../platform/standIn.ts'
import { pickDrawImportFiles, renderDrawPdfPage } from './pick.ts'

const folder = mkdtempSync(join(tmpdir(), 'ombrix-pick-'))
let stand: StandIn
beforeAll(() => {
  stand = createStandInPlatform()
  setPlatform(stand)
  writeFileSync(join(folder, 'a.svg'), '<svg/>')
})
afterAll(() => {
  setPlatform(null)
  rmSync(folder, { recursive: true })
})

test('chosen files are read, and what is none is told', async () => {
  stand.answers.pick.push([join(folder, 'a.svg'), folder], [])
  expect(await pickDrawImportFiles({ purpose: 'place' })).toEqual({
    ok: true,
    files: [{ name: 'a.svg', bytes: Buffer.from('<svg/>') }],
    skipped: [{ name: folder.replace(/^.*[/\\]/, ''), reason: 'not a file' }],
  })
  expect(await pickDrawImportFiles({ purpose: 'open' })).toEqual({ ok: false, files: [], skipped: [] })
})

test('no page is asked of what is empty or too large', async () => {
  expect(await renderDrawPdfPage({})).toEqual({ ok: false, error: 'No PDF data.' })
  const large = await renderDrawPdfPage({ bytes: new Uint8Array(17 * 1024 * 1024) })
  expect(large).toEqual({ ok: false, error: 'The PDF is larger than 16 MB, too large to place.' })
})
