import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { openTestDatabase, type TestDatabase } from '../db/testing.ts'
import { setPlatform } from '../platform/contract.ts'
import { createStandInPlatform, type StandIn } from '../platform/standIn.ts'
import { ingestFromPath, openLocalFile, pickAndIngestFile } from './ingest.ts'

let workspace: TestDatabase
let desktop: StandIn
beforeEach(() => {
  workspace = openTestDatabase()
  desktop = createStandInPlatform()
  setPlatform(desktop)
})
afterEach(() => workspace.end())

const onDisk = (name: string, text = 'twelve cards') => {
  const path = join(workspace.folder, name)
  writeFileSync(path, text)
  return path
}

test('a chosen file is copied into the store; a folder, nothing or a lost path stores nothing', async () => {
  const path = onDisk('Plan for May.TXT')
  desktop.answers.pick.push([path], [workspace.folder], [], [join(workspace.folder, 'gone.txt')])
  const file = await pickAndIngestFile({ title: 'Attach' })
  expect(file).toMatchObject({ originalName: 'Plan for May.TXT', ext: '.txt', sizeBytes: 12 })
  expect(readFileSync(file?.storedPath ?? '', 'utf8')).toBe('twelve cards')
  for (let k = 0; k < 3; k++) expect(await pickAndIngestFile()).toBeNull()
  await expect(ingestFromPath('/no/such file')).rejects.toThrow('File not found: /no/such file')
  expect(readdirSync(join(workspace.folder, 'files'))).toHaveLength(1)
  expect(existsSync(path)).toBe(true)
})

test('a stored program starts only after a yes', async () => {
  const text = await ingestFromPath(onDisk('notes.txt'))
  const program = await ingestFromPath(onDisk('tidy.sh'))
  const opened = () => desktop.asked.filter(([name]) => name === 'system.openPath').length
  expect(await openLocalFile(text.id)).toEqual({ ok: true })
  expect(opened()).toBe(1)
  await openLocalFile(program.id)
  expect(opened()).toBe(1)
  desktop.answers.ask.push(1)
  await openLocalFile(program.id)
  expect(opened()).toBe(2)
  expect(await openLocalFile('unknown')).toEqual({ ok: false, error: 'Unknown file id: unknown' })
})
