// Another program saves into a stored file on one computer, or on two.
import { mkdirSync, readFileSync, rmSync, statSync, utimesSync, writeFileSync } from 'node:fs'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { personalRoad, syncPass, TestDevice, TestService } from './testDevices.ts'

let time = 1_700_000_000_000
let office: TestDevice
let home: TestDevice
let rows: TestService
/** As the service keeps them: an older version never takes the place of a newer one. */
let kept: Map<string, { bytes: Uint8Array; savedAt: number }>
let told: string[]
beforeEach(async () => {
  office = await TestDevice.open('office', () => time)
  home = await TestDevice.open('home', () => time)
  rows = new TestService()
  kept = new Map()
  told = []
})
afterEach(() => {
  office.end()
  home.end()
})

async function sync(device: TestDevice): Promise<void> {
  const { core } = device
  time += 1000
  await device.run(() => core.takeInOutsideChanges())
  for (const _ of syncPass(device, personalRoad(rows)));
  for (const { id } of core.filesToSend()) {
    const savedAt = core.readTimes('file', id).byte_marks ?? 0
    const { bytes } = (await core.readFileBytes(id)) ?? {}
    if (bytes && savedAt >= (kept.get(id)?.savedAt ?? 0)) kept.set(id, { bytes, savedAt })
    core.noteFileSent(id)
  }
  for (const { id } of core.filesToFetch()) {
    const { other } = kept.has(id) ? await core.takeFileBytes(id, kept.get(id)?.bytes as Uint8Array) : {}
    if (other) told.push(`${device.name}: ${other.name}`)
  }
}
const syncAll = async () => {
  for (let round = 0; round < 5; round++) for (const device of [office, home]) await sync(device)
}

function save(device: TestDevice, id: string, text: string): void {
  time += 60_000
  const path = device.core.getFile(id)?.storedPath ?? ''
  const before = statSync(path).mtimeMs / 1000
  writeFileSync(path, text)
  utimesSync(path, before + 60, before + 60)
}
const seen = (device: TestDevice) =>
  Object.fromEntries(
    device.core.listIndexableFiles().map(({ id, name }) => [name, readFileSync(device.core.getFile(id)?.storedPath ?? '', 'utf8')]),
  )

async function shared(): Promise<string> {
  const { id } = await office.core.ingestFromBuffer({ buffer: Buffer.from('bread'), originalName: 'List.txt' })
  await syncAll()
  await home.core.noteOpenedOutside(id)
  await office.core.noteOpenedOutside(id)
  return id
}

test('what another program saves into a file reaches the other computer, again and again', async () => {
  const id = await shared()
  for (const text of ['bread, cake', 'bread, cake, tea']) {
    save(office, id, text)
    await syncAll()
    expect([seen(office), seen(home)]).toEqual([{ 'List.txt': text }, { 'List.txt': text }])
  }
  await home.core.noteOpenedOutside(id)
  save(home, id, 'bread, cake, tea, jam')
  await syncAll()
  expect([seen(office), told]).toEqual([{ 'List.txt': 'bread, cake, tea, jam' }, []])
})

test.each([
  ['both without a line', false],
  ['one with the file open since before the other’s version came', true],
])('two computers save into one file, %s: both versions stay, and one person is told', async (_, isFirstThere) => {
  const id = await shared()
  save(office, id, 'bread and office')
  if (isFirstThere) await syncAll()
  save(home, id, 'bread and home')
  await syncAll()
  const both = { 'List.txt': 'bread and home', 'List (other version).txt': 'bread and office' }
  expect([seen(office), seen(home), told]).toEqual([both, both, ['office: List (other version).txt']])
})

test('older bytes never take the place of newer ones while these are on their way', async () => {
  const id = await shared()
  save(office, id, 'bread, cake')
  await office.core.takeInOutsideChanges()
  for (const device of [office, home]) for (const _ of syncPass(device, personalRoad(rows)));
  expect(home.core.filesToFetch().map((file) => file.id)).toEqual([id])
  expect(await home.core.takeFileBytes(id, Buffer.from('bread'))).toEqual({ isDone: false })
  await syncAll()
  expect(seen(home)).toEqual({ 'List.txt': 'bread, cake' })
})

test('a file that cannot be read, as while a program holds it for itself, keeps no other from being synced', async () => {
  const { id: held } = await office.core.ingestFromBuffer({ buffer: Buffer.from('soup'), originalName: 'Held.txt' })
  await office.core.noteOpenedOutside(held)
  const id = await shared()
  const path = office.core.getFile(held)?.storedPath ?? ''
  rmSync(path)
  mkdirSync(path)
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  save(office, id, 'bread, cake')
  await office.run(({ takeInOutsideChanges }) => takeInOutsideChanges())
  expect([warn.mock.calls.length, office.core.filesToSend().map((file) => file.id)]).toEqual([1, [id]])
  warn.mockRestore()
})
