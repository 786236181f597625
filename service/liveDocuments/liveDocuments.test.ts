import { afterAll, beforeAll, expect, test } from 'vitest'
import * as Y from 'yjs'
import { startFaults } from '../test/faults.ts'
import { ask, openWindow, startServices, type TestPerson, type TestServices, type TestWindow } from '../test/services.ts'

let running: TestServices
let first = ''
let second = ''
let owner: TestPerson
let friend: TestPerson
beforeAll(async () => {
  running = await startServices()
  first = running.first.url
  second = running.second.url
  ;[owner, friend] = await Promise.all([running.signUp(), running.signUp()])
})
afterAll(() => running.stop())

const base64 = (update: Uint8Array) => Buffer.from(update).toString('base64')
const create = (person: TestPerson, id: string, more = {}) =>
  ask(first, 'POST /livedocs', person.token, { id, docType: 'doc', title: 'Paper', body: '{}', ...more })
async function join(window: TestWindow, docId: string) {
  window.send('yjsJoin', { docId })
  const { updates } = (await window.next('yjsSync')) as { updates: string[] }
  const document = new Y.Doc()
  for (const update of updates) Y.applyUpdate(document, Buffer.from(update, 'base64'))
  return { document, count: updates.length, text: () => document.getText('t').toString() }
}

test('two windows write one document, wherever they are connected', async () => {
  await create(owner, 'doc')
  const [here, there] = await Promise.all([openWindow(first, owner.token), openWindow(second, owner.token)])
  for (const window of [here, there]) await join(window, 'doc')
  const written = new Y.Doc()
  written.on('update', (update: Uint8Array) => here.send('yjsUpdate', { docId: 'doc', update: base64(update) }))
  const read = new Y.Doc()
  // The last one is too long for one notification, and equal pieces of it must not melt together.
  const words = [...Array.from({ length: 250 }, (_, n) => `${n} ä 🙂 `), 'a'.repeat(50_000)]
  for (const word of words) written.getText('t').insert(written.getText('t').length, word)
  for (const _ of words) Y.applyUpdate(read, Buffer.from(String((await there.next('yjsUpdate')).update), 'base64'))
  expect(read.getText('t').toString()).toBe(words.join(''))
  // Folded: one for the first 200, and what came after.
  await expect.poll(async () => (await join(there, 'doc')).count).toBeLessThan(100)
  expect((await join(there, 'doc')).text()).toBe(words.join(''))
})

test('what one window saw of an edit is kept, also when it came twice or its sender was cut off', async () => {
  const update = new Y.Doc()
  update.getText('t').insert(0, 'first content')
  const { json } = await create(owner, 'kept', { update: base64(Y.encodeStateAsUpdate(update)) })
  expect(json).toMatchObject({ isNew: true, doc: { ownerAccountId: owner.id, role: 'owner' } })
  expect((await create(owner, 'kept', { update: 'damaged', body: 'other' })).json).toMatchObject({ isNew: false, doc: { body: '{}' } })
  const line = await startFaults(first)
  const [here, there] = await Promise.all([openWindow(line.url, owner.token), openWindow(second, owner.token)])
  for (const window of [here, there]) await join(window, 'kept')
  update.getText('t').insert(0, 'once: ')
  line.fault('yjsUpdate', 'repeat')
  here.send('yjsUpdate', { docId: 'kept', update: base64(Y.encodeStateAsUpdate(update)) })
  await there.next('yjsUpdate')
  line.fault('yjsUpdate', 'refuse')
  here.send('yjsUpdate', { docId: 'kept', update: base64(Y.encodeStateAsUpdate(update)) })
  await here.closed
  expect((await join(there, 'kept')).text()).toBe('once: first content')
  // A damaged one never reaches the others: its sender has to come back.
  there.send('yjsUpdate', { docId: 'kept', update: base64(Buffer.from('no update')) })
  expect(await there.closed).toBe(1011)
  line.stop()
})

test('viewers read, editors write, and who is taken out is out at once', async () => {
  await create(owner, 'rights')
  expect((await ask(first, 'POST /livedocs/rights/invite', owner.token, { handle: 'nobody-has-this' })).json.error).toBe(
    'No user with that handle.',
  )
  expect((await ask(first, 'POST /livedocs/rights/invite-email', owner.token, { email: friend.email })).json.accountId).toBe(friend.id)
  expect((await ask(second, 'PUT /livedocs/rights/body', friend.token, { body: '{"a":1}' })).status).toBe(200)
  // Whoever gets another role has to join anew; a window that is opened before the other service hears of it is closed too.
  const editor = await openWindow(second, friend.token)
  await ask(first, `POST /livedocs/rights/members/${friend.id}/role`, owner.token, { role: 'viewer' })
  expect(await editor.closed).toBe(1012)
  for (const route of ['PUT /livedocs/rights/body', 'POST /livedocs/rights/comments', 'POST /livedocs/rights/files'])
    expect([route, (await ask(second, route, friend.token, { body: 'x' })).status]).toEqual([route, 403])
  expect((await ask(second, 'GET /livedocs', friend.token)).json.docs).toMatchObject([
    { id: 'rights', role: 'viewer', body: '', members: { length: 2 } },
  ])

  const [here, viewer] = await Promise.all([openWindow(first, owner.token), openWindow(second, friend.token)])
  for (const window of [here, viewer]) await join(window, 'rights')
  const update = new Y.Doc()
  update.getText('t').insert(0, 'from a viewer')
  viewer.send('yjsUpdate', { docId: 'rights', update: base64(Y.encodeStateAsUpdate(update)) })
  viewer.send('yjsAwareness', { docId: 'rights', update: 'cursor' })
  await here.next('yjsAwareness')
  expect((await join(here, 'rights')).text()).toBe('')
  await ask(first, `DELETE /livedocs/rights/members/${friend.id}`, owner.token)
  expect(await viewer.closed).toBe(1012)
  expect((await ask(second, 'GET /livedocs/rights', friend.token)).status).toBe(404)
})

test('access that was granted to a wrong address is taken back before anybody has it', async () => {
  await create(owner, 'misdirected')
  await ask(first, 'POST /livedocs/misdirected/invite-email', owner.token, { email: 'wrong@example.org' })
  await ask(first, `DELETE /livedocs/misdirected/members/${encodeURIComponent('Wrong@example.org')}`, owner.token)
  expect((await ask(first, 'GET /livedocs/misdirected', owner.token)).json.doc).toMatchObject({ pending: [] })
  const wrong = await running.signUp({ email: 'wrong@example.org' })
  expect((await ask(first, 'GET /livedocs/misdirected', wrong.token)).status).toBe(404)
})

test("an organisation's document belongs to all its members", async () => {
  const org = (await ask(first, 'POST /orgs', owner.token, { name: 'Studio' })).json.id
  expect((await create(friend, 'orgs-paper', { orgId: org })).status).toBe(404)
  await create(owner, 'orgs-paper', { orgId: org })
  expect((await create(friend, 'orgs-paper')).status).toBe(404)
  await running.hire(owner, org, friend)
  expect((await create(friend, 'orgs-paper', { orgId: org })).json).toMatchObject({ isNew: false, doc: { role: 'editor' } })
})

test('comments reach whoever has the document open, in threads of one level', async () => {
  await create(owner, 'talk')
  await ask(first, 'POST /livedocs/talk/invite', owner.token, { handle: friend.handle })
  const window = await openWindow(second, friend.token)
  await join(window, 'talk')
  const add = async (person: TestPerson, given: object) =>
    (await ask(first, 'POST /livedocs/talk/comments', person.token, given)).json.comment as { id: string; parentId: string }
  const root = await add(owner, { id: 'cmt_1', body: 'Why?', anchor: '{"kind":"local"}', createdAt: 5 })
  expect(await window.next('docComment')).toEqual({ docId: 'talk', comment: root })
  expect(root).toMatchObject({ createdAt: 5, anchor: '{"kind":"local"}', resolved: false, parentId: null })
  const reply = await add(friend, { body: 'So.', parentId: 'cmt_1' })
  expect((await add(owner, { body: 'I see.', parentId: reply.id })).parentId).toBe('cmt_1')
  expect((await ask(second, 'DELETE /livedocs/comments/cmt_1', friend.token)).status).toBe(403)
  await ask(second, 'POST /livedocs/comments/cmt_1/resolve', friend.token, { resolved: true })
  await ask(second, 'PATCH /livedocs/comments/cmt_1/anchor', friend.token, { anchor: '{"kind":"yjs"}' })
  expect((await ask(first, 'GET /livedocs/talk/comments', owner.token)).json.comments).toMatchObject([
    { resolved: true, anchor: '{"kind":"yjs"}' },
    {},
    {},
  ])
  await ask(first, 'DELETE /livedocs/comments/cmt_1', owner.token)
  expect((await ask(first, 'GET /livedocs/talk/comments', owner.token)).json.comments).toEqual([])
  const file = (await ask(first, 'POST /livedocs/talk/files?name=a.txt&mime=text/plain', friend.token, Buffer.from('bytes'))).json.file as {
    id: string
  }
  expect((await ask(second, `GET /livedocs/talk/files/${file.id}`, owner.token)).text).toBe('bytes')
})
