import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { choosePastedFiles, type PastedFiles } from '../../shared/pastedFiles.ts'
import { type Guest, setPlatform } from '../platform/contract.ts'
import { createStandInPlatform, type StandIn } from '../platform/standIn.ts'
import { dropFilesPaths } from './copiedFiles.ts'
import { pasteInto } from './paste.ts'

let stand: StandIn
let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'ombrix-paste-'))
  stand = createStandInPlatform()
  setPlatform(stand)
})
afterEach(() => {
  setPlatform(null)
  rmSync(folder, { recursive: true })
})

function dropFiles(names: string, wide: boolean, offset = 20) {
  const header = Buffer.alloc(20)
  header.writeUInt32LE(offset, 0)
  header.writeUInt32LE(wide ? 1 : 0, 16)
  return Buffer.concat([header, Buffer.from(names, wide ? 'utf16le' : 'latin1')])
}

it.each([
  ['wide names', dropFiles('C:\\Töpfe.txt\0D:\\b\0\0rest', true), ['C:\\Töpfe.txt', 'D:\\b']],
  ['narrow names', dropFiles('C:\\Töpfe.txt\0\0', false), ['C:\\Töpfe.txt']],
  ['a list inside its header', dropFiles('a\0\0', false, 12), []],
  ['a list past the end', dropFiles('a\0\0', false, 900), []],
  ['half a header', Buffer.alloc(10), []],
])('reads %s', (_name, bytes, paths) => {
  expect(dropFilesPaths(bytes)).toEqual(paths)
})

it('limits what is pasted at once and names the rest', () => {
  const MB = 1024 * 1024
  const files = (count: number, size: number) => Array.from({ length: count }, (_, k) => ({ name: `f${k}`, size }))
  expect(choosePastedFiles(files(70, 1)).skipped.map((file) => file.reason)).toEqual(Array(6).fill('more than 64 files were copied'))
  expect(choosePastedFiles(files(7, 39 * MB))).toMatchObject({ taken: { length: 5 }, skipped: { length: 2 } })
  expect(choosePastedFiles([{ name: 'a', size: 41 * MB }]).skipped).toEqual([{ name: 'a', reason: 'larger than 40 MB' }])
})

it('gives copied files to the window, and a guest its ordinary paste', async () => {
  const path = join(folder, 'kiln plan.csv')
  writeFileSync(path, 'a,b')
  const list = [path, join(folder, 'gone.txt'), folder].map((one) => pathToFileURL(one).href).join('\r\n')
  stand.clipboardForms.push({ type: 'text/uri-list', bytes: Buffer.from(`# copied\r\n${list}\r\n`) })

  await pasteInto({ window: stand.window })
  expect(stand.sent[0]?.channel).toBe('clipboard:pasteFiles')
  const pasted = stand.sent[0]?.values[0] as PastedFiles
  expect(pasted.files.map(({ name, mimeType, bytes }) => [name, mimeType, String(bytes)])).toEqual([['kiln plan.csv', 'text/csv', 'a,b']])
  expect(pasted.skipped.map(({ name }) => name)).toEqual(['gone.txt', folder.split(/[/\\]/).at(-1)])

  const did: string[] = []
  await pasteInto({ guest: { gone: false, edit: async (command: string) => did.push(command) } as unknown as Guest })
  expect([did, stand.sent.length]).toEqual([['paste'], 1])

  stand.clipboardForms.splice(0, 1, { type: 'text/plain', bytes: Buffer.from('words') })
  await pasteInto({ window: stand.window })
  expect(stand.asked).toContainEqual(['window.edit', 'paste'])
})
