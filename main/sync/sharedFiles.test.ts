// The files of a shared desk, between two people's computers and a service that keeps them.
import { readFileSync, utimesSync, writeFileSync } from 'node:fs'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { sharedRoad, syncPass, TestDevice, TestService } from './testDevices.ts'

const [PICTURE, SECRET, LETTER] = [1, 2, 3].map((digit) => '11111111-1111-4111-8111-111111111111'.replaceAll('1', String(digit))) as [
  string,
  string,
  string,
]
let time = 1_700_000_000_000
let ann: TestDevice
let ben: TestDevice
let server: Server
const kept = new Map<string, Buffer>()
const staying = new Set<string>()
const savedAt = new Map<string, number>()
const sent: string[] = []

beforeAll(async () => {
  server = createServer(async (request, response) => {
    const { pathname, searchParams } = new URL(request.url ?? '', 'http://service')
    const id = pathname.split('/')[4] ?? ''
    const parts: Buffer[] = []
    for await (const part of request) parts.push(part)
    if (request.method === 'PUT') {
      sent.push(id)
      kept.set(id, Buffer.concat(parts))
      savedAt.set(id, Number(searchParams.get('savedAt')))
      staying[searchParams.get('stays') ? 'add' : 'delete'](id)
      return void response.end('{"ok":true,"isWhole":true}')
    }
    if (id) return void response.end(kept.get(id)?.subarray(Number(searchParams.get('from'))))
    const files = [...kept].map(([name, { length }]) => ({
      rootId: 'desk',
      id: name,
      name: 'Hall.png',
      ext: '.png',
      mime: 'image/png',
      size: length,
      stays: staying.has(name),
      savedAt: savedAt.get(name),
    }))
    response.end(JSON.stringify({ ok: true, files, now: 1 }))
  })
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done))
  vi.stubEnv('ZV_SIGNAL_URL', `http://127.0.0.1:${(server.address() as AddressInfo).port}`)
  ann = await TestDevice.open('ann', () => time)
  ben = await TestDevice.open('ben', () => time)
})
afterAll(() => {
  ann.end()
  ben.end()
  server.close()
  vi.unstubAllEnvs()
})

const service = new TestService()
function sync(...devices: TestDevice[]): void {
  for (const device of devices) {
    time += 1000
    for (const _ of syncPass(device, sharedRoad(service)));
  }
}

test('what somebody puts on a shared desk reaches the others once; what others only name stays private', async () => {
  for (const id of [PICTURE, SECRET, LETTER]) {
    await ann.core.fileBlobs.write(id, '.png', Buffer.from(`bytes of ${id}`))
    ann.run((core) =>
      core.insertFileRow({ id, originalName: 'Hall.png', mimeType: 'image/png', sizeBytes: 45, ext: '.png', createdAt: 1, parentId: null }),
    )
  }
  ann.run((core) => {
    core.createNode({ id: 'desk', kind: 'task', title: 'Desk' })
    core.createWidget({ id: 'hall', taskId: 'desk', kind: 'file', content: PICTURE })
    core.stampSharedDesk('desk')
  })
  sync(ann, ben)
  expect(ben.core.arrivalOf(PICTURE)).toBe('on its way')
  ben.run((core) => core.createWidget({ id: 'curious', taskId: 'desk', kind: 'file', content: SECRET }))
  sync(ben, ann)

  await ann.core.carryDeskFiles({})
  await ann.core.carryDeskFiles({})
  expect(sent).toEqual([PICTURE])
  await ben.core.carryDeskFiles({})
  expect([PICTURE, SECRET].map((id) => ben.core.arrivalOf(id))).toEqual(['here', 'on its way'])
  expect(Buffer.from((await ben.core.readFileBytes(PICTURE))?.bytes ?? []).toString()).toBe(`bytes of ${PICTURE}`)
  await ben.core.carryDeskFiles({})
  expect(sent).toEqual([PICTURE])

  // Both have it open in another program. What its owner saves there is for all, and what others do becomes theirs.
  const onDisk = ({ core }: TestDevice) => core.getFile(PICTURE)?.storedPath ?? ''
  const saveInto = async (device: TestDevice, text: string) => {
    time += 1000
    writeFileSync(onDisk(device), text)
    utimesSync(onDisk(device), time / 1000, time / 1000)
    await device.run((core) => core.takeInOutsideChanges())
    for (const { core } of [ann, ben, ben]) await core.carryDeskFiles({})
    return readFileSync(onDisk(ben), 'utf8')
  }
  for (const { core } of [ann, ben]) await core.noteOpenedOutside(PICTURE)
  expect(await saveInto(ann, 'with more light')).toBe('with more light')
  for (const words of ['by Ben', 'by Ben again']) expect(await saveInto(ben, words)).toBe('with more light')
  expect(ben.core.takeUntoldVersions()).toMatchObject([{ name: 'Hall (my changes).png' }])
  const own = ben.core.listIndexableFiles().map(({ id }) => readFileSync(ben.core.getFile(id)?.storedPath ?? '', 'utf8'))
  expect([own, sent]).toEqual([['by Ben again'], [PICTURE, PICTURE]])
  expect(await saveInto(ann, 'with less light')).toBe('with less light')
  // What he does after he has deleted that is not deleted with it.
  ben.run((core) => core.getDb().exec("UPDATE zv_files SET trashed_at = 1 WHERE original_name LIKE '%my changes%'"))
  await saveInto(ben, 'by Ben once more')
  expect(ben.core.takeUntoldVersions()).toMatchObject([{ name: 'Hall (my changes).png' }])

  // Placed for oneself alone, until one thinks better of it.
  ann.run((core) => {
    core.shareOnDesk('desk', [LETTER], false)
    core.createWidget({ id: 'letter', taskId: 'desk', kind: 'file', content: LETTER })
  })
  sync(ann, ben)
  const carried = async () => {
    for (const { core } of [ann, ann, ben]) await core.carryDeskFiles({})
    return [kept.get(LETTER)?.length, ben.core.arrivalOf(LETTER)]
  }
  expect(await carried()).toEqual([0, 'stays'])
  ann.run((core) => core.shareOnDesk('desk', [LETTER], true))
  expect(await carried()).toEqual([`bytes of ${LETTER}`.length, 'here'])

  // Taken off the desk, he keeps nothing of it.
  ben.run((core) => {
    core.noteForeignRoots({ desk: 'ann' })
    core.pruneSharedDesk('desk')
  })
  expect(ben.core.arrivalOf(PICTURE)).toBe('gone')
})

test('a document leaves the others with its widget, and comes again with it', () => {
  const isShown = () => ben.core.getDb().prepare("SELECT trashed_at IS NULL FROM documents WHERE id = 'plan'").pluck().get()
  ann.run((core) => {
    core.createNode({ id: 'room', kind: 'task', title: 'Room' })
    core.createDocument({ id: 'plan', docType: 'doc', title: 'Plan', body: { type: 'doc' } })
    core.createWidget({ id: 'shows', taskId: 'room', kind: 'doc', content: 'plan' })
    core.stampSharedDesk('room')
  })
  sync(ann, ben)
  expect(isShown()).toBe(1)
  ben.run((core) => core.deleteWidget('shows'))
  sync(ben, ann, ann, ben)
  // Somebody may be writing in it, and bring it back.
  expect(isShown()).toBe(1)
  time += 3 * 60_000
  sync(ben, ann, ann, ben)
  expect(isShown()).toBe(0)
  ben.run((core) => core.restoreWidget('shows'))
  sync(ben, ann, ann, ben)
  expect(isShown()).toBe(1)
})

test('pictures of a document that was shared long ago follow; what others may have named goes only with a yes', async () => {
  const [shown, secret] = ['4', '5'].map((digit) => PICTURE.replaceAll('1', digit)) as [string, string]
  for (const id of [shown, secret]) {
    await ann.core.fileBlobs.write(id, '.png', Buffer.from('bytes'))
    ann.run((core) =>
      core.insertFileRow({ id, originalName: 'Hall.png', mimeType: 'image/png', sizeBytes: 5, ext: '.png', createdAt: 1, parentId: null }),
    )
  }
  ann.run((core) => core.createDocument({ id: 'paper', docType: 'doc', title: 'Paper', body: { type: 'doc' } }))
  const keep = ann.core.getDb().prepare("INSERT INTO doc_snapshots (id, doc_id, at, payload) VALUES (?, 'paper', ?, ?)")
  keep.run('before', 10, `zv-file://${shown}`)
  keep.run('after', 30, `zv-file://${shown} zv-file://${secret}`)
  const files = { id: 'live', named: [shown, secret], own: [], before: { documentId: 'paper', at: 20 } }
  const asked = await ann.core.carryDocumentFiles(files, {})
  expect([kept.has(shown), kept.has(secret), asked.onlyHere]).toEqual([true, false, [{ id: secret, name: 'Hall.png' }]])
  const agreed = await ann.core.carryDocumentFiles({ ...files, agreed: [secret] }, {})
  expect([kept.has(secret), agreed.onlyHere]).toEqual([true, []])
})
