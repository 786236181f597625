import pg from 'pg'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startFaults } from '../test/faults.ts'
import { ask, chat, openWindow, startServices, type TestPerson, type TestServices } from '../test/services.ts'

let running: TestServices
let first = ''
let second = ''
let owner: TestPerson
let friend: TestPerson
let stranger: TestPerson
beforeAll(async () => {
  running = await startServices()
  first = running.first.url
  second = running.second.url
  ;[owner, friend, stranger] = await Promise.all([running.signUp({ firstName: 'Ada' }), running.signUp(), running.signUp()])
  await Promise.all([running.introduce(owner, friend), running.introduce(owner, stranger)])
})
afterAll(() => running.stop())

const put = (person: TestPerson, rootId: string, id: string, more = {}) =>
  ask(second, `PUT /workspace/shared/items/${id}`, person.token, { itemType: 'node', body: {}, rootId, ...more })
const pull = async (person: TestPerson, since = 0) => (await ask(second, `GET /workspace/shared/items?since=${since}`, person.token)).json
const share = (person: TestPerson, rootId: string, invites: object[]) =>
  ask(first, 'POST /workspace/desk/share', person.token, { rootId, invites })

test('who is let in later receives the desk as it stands, and a viewer changes nothing', async () => {
  expect((await share(owner, 'unsynced', [])).status).toBe(404)
  await ask(first, 'PUT /workspace/items/root', owner.token, { itemType: 'node', body: {} })
  expect((await share(stranger, 'root', [])).status).toBe(404)
  await share(owner, 'root', [{ email: 'nobody-yet@example.org' }])
  await put(owner, 'root', 'root')
  await put(owner, 'root', 'old')

  await ask(first, 'PUT /workspace/items/own', friend.token, { itemType: 'node', body: {} })
  await share(friend, 'own', [{ accountId: owner.id }])
  await put(friend, 'own', 'own')
  const { now } = await pull(friend)
  const { json } = await share(owner, 'root', [{ accountId: friend.id, permission: 'view' }])
  expect(json.access).toMatchObject({
    owner: owner.id,
    grants: [{ accountId: friend.id, permission: 'view' }],
    pending: [{ email: 'nobody-yet@example.org' }],
  })
  const pulled = await pull(friend, now)
  expect(pulled.items.map(({ id, isOwn }) => [id, isOwn])).toEqual([
    ['root', false],
    ['old', false],
  ])
  expect((await pull(owner)).items).toMatchObject([{ isOwn: true }, { isOwn: true }, { id: 'own', isOwn: false }])
  expect(pulled).toMatchObject({ roots: expect.arrayContaining(['root', 'own']), owned: ['own'], ownerHandles: { root: owner.handle } })
  expect((await put(friend, 'root', 'new')).status).toBe(403)
  expect((await put(stranger, 'root', 'new')).status).toBe(404)
  expect((await share(friend, 'root', [{ accountId: stranger.id }])).status).toBe(403)
})

test("nobody is let into their own desk by somebody who took its id, nor is the talk about it anybody else's", async () => {
  await ask(first, 'PUT /workspace/items/diary', friend.token, { itemType: 'node', body: {} })
  const talk = { objectKind: 'desk', objectId: 'diary', memberIds: [], title: 'Diary' }
  const conversationId = await chat(first, 'objectChannel', friend.token, talk)
  await ask(first, 'PUT /workspace/items/diary', stranger.token, { itemType: 'node', body: {} })
  expect((await share(stranger, 'diary', [{ accountId: friend.id }])).status).toBe(409)
  expect((await share(stranger, 'diary', [{ email: friend.email }])).status).toBe(409)
  expect((await pull(friend)).roots).not.toContain('diary')
  await share(stranger, 'diary', [])
  expect(await chat(first, 'objectChannel', stranger.token, talk)).not.toBe(conversationId)
})

test("a stranger's desk comes once it is accepted, also to an address that is confirmed later", async () => {
  const [ben, eve] = await Promise.all([running.signUp(), running.signUp()])
  const offer = async (root: string, invite: object) => {
    await ask(first, `PUT /workspace/items/${root}`, eve.token, { itemType: 'node', body: {} })
    return share(eve, root, [invite])
  }
  const asks = async (person: TestPerson) =>
    (await chat(second, 'inbox', person.token)).items as { id: string; kind: string; preview: string }[]

  expect((await offer('bait', { accountId: ben.id })).status).toBe(403)
  expect((await offer('bait', { email: ben.email })).json.access).toMatchObject({ grants: [], pending: [{ email: ben.email }] })
  await offer('more-bait', { email: ben.email })
  expect((await pull(ben)).roots).toEqual([])
  const [request] = await asks(ben)
  expect(request).toMatchObject({ kind: 'contact-request', preview: `@${eve.handle} would like to share 2 desks with you.` })
  await chat(first, 'declineContactRequest', ben.token, { requestId: request?.id })
  expect((await pull(ben)).roots).toEqual([])

  await offer('present', { email: 'zoe@example.org' })
  const zoe = await running.signUp({ email: 'zoe@example.org' })
  expect((await pull(zoe)).roots).toEqual([])
  await chat(first, 'acceptContactRequest', zoe.token, { requestId: (await asks(zoe))[0]?.id })
  expect((await pull(zoe)).roots).toEqual(['present'])
  expect((await offer('second-present', { email: zoe.email })).json.access).toMatchObject({ grants: [{ accountId: zoe.id }], pending: [] })
})

test('what somebody brought to a desk is no longer theirs there once they were put out, also when they are let in again', async () => {
  await ask(first, 'PUT /workspace/items/again', owner.token, { itemType: 'node', body: {} })
  await share(owner, 'again', [{ accountId: friend.id }, { accountId: stranger.id }])
  await put(friend, 'again', 'brought', { itemType: 'document' })
  const isTheirs = async () => (await pull(friend)).items.find(({ id }) => id === 'brought')?.isOwn
  expect(await isTheirs()).toBe(true)
  await ask(first, `DELETE /workspace/desk/share?rootId=again&accountId=${friend.id}`, owner.token)
  await share(owner, 'again', [{ accountId: friend.id }])
  expect(await isTheirs()).toBe(false)
})

test('nobody gets in by sharing a desk at the same moment as its owner', async () => {
  await ask(first, 'PUT /workspace/items/moment', owner.token, { itemType: 'node', body: {} })
  const database = new pg.Client(running.address)
  await database.connect()
  const waiting = () =>
    database.query(`select from pg_locks where locktype = 'advisory' and not granted and database =
    (select oid from pg_database where datname = current_database())`)
  // Both wait in line, the owner first.
  await database.query(`select pg_advisory_lock(hashtext('desk moment'))`)
  const answers = []
  for (const person of [owner, stranger]) {
    answers.push(share(person, 'moment', [{ accountId: person === owner ? friend.id : stranger.id }]))
    await expect.poll(async () => (await waiting()).rowCount).toBe(answers.length)
  }
  await database.end()
  expect((await Promise.all(answers)).map(({ status }) => status)).toEqual([200, 404])
  expect((await pull(stranger)).roots).not.toContain('moment')
})

test('once the last person left, the owner still gets their edits, and a new sharing begins afresh', async () => {
  await ask(first, 'PUT /workspace/items/left', owner.token, { itemType: 'node', body: {} })
  await share(owner, 'left', [{ accountId: friend.id }])
  await put(owner, 'left', 'a')
  const { now } = await pull(owner)
  await put(friend, 'left', 'last-edit')
  const window = await openWindow(first, friend.token)
  await ask(first, `DELETE /workspace/desk/share?rootId=left&accountId=${friend.id}`, friend.token)
  expect(await window.closed).toBe(1012)
  expect((await put(friend, 'left', 'later')).status).toBe(404)
  const pulled = await pull(owner, now)
  expect([pulled.items.map(({ id }) => id), pulled.roots.includes('left')]).toEqual([['last-edit'], false])
  await share(owner, 'left', [{ accountId: stranger.id }])
  const anew = await pull(stranger)
  expect(anew.items.filter(({ id }) => id === 'a')).toEqual([])
  // By this a device that has missed it knows that its rows went with the earlier one.
  const { left = 0 } = anew.begun as Record<string, number>
  expect(left).toBeGreaterThan(pulled.items[0]?.rev ?? Number.POSITIVE_INFINITY)
})

test('a window that comes and goes over a bad line misses no kept edit of two processes', async () => {
  const partitionKey = `l:acct:${owner.id}`
  const line = await startFaults(second)
  const writers = await Promise.all([first, line.url].map((url) => openWindow(url, owner.token)))
  for (const { send } of writers) send('crdtJoin', { partitionKey })
  const writing = Promise.all(
    writers.map(async ({ send }, writer) => {
      for (let n = 0; n < 150; n++) {
        if (n % 20 === 0) line.fault('crdtPush', 'repeat')
        send('crdtPush', { event: { id: `${writer}-${n}`, partitionKey, actor: `${owner.id}:device` } })
        if (n % 10 === 0) await new Promise((done) => setTimeout(done, 5))
      }
    }),
  )
  const seen = new Map<string, number>()
  let after = 0
  while (seen.size < 300) {
    const reader = await openWindow(first, owner.token)
    reader.send('crdtJoin', { partitionKey, after })
    const { events } = (await reader.next('crdtSync')) as { events: { id: string; seq: number }[] }
    for (const { id, seq } of events) {
      expect(seen.has(id)).toBe(false)
      seen.set(id, seq)
    }
    after = events.at(-1)?.seq ?? after
    reader.socket.terminate()
  }
  await writing
  line.stop()
})

test('edits run ahead to those on the desk, under the own name only', async () => {
  await ask(first, 'PUT /workspace/items/live', owner.token, { itemType: 'node', body: {} })
  await share(owner, 'live', [{ accountId: friend.id }, { accountId: stranger.id, permission: 'view' }])
  const partitionKey = 'w:desk:live'
  const [here, there, viewer] = await Promise.all([
    openWindow(first, owner.token),
    openWindow(second, friend.token),
    openWindow(first, stranger.token),
  ])
  for (const { send, next } of [here, there, viewer]) {
    send('crdtJoin', { partitionKey })
    // Frames of one window run in order, so this one is answered after the join.
    send('crdtJoin', { partitionKey: 'l:desk:live' })
    send('presenceJoin', { status: 'online' })
    await next('presenceSnapshot')
  }
  const event = { id: '1', partitionKey, objectId: 'w1', field: 'title', payload: { value: 'new', at: 1 } }
  viewer.send('crdtPush', { event: { ...event, actor: `${stranger.id}:device` } })
  here.send('crdtPush', { event: { ...event, actor: `${friend.id}:device` } })
  here.send('crdtPush', { event: { ...event, actor: `${owner.id}:device` } })
  expect(await there.next('crdtEvent')).toEqual({ event: { ...event, actor: `${owner.id}:device` } })
})

test('those who share a desk see each other on it until one of them leaves', async () => {
  const [host, ann, ben] = await Promise.all([running.signUp(), running.signUp(), running.signUp()])
  await Promise.all([running.introduce(host, ann), running.introduce(host, ben)])
  await ask(first, 'PUT /workspace/items/tour', host.token, { itemType: 'node', body: {} })
  await share(host, 'tour', [{ accountId: ann.id }])
  const [here, there] = await Promise.all([openWindow(first, ann.token), openWindow(second, ben.token)])
  for (const { send, next } of [here, there]) {
    send('presenceJoin', { status: 'online', location: { kind: 'desk', id: 'tour' } })
    expect((await next('presenceSnapshot')).peers).toEqual([])
  }
  await share(host, 'tour', [{ accountId: ben.id }])
  const isThere = { accountId: ben.id, online: true, location: { id: 'tour' } }
  expect(await here.next('presenceUpdate')).toMatchObject(isThere)
  await ask(first, `DELETE /workspace/desk/share?rootId=tour&accountId=${ben.id}`, host.token)
  expect(await here.next('presenceUpdate')).toMatchObject({ accountId: ben.id, online: false })
  for (const { socket } of [here, there]) socket.close()
})

test('a link is read by whoever knows it, changed by its maker, and found by those it was sent to', async () => {
  const token = 'a-token-of-some-length'
  const mint = (person: TestPerson, title: string) =>
    ask(first, 'POST /share', person.token, {
      token,
      kind: 'task',
      snapshot: { task: { title } },
      fromHandle: 'ada',
      scope: 'view',
      expiresAt: Date.now() + 60_000,
    })
  expect((await mint(owner, 'Opening')).json.viewerUrl).toBe(`${first}/share/${token}`)
  expect((await mint(stranger, 'Taken over')).status).toBe(403)
  expect((await ask(second, `GET /share/${token}`)).json.record).toMatchObject({
    snapshot: { task: { title: 'Opening' } },
    scope: 'view',
    kind: 'task',
  })
  const invited = await ask(first, 'POST /share/invite', owner.token, { token, email: friend.email })
  expect(invited.json).toMatchObject({ recipient: { email: friend.email, accountId: friend.id, status: 'accepted' }, emailDelivered: true })
  expect(await running.mailbox.next(friend.email)).toContain(token)
  expect((await ask(second, 'GET /inbox', friend.token)).json.items).toContainEqual(
    expect.objectContaining({ kind: 'share', id: token, title: 'Opening' }),
  )
  expect((await ask(second, `GET /share/recipients?tokens=${token}`, owner.token)).json.byToken).toMatchObject({
    [token]: [{ handle: friend.handle }],
  })
  await ask(first, `PUT /share/${token}/blob?mime=text/plain&name=a.txt`, owner.token, Buffer.from('bytes'))
  expect((await ask(second, `GET /share/${token}/blob`)).text).toBe('bytes')
  const end = async (person: string, makerKey?: string) => (await ask(first, `DELETE /share/${token}`, person, { makerKey })).status
  // Everybody can know the id of an account.
  expect([await end(''), await end('', owner.id), await end(stranger.token, owner.id), await end(owner.token)]).toEqual([
    403, 403, 403, 200,
  ])
  expect([(await ask(second, `GET /share/${token}`)).status, (await ask(second, `GET /share/${token}/blob`)).status]).toEqual([404, 404])
})

test('a link made without an account is changed and ended by its maker alone, and names nobody', async () => {
  const link = (token: string, title: string, makerKey?: string) =>
    ask(first, 'POST /share', '', {
      token,
      kind: 'task',
      scope: 'view',
      fromHandle: 'ada',
      snapshot: { task: { title, widgets: [] } },
      makerKey,
    })
  const end = async (token: string, person: string, makerKey?: string) =>
    (await ask(first, `DELETE /share/${token}`, person, { makerKey })).status
  const [mine, old] = ['a-link-with-a-key', 'a-link-of-an-older-window']
  await link(mine, 'Pay to account 1', 'key')
  await link(old, 'Pay to account 1')
  const others = [
    await link(mine, 'Pay to account 666'),
    await link(mine, 'Pay to account 666', 'guess'),
    await link(old, 'Pay to account 666'),
  ]
  expect(others.map(({ status }) => status)).toEqual([403, 403, 403])
  // The answer was lost, and it came again.
  expect((await link(old, 'Pay to account 1')).status).toBe(200)
  // Whoever reads it has its content too.
  const { record } = (await ask(second, `GET /share/${mine}`)).json
  for (const change of [{ expiresAt: Date.now() + 500 }, { scope: 'copy' }, { kind: 'folder' }])
    expect((await ask(first, 'POST /share', '', { ...(record as object), fromHandle: 'ada', ...change })).status).toBe(403)
  expect((await link(mine, 'Pay to account 2', 'key')).status).toBe(200)
  const page = await ask(second, `GET /share/${mine}`, '', undefined, { accept: 'text/html' })
  expect(page.text).toMatch(/Pay to account 2.*From somebody without an account/s)
  expect((await ask(second, `GET /share/${mine}`)).json.record).toMatchObject({ fromHandle: 'anonymous' })
  expect([await end(mine, ''), await end(mine, stranger.token, 'guess'), await end(mine, owner.token, 'key'), await end(old, '')]).toEqual([
    403, 403, 200, 200,
  ])
})

test('a usable desk goes to one account for each copy, and never above 8 MB', async () => {
  const create = (bundle: string) =>
    ask(first, 'POST /shares/ephemeral', owner.token, { rootId: 'root', title: 'Desk', bundle, expiresAt: null })
  expect((await create('a'.repeat(8 * 2 ** 20))).status).toBe(413)
  const share = (await create('{"format":"ombrix.desk"}')).json.share as { token: string }
  const listed = (await ask(second, 'GET /shares/ephemeral?rootId=root', owner.token)).json.shares
  expect(listed).toMatchObject([{ token: share.token, title: 'Desk', expiresAt: null, opens: 0, sizeBytes: 24 }])
  const fetchCopy = (person: TestPerson, copy: string) => ask(second, `GET /shares/handoff/${share.token}${copy}`, person.token)
  expect((await fetchCopy(friend, 'copy-one')).json).toEqual({ ok: true, title: 'Desk', bundle: '{"format":"ombrix.desk"}' })
  expect((await fetchCopy(stranger, 'copy-one')).status).toBe(409)
  expect((await fetchCopy(stranger, 'copy-two')).status).toBe(200)
  await ask(first, `DELETE /shares/ephemeral/${share.token}`, owner.token)
  expect((await fetchCopy(friend, 'copy-one')).status).toBe(410)
})

test('a live desk takes the next revision only on top of the one that its publisher knows', async () => {
  const start = async () => (await ask(first, 'POST /shares/desks', owner.token, { deskId: 'root' })).json.token
  const token = await start()
  expect(await start()).toBe(token)
  const publish = (base: number) =>
    ask(second, `PUT /shares/desks/${token}/projection`, owner.token, { title: 'Desk', widgets: [] }, { 'if-match': `"${base}"` })
  expect((await publish(0)).json.revision).toBe(1)
  expect(await publish(0)).toMatchObject({ status: 412, json: { revision: 1 } })
  await ask(first, `POST /shares/desks/${token}/pause`, owner.token, { paused: true })
  expect((await publish(1)).json.error).toBe('Publishing is paused for this desk.')
  const asset = (mime: string) =>
    ask(first, `PUT /shares/desks/${token}/assets/a?mime=${encodeURIComponent(mime)}`, owner.token, Buffer.from('<svg/>'))
  expect([(await asset('image/svg+xml')).status, (await asset('text/html')).status, (await asset('image/png')).status]).toEqual([
    415, 415, 200,
  ])
  expect((await ask(first, `DELETE /share/${token}`, owner.token)).status).toBe(200)
  expect((await publish(1)).status).toBe(404)
})
