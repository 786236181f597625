import { afterAll, beforeAll, expect, test } from 'vitest'
import { ask, openWindow, startServices, type TestPerson, type TestServices } from '../test/services.ts'

let running: TestServices
let first = ''
let second = ''
beforeAll(async () => {
  running = await startServices()
  first = running.first.url
  second = running.second.url
})
afterAll(() => running.stop())

async function pullAll(url: string, path: string, token: string, since: number, headers = {}) {
  const items: { id: string; rev: number; body: unknown; deleted: boolean }[] = []
  for (let cursor = ''; ; ) {
    const { json } = await ask(url, `GET ${path}?since=${since}&cursor=${cursor}`, token, undefined, headers)
    items.push(...json.items)
    if (!json.more) return { items, now: json.now }
    cursor = json.nextCursor
  }
}

test('a reader that moves its cursor while many write misses nothing', async () => {
  const { token } = await running.signUp()
  const seen = new Set<string>()
  let since = 0
  let writing = true
  const writers = Array.from({ length: 12 }, async (_, writer) => {
    for (let n = 0; n < 50; n++) {
      const url = writer % 2 ? first : second
      expect((await ask(url, `PUT /workspace/items/${writer}-${n}`, token, { itemType: 'node', body: { n } })).status).toBe(200)
    }
  })
  const reader = (async () => {
    for (let last = false; !last; ) {
      last = !writing
      const { items, now } = await pullAll(first, '/workspace/items', token, since)
      for (const { id } of items) seen.add(id)
      since = now
    }
  })()
  await Promise.all(writers)
  writing = false
  await reader
  expect(seen.size).toBe(600)
})

test('of two edits of one revision the second meets the first, and so does a deletion', async () => {
  const { token } = await running.signUp()
  const put = (url: string, body: unknown, baseRev?: number) =>
    ask(url, 'PUT /workspace/items/a', token, { itemType: 'node', body, baseRev })
  const { rev } = (await put(first, { title: 'NUL \u0000 and half a pair \ud800' })).json.item
  const answers = await Promise.all([put(first, { title: 'one' }, rev), put(second, { title: 'two' }, rev)])
  const won = answers.find(({ status }) => status === 200)?.json.item
  expect(answers.find(({ status }) => status === 409)?.json.item).toEqual(won)
  expect((await put(first, {})).status).toBe(409)
  expect((await ask(first, `DELETE /workspace/items/a?baseRev=${rev}`, token)).json.item).toEqual(won)
  const gone = await ask(first, `DELETE /workspace/items/a?baseRev=${won?.rev}`, token)
  expect(gone.json.item).toMatchObject({ deleted: true, body: null, itemType: 'node' })
  // What the service lacks is taken or deleted whatever it is based on, or it would be stuck on its device.
  expect((await ask(first, 'PUT /workspace/items/lost', token, { itemType: 'node', body: {}, baseRev: 7 })).status).toBe(200)
  expect((await ask(first, 'DELETE /workspace/items/never-sent?baseRev=7', token)).status).toBe(200)
})

test('large rows come in pages of bearable size', async () => {
  const { token } = await running.signUp()
  for (let n = 0; n < 6; n++)
    await ask(first, `PUT /workspace/items/${n}`, token, { itemType: 'document', body: { text: 'a'.repeat(3 * 2 ** 20) } })
  expect((await ask(first, 'GET /workspace/items', token)).json).toMatchObject({ more: true, items: { length: 3 } })
  expect((await pullAll(first, '/workspace/items', token, 0)).items.map(({ id }) => id)).toEqual(['0', '1', '2', '3', '4', '5'])
})

test("an organisation's rows reach its members, not its guests, and tell the others at once", async () => {
  const [owner, member, guest] = await Promise.all([running.signUp(), running.signUp(), running.signUp()])
  const org = (await ask(first, 'POST /orgs', owner.token, { name: 'Studio' })).json.id
  const inOrg = { 'x-ombri-org': org }
  await ask(first, 'PUT /workspace/org/items/old', owner.token, { itemType: 'node', body: {}, teamId: 'team' }, inOrg)
  const windows = await Promise.all([openWindow(first, owner.token), openWindow(second, member.token), openWindow(second, guest.token)])
  for (const [at, role] of [[1, 'member'] as const, [2, 'guest'] as const]) {
    await running.hire(owner, org, [owner, member, guest][at] as TestPerson, role)
    expect(await windows[at]?.next('orgWorkspaceChanged')).toEqual({ orgId: org })
  }
  expect((await ask(second, 'GET /workspace/org/items', member.token, undefined, inOrg)).json.items).toMatchObject([
    { id: 'old', teamId: 'team' },
  ])
  expect((await ask(second, 'GET /workspace/org/items', guest.token, undefined, inOrg)).status).toBe(403)

  await ask(first, 'PUT /workspace/org/items/new', owner.token, { itemType: 'node', body: {} }, inOrg)
  expect(await windows[1]?.next('orgWorkspaceChanged')).toEqual({ orgId: org })
  await ask(first, 'PUT /workspace/org/items/new-2', member.token, { itemType: 'node', body: {} }, inOrg)
  // The writer's own notice would have come before the one of somebody else.
  await windows[0]?.next('orgWorkspaceChanged')
  const told = [windows[0], windows[2]].flatMap((window) => window?.frames.filter(({ type }) => type === 'orgWorkspaceChanged'))
  expect(told).toEqual([])

  // Who becomes a member later gets all that is older.
  const { now } = (await ask(first, 'GET /workspace/org/items', owner.token, undefined, inOrg)).json
  await ask(first, `POST /orgs/${org}/members/${guest.id}`, owner.token, { role: 'member' })
  expect((await pullAll(first, '/workspace/org/items', guest.token, now, inOrg)).items).toHaveLength(3)
})

test('bytes come back as sent, replaced as a whole, and gone once deleted', async () => {
  const { token } = await running.signUp()
  const bytes = Buffer.alloc(3 * 2 ** 20, 7)
  const get = () => fetch(`${second}/workspace/files/f`, { headers: { authorization: `Bearer ${token}` } })
  expect((await get()).status).toBe(404)
  await ask(first, 'PUT /workspace/files/f?name=a%20%C3%A4.png&mime=image/png&ext=.png', token, Buffer.from('old'))
  await ask(first, 'PUT /workspace/files/f?name=a%20%C3%A4.png&mime=image/png&ext=.png', token, bytes)
  const answer = await get()
  expect([answer.headers.get('content-type'), answer.headers.get('content-disposition')]).toEqual([
    'image/png',
    "inline; filename*=UTF-8''a%20%C3%A4.png",
  ])
  expect(Buffer.from(await answer.arrayBuffer()).equals(bytes)).toBe(true)
  // What was saved earlier may arrive later.
  for (const savedAt of [2, 1]) await ask(first, `PUT /workspace/files/f?savedAt=${savedAt}`, token, Buffer.from(`version ${savedAt}`))
  expect(await (await get()).text()).toBe('version 2')
  await ask(first, 'DELETE /workspace/files/f', token)
  expect((await get()).status).toBe(404)
  expect((await ask(first, 'PUT /workspace/files/big', token, Buffer.alloc(51 * 2 ** 20))).status).toBe(413)
})

test('a file of a shared desk comes in pieces, goes on after a cut, and is for the people of the desk alone', async () => {
  const [owner, guest, reader, stranger] = await Promise.all([running.signUp(), running.signUp(), running.signUp(), running.signUp()])
  for (const person of [guest, reader]) await running.introduce(owner, person)
  const desk = `desk-${owner.id}`
  await ask(first, `PUT /workspace/items/${desk}`, owner.token, { itemType: 'node', body: {} })
  const invites = [
    { accountId: guest.id, permission: 'edit' },
    { accountId: reader.id, permission: 'view' },
  ]
  await ask(first, 'POST /workspace/desk/share', owner.token, { rootId: desk, invites })
  const bytes = Buffer.from('0123456789')
  const path = `/workspace/shared/files/plan?rootId=${desk}`
  const put = (url: string, token: string, from: number, part: Buffer, name = 'plan.pdf') =>
    ask(url, `PUT ${path}&size=10&from=${from}&name=${name}&ext=.pdf&mime=application/pdf`, token, part)

  expect((await put(first, guest.token, 10, Buffer.alloc(0))).json).toMatchObject({ have: 0 })
  expect((await put(first, guest.token, 0, bytes.subarray(0, 4))).json).toMatchObject({ isWhole: false, have: 4 })
  const ahead = await put(second, guest.token, 6, bytes.subarray(6))
  expect([ahead.status, ahead.json]).toMatchObject([409, { have: 4 }])
  expect((await put(second, guest.token, 4, bytes.subarray(4))).json).toMatchObject({ isWhole: true })
  // Bytes never change under one id.
  expect((await put(first, owner.token, 0, Buffer.from('other word'))).json).toMatchObject({ isWhole: true })

  const readAs = async ({ token }: TestPerson) => (await ask(first, `GET ${path}&from=3`, token)).text
  expect(await readAs(reader)).toBe('3456789')
  expect((await put(first, reader.token, 0, bytes)).status).toBe(403)
  expect((await ask(first, `GET ${path}&from=0`, stranger.token)).status).toBe(404)
  const listed = async ({ token }: TestPerson) => (await ask(first, 'GET /workspace/shared/files?since=0', token)).json.files
  expect(await listed(reader)).toMatchObject([{ rootId: desk, id: 'plan', name: 'plan.pdf', size: 10, stays: false }])

  // What the sender's own devices have had from here is not sent again.
  await ask(first, 'PUT /workspace/files/film?ext=.mp4&mime=video/mp4', owner.token, Buffer.from('film'))
  const film = `/workspace/shared/files/film?rootId=${desk}&ext=.mp4&mime=video/mp4`
  expect((await ask(second, `PUT ${film}&size=4&from=4`, owner.token, Buffer.alloc(0))).json).toMatchObject({ isWhole: true })
  expect((await ask(first, `GET ${film}&from=0`, guest.token)).text).toBe('film')

  // Whoever brought it brings its newer version too, and nobody else.
  for (const [person, savedAt, text] of [
    [owner, 5, 'reel'],
    [guest, 9, 'fake'],
    [owner, 3, 'late'],
  ] as const)
    await ask(first, `PUT ${film}&size=4&from=0&savedAt=${savedAt}`, person.token, Buffer.from(text))
  expect((await ask(first, `GET ${film}&from=0&savedAt=5`, guest.token)).text).toBe('reel')
  expect((await ask(first, `GET ${film}&from=2&savedAt=0`, guest.token)).status).toBe(404)

  await ask(first, `PUT /workspace/shared/files/tool?rootId=${desk}&size=10&from=0&name=tool.exe&ext=.exe`, owner.token, Buffer.alloc(0))
  expect(await listed(guest)).toMatchObject([{ id: 'plan' }, { id: 'film' }, { id: 'tool', stays: true }])
  // Kept by its owner at first, even where the owner's own workspace has it here.
  await ask(first, 'PUT /workspace/files/letter?ext=.pdf', owner.token, Buffer.from('dear'))
  const letter = `/workspace/shared/files/letter?rootId=${desk}&ext=.pdf`
  await ask(first, `PUT ${letter}&size=4&from=4&stays=1`, owner.token, Buffer.alloc(0))
  expect((await ask(first, `GET ${letter}&from=0`, guest.token)).status).toBe(404)
  await ask(first, `PUT ${letter}&size=4&from=4`, owner.token, Buffer.alloc(0))
  expect((await ask(first, `GET ${letter}&from=0`, guest.token)).text).toBe('dear')
  await ask(first, `DELETE /workspace/desk/share?rootId=${desk}&accountId=${reader.id}`, owner.token)
  expect(await listed(reader)).toEqual([])
  expect((await ask(first, `GET ${path}&from=0`, reader.token)).status).toBe(404)
})
