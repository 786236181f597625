import { afterAll, beforeAll, expect, test } from 'vitest'
import { ask, openWindow, startServices, type TestPerson, type TestServices } from '../test/services.ts'

let running: TestServices
let url = ''
let owner: TestPerson
let member: TestPerson
let org = ''
beforeAll(async () => {
  running = await startServices()
  url = running.first.url
  ;[owner, member] = await Promise.all([running.signUp({ email: 'ada@studio.example', firstName: 'Ada' }), running.signUp()])
  org = (await ask(url, 'POST /orgs', owner.token, { name: 'Studio' })).json.id
  await running.hire(owner, org, member)
})
afterAll(() => running.stop())
const as = (person: TestPerson, route: string, body?: unknown) => ask(url, route, person.token, body)

test('somebody invited by address joins once the address is theirs and they say yes', async () => {
  expect((await as(owner, `POST /orgs/${org}/members`, { email: 'later@studio.example', role: 'guest' })).json.added).toBe(false)
  // Whoever signs up with a foreign address and cannot read its mail gets nothing.
  const claimed = await ask(url, 'POST /accounts/signup', '', { email: 'later@studio.example', password: 'correct horse' })
  expect((await ask(url, 'GET /orgs', claimed.json.sessionToken)).json.orgs).toEqual([])
  const code = await running.mailbox.codeFor('later@studio.example')
  const join = () => ask(url, `POST /orgs/${org}/invitation`, claimed.json.sessionToken, { isWelcome: true })
  expect((await join()).status).toBe(404)
  await ask(url, 'POST /auth/verify-email', claimed.json.sessionToken, { code })
  expect((await ask(url, 'GET /orgs', claimed.json.sessionToken)).json.orgs).toEqual([])
  const inbox = (await ask(url, 'POST /chat/inbox', claimed.json.sessionToken, {})).json as unknown as { result: { items: object[] } }
  expect(inbox.result.items).toMatchObject([{ kind: 'org-invitation', id: org, title: 'Studio', unread: 1 }])
  await join()
  expect((await ask(url, 'GET /orgs', claimed.json.sessionToken)).json.orgs).toMatchObject([
    { id: org, role: 'guest', memberCount: 3, domain: 'studio.example' },
  ])
  await ask(url, `DELETE /orgs/${org}/members/${claimed.json.account.id}`, claimed.json.sessionToken)
  expect((await ask(url, `GET /orgs/${org}`, claimed.json.sessionToken)).status).toBe(404)
})

test('whoever has the list of members open hears who comes and goes, and sees at once who of them is there', async () => {
  const guest = await running.signUp()
  const [window, theirs] = [await openWindow(running.second.url, owner.token), await openWindow(url, guest.token)]
  for (const { send, next } of [window, theirs]) {
    send('presenceJoin', { status: 'online' })
    await next('presenceSnapshot')
  }
  await running.hire(owner, org, guest, 'guest')
  expect(await window.next('orgPeopleChanged')).toEqual({ orgId: org })
  expect(await window.next('presenceUpdate')).toMatchObject({ accountId: guest.id, online: true })
  expect((await theirs.next('presenceSnapshot')).peers).toMatchObject([{ accountId: owner.id, status: 'online' }])
  await as(guest, `DELETE /orgs/${org}/members/${guest.id}`)
  expect(await window.next('presenceUpdate')).toMatchObject({ accountId: guest.id, online: false })
  expect(await window.next('orgPeopleChanged')).toEqual({ orgId: org })
  expect((await theirs.next('presenceSnapshot')).peers).toEqual([])
  for (const { socket } of [window, theirs]) socket.close()
})

test('only owners make owners, and one always stays', async () => {
  await as(owner, `POST /orgs/${org}/members/${member.id}`, { role: 'admin' })
  expect((await as(member, `POST /orgs/${org}/members/${member.id}`, { role: 'owner' })).status).toBe(403)
  expect((await as(member, `DELETE /orgs/${org}/members/${owner.id}`)).status).toBe(403)
  expect((await as(owner, `DELETE /orgs/${org}/members/${owner.id}`)).status).toBe(409)
  await as(owner, `POST /orgs/${org}/members/${member.id}`, { role: 'member' })
  expect((await as(member, `POST /orgs/${org}/members/${owner.id}`, { role: 'guest' })).status).toBe(403)
})

test('the people map takes hours and place from the office, and refuses a circle of managers', async () => {
  const office = (
    await as(owner, `POST /orgs/${org}/offices`, { name: 'Lisbon', kind: 'hub', lat: 38.7, lng: -9.1, tzOffsetMin: 60, workStart: 10 })
  ).json.id
  const profile = (person: TestPerson, fields: object, by = owner) => as(by, `POST /orgs/${org}/members/${person.id}/profile`, fields)
  await profile(member, { officeId: office, managerAccountId: owner.id, workEnd: 16, title: 'Potter' })
  expect((await profile(owner, { managerAccountId: member.id })).status).toBe(409)
  expect((await profile(owner, { title: 'Boss' }, member)).status).toBe(403)
  await as(owner, `POST /orgs/${org}/members/${member.id}/lines`, { target: owner.id, kind: 'matrix' })
  await ask(url, `PUT /orgs/${org}/members/${member.id}/photo`, member.token, Buffer.from('a picture'), { 'content-type': 'image/png' })
  const { people } = (await as(member, `GET /orgs/${org}/people-map`)).json as unknown as {
    people: { accountId: string; photoUrl: string }[]
  }
  const mapped = people.find(({ accountId }) => accountId === member.id)
  expect(mapped).toMatchObject({
    title: 'Potter',
    officeId: office,
    managerAccountId: owner.id,
    lat: 38.7,
    tzOffsetMin: 60,
    workWindow: { start: 10, end: 16 },
    relationships: [{ toAccountId: owner.id, kind: 'matrix' }],
  })
  expect((await as(owner, `GET ${mapped?.photoUrl}`)).text).toBe('a picture')
  await as(owner, `DELETE /orgs/${org}/offices/${office}`)
  await profile(member, { title: null })
  const { profiles } = (await as(owner, `GET /orgs/${org}`)).json as unknown as { profiles: object[] }
  expect(profiles).toContainEqual(expect.objectContaining({ accountId: member.id, officeId: null, title: null, workEnd: 16 }))
})

test('whoever looks after an organisation limits its assistants, and every member reads the limit', async () => {
  const policy = { ceiling: 'ask', standard: 'suggest' }
  expect((await as(member, `PUT /orgs/${org}/autonomy`, policy)).status).toBe(403)
  expect((await as(owner, `PUT /orgs/${org}/autonomy`, { ceiling: 'everything', standard: null })).status).toBe(400)
  await as(owner, `PUT /orgs/${org}/autonomy`, policy)
  expect((await as(member, `GET /orgs/${org}/autonomy`)).json).toEqual({ ok: true, ...policy })
})

test('what a member made for the organisation stays with it when they go, whoever shared or opened it first', async () => {
  const [boss, leaver] = await Promise.all([running.signUp(), running.signUp()])
  const company = (await as(boss, 'POST /orgs', { name: 'Acme' })).json.id
  await running.hire(boss, company, leaver)
  const put = (id: string) =>
    ask(url, `PUT /workspace/org/items/${id}`, leaver.token, { itemType: 'node', body: {} }, { 'x-ombri-org': company })
  const share = (rootId: string) => as(leaver, 'POST /workspace/desk/share', { rootId, invites: [{ accountId: boss.id }] })
  await put('fair')
  await as(leaver, 'PUT /workspace/items/diary', { itemType: 'node', body: {} })
  for (const root of ['fair', 'diary']) await share(root)
  await as(leaver, 'PUT /workspace/shared/items/fair', { itemType: 'node', body: { title: 'Fair' }, rootId: 'fair' })
  await as(leaver, 'POST /livedocs', { id: 'handbook', docType: 'doc', title: 'Handbook', orgId: company })
  await as(leaver, 'POST /livedocs', { id: 'poems', docType: 'doc', title: 'Poems' })

  await as(boss, `DELETE /orgs/${company}/members/${leaver.id}`)
  const statuses = await Promise.all(
    ['GET /livedocs/handbook', 'PUT /livedocs/handbook', 'DELETE /livedocs/handbook', 'GET /livedocs/poems'].map(
      async (route) => (await as(leaver, route, route.startsWith('GET') ? undefined : {})).status,
    ),
  )
  expect(statuses).toEqual([404, 404, 404, 200])
  expect((await as(leaver, 'GET /workspace/shared/items')).json).toMatchObject({ roots: ['diary'], items: [] })
  expect((await as(boss, 'GET /workspace/shared/items')).json).toMatchObject({
    roots: expect.arrayContaining(['fair', 'diary']),
    owned: ['fair'],
    inherited: ['fair'],
    items: [{ id: 'fair', body: { title: 'Fair' } }],
  })
  expect((await as(boss, 'GET /livedocs/handbook')).json.doc).toMatchObject({ ownerAccountId: boss.id, members: [{ role: 'owner' }] })
})

test('a desk of a member does not become the organisation’s because somebody there takes its id', async () => {
  const [boss, member, friend] = await Promise.all([running.signUp(), running.signUp(), running.signUp()])
  await running.introduce(member, friend)
  const company = (await as(boss, 'POST /orgs', { name: 'Acme' })).json.id
  await running.hire(boss, company, member)
  const share = () => as(member, 'POST /workspace/desk/share', { rootId: 'letters', invites: [{ accountId: friend.id }] })
  const { rev } = (await as(member, 'PUT /workspace/items/letters', { itemType: 'node', body: {} })).json.item
  await share()
  // Shared, it lies in their own workspace no more.
  await as(member, `DELETE /workspace/items/letters?baseRev=${rev}`)
  await ask(url, 'PUT /workspace/org/items/letters', boss.token, { itemType: 'node', body: {} }, { 'x-ombri-org': company })
  await as(member, `DELETE /workspace/desk/share?rootId=letters&accountId=${friend.id}`)
  await share()
  await as(boss, `DELETE /orgs/${company}/members/${member.id}`)
  expect((await as(boss, 'GET /workspace/shared/items')).json.roots).toEqual([])
  expect((await as(member, 'GET /workspace/shared/items')).json.owned).toEqual(['letters'])
})

test('a guest sees the tasks assigned to them and no others, and can only mark them done', async () => {
  const guest = await running.signUp()
  await running.hire(owner, org, guest, 'guest')
  const inOrg = { 'x-ombri-org': org }
  const put = (id: string, body: object) => ask(url, `PUT /workspace/org/items/${id}`, owner.token, { itemType: 'node', body }, inOrg)
  const task = { kind: 'work_item', parent_id: 'fair', work_item_state: 'open' }
  await put('fair', { kind: 'task', title: 'Spring fair', description: `Ask ${guest.id}` })
  await put('hall', { ...task, title: 'Book the hall', assignee_ids: JSON.stringify([guest.id]), edited: { title: 5, _: 5 } })
  await put('cake', { ...task, title: 'Bake', assignee_ids: JSON.stringify([owner.id]) })
  const tasks = async () => (await as(guest, `GET /orgs/${org}/tasks`)).json.tasks
  const hall = { id: 'hall', title: 'Book the hall', desk: 'Spring fair', due: null }
  expect(await tasks()).toEqual([{ ...hall, isDone: false }])
  expect((await as(guest, `POST /orgs/${org}/tasks/cake`, { isDone: true })).status).toBe(404)
  expect((await as(guest, `POST /orgs/${org}/tasks/hall`, { isDone: true, title: 'Mine' })).status).toBe(200)
  expect(await tasks()).toEqual([{ ...hall, isDone: true }])
  const { items } = (await ask(url, 'GET /workspace/org/items', member.token, undefined, inOrg)).json
  expect(items.find(({ id }) => id === 'hall')?.body).toMatchObject({
    title: 'Book the hall',
    work_item_state: 'completed',
    status: 'done',
    edited: { title: 5, status: expect.any(Number) },
  })
})
