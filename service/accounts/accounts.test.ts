import { unzipSync } from 'fflate'
import pg from 'pg'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startService } from '../service.ts'
import { ask, fromSomewhere, startServices, type TestServices } from '../test/services.ts'
import { fromBase32, timeCode, toBase32 } from './secondFactor.ts'

let running: TestServices
let first = ''
let second = ''
beforeAll(async () => {
  running = await startServices()
  first = running.first.url
  second = running.second.url
})
afterAll(() => running.stop())

const logIn = (email: string, more = {}) =>
  ask(second, 'POST /accounts/login', '', { email, password: 'correct horse', ...more }, fromSomewhere())
async function inDatabase(sql: string, values: unknown[]) {
  const client = new pg.Client(running.address)
  await client.connect()
  return client.query(sql, values).finally(() => client.end())
}

test('one signs up, in on another device, and out', async () => {
  const { email, token, id } = await running.signUp({ email: 'Ada@Example.org', firstName: 'Ada', lastName: 'Lind' })
  const again = await ask(first, 'POST /accounts/signup', '', { email: 'ada@example.org', password: 'something else' }, fromSomewhere())
  expect(again).toMatchObject({ status: 409, json: { error: 'An account with this email address exists already.' } })
  const { json } = await logIn(email)
  expect(json.account).toMatchObject({ id, handle: 'ada', name: 'Ada Lind', emailVerified: true })
  expect((await ask(first, 'POST /accounts/logout', token)).status).toBe(200)
  expect((await ask(second, 'GET /accounts/me', token)).status).toBe(401)
  const renamed = await ask(second, 'POST /accounts/profile', json.sessionToken, { firstName: ' Ida ', lastName: null })
  expect(renamed.json.account).toMatchObject({ firstName: 'Ida', lastName: null })
})

test('one who has a whole network of addresses is one who guesses', async () => {
  const guess = (n: number, network = '2001:db8:1:2') =>
    ask(first, 'POST /auth/desktop', '', { code: 'guess', codeVerifier: 'guess' }, { 'x-forwarded-for': `${network}::${n.toString(16)}` })
  const answers = await Promise.all(Array.from({ length: 52 }, (_, n) => guess(n)))
  expect(answers.filter(({ status }) => status === 429)).toHaveLength(2)
  expect((await guess(1, '2001:db8:1:3')).status).toBe(400)
})

test('guesses end after ten at one place, which locks nobody out elsewhere; a right password is none', async () => {
  const { email } = await running.signUp()
  const place = fromSomewhere()
  const there = (password: string) => ask(second, 'POST /accounts/login', '', { email, password }, place)
  for (let n = 0; n < 12; n++) expect((await there('correct horse')).status).toBe(200)
  const guesses = await Promise.all(Array.from({ length: 14 }, () => there('guess')))
  expect(guesses.filter(({ status }) => status === 429)).toHaveLength(4)
  expect((await there('correct horse')).json.error).toBe('Too many attempts. Wait 15 minutes, then try again.')
  expect((await logIn(email)).status).toBe(200)
  // From many places together they end after a hundred.
  await inDatabase('update attempts set count = 100 where key = $1', [`account:${email}`])
  expect((await logIn(email)).status).toBe(429)
})

test('new codes give no more than fifty tries a day', async () => {
  const { json } = await ask(first, 'POST /accounts/signup', '', { email: 'slow@example.org', password: 'correct horse' }, fromSomewhere())
  const confirm = (code: string) => ask(first, 'POST /auth/verify-email', json.sessionToken, { code })
  expect((await confirm('guess')).status).toBe(400)
  await inDatabase('update attempts set count = 50 where key = $1', [`codesOfDay:${json.account.id} verify`])
  await ask(first, 'POST /auth/resend-verification', json.sessionToken)
  expect((await confirm(await running.mailbox.codeFor('slow@example.org'))).status).toBe(429)
})

test('the second factor: a published code, one use for each, recovery codes', async () => {
  // From the published vectors for time-based codes, with the last six digits.
  const secret = toBase32(Buffer.from('12345678901234567890'))
  expect(fromBase32(secret).toString()).toBe('12345678901234567890')
  expect([59, 1111111109, 20000000000].map((at) => timeCode(secret, Math.floor(at / 30)))).toEqual(['287082', '081804', '353130'])

  const { email, token } = await running.signUp()
  const setup = (await ask(first, 'POST /account/2fa/setup', token)).json as unknown as { secret: string; otpauthUrl: string }
  const code = (steps = 0) => timeCode(setup.secret, Math.floor(Date.now() / 30_000) + steps)
  const enabled = await ask(first, 'POST /account/2fa/enable', token, { code: code(-1) })
  const [recovery] = enabled.json.recoveryCodes as string[]
  expect((await logIn(email)).json).toMatchObject({ twoFactorRequired: true, error: 'Enter your authentication code.' })
  const used = code()
  expect((await logIn(email, { totp: used })).status).toBe(200)
  expect((await logIn(email, { totp: used })).status).toBe(401)
  expect((await logIn(email, { totp: recovery })).status).toBe(200)
  expect((await logIn(email, { totp: recovery })).status).toBe(401)
  expect((await ask(first, 'GET /account/2fa', token)).json).toEqual({ ok: true, enabled: true, pending: false })
})

test('a service with another key does not start, since nobody with a second factor could sign in there', async () => {
  const settings = { ...running.settings, key: Buffer.alloc(32), port: 0 }
  await expect(startService({ address: running.address, settings })).rejects.toThrow('sealed with another key')
})

test('a closed account is archived, restored with its rows, and erased in the end', async () => {
  const person = await running.signUp()
  const friend = await running.signUp()
  const own = (route: string, body?: unknown) => ask(first, route, person.token, body)
  await own('PUT /workspace/items/a', { itemType: 'node', body: { title: 'kept' } })
  await own('POST /share', { token: 'a-link-that-is-revoked', kind: 'task', snapshot: {}, scope: 'view' })
  const org = (await own('POST /orgs', { name: 'Studio' })).json.id
  await running.hire(person, org, friend)
  await own('POST /livedocs', { id: 'shared-paper', docType: 'doc', title: 'Paper' })
  await own('POST /livedocs/shared-paper/invite', { handle: friend.handle })
  await own('POST /livedocs', { id: 'handbook', docType: 'doc', title: 'Handbook', orgId: org })

  expect((await own('POST /accounts/me/close', { confirm: 'close' })).json.error).toBe('confirm_required')
  expect((await own('POST /accounts/me/close', { confirm: 'CLOSE', password: 'correct horse' })).json.error).toBe('sole_owner')
  await own(`POST /orgs/${org}/members/${friend.id}`, { role: 'owner' })
  await own('POST /accounts/me/close/email-code', {})
  const emailCode = await running.mailbox.codeFor(person.email)
  const closed = await own('POST /accounts/me/close', { confirm: 'CLOSE', emailCode })
  expect(closed.json).toMatchObject({ ok: true, closed: true })
  expect(closed.json.notRestorable).toEqual([
    'Links you shared: they stay revoked.',
    `The shared document “Handbook” was passed to @${friend.handle}.`,
    `The shared document “Paper” was passed to @${friend.handle}.`,
  ])
  expect((await own('GET /accounts/me')).status).toBe(401)
  expect((await logIn(person.email)).json).toMatchObject({ code: 'account_archived', archived: { eraseAt: closed.json.eraseAt } })
  expect((await ask(first, 'GET /share/a-link-that-is-revoked')).status).toBe(404)

  const restore = (body: object) => ask(second, 'POST /accounts/restore', '', { email: person.email, ...body }, fromSomewhere())
  expect((await restore({ password: 'guess' })).json.error).toBe('invalid_credentials')
  const back = (await restore({ password: 'correct horse' })).json
  expect((await ask(first, 'GET /workspace/items', back.sessionToken)).json.items[0]).toMatchObject({ id: 'a', body: { title: 'kept' } })

  await ask(first, 'POST /accounts/me/close', back.sessionToken, { confirm: 'CLOSE', password: 'correct horse' })
  await inDatabase('update accounts set erase_at = 1 where id = $1', [person.id])
  await inDatabase(`update jobs set due_at = 1 where id = 'clean-up'`, [])
  await expect.poll(async () => (await inDatabase('select 1 from items where scope = $1', [`acct:${person.id}`])).rowCount).toBe(0)
  await expect.poll(async () => (await inDatabase('select 1 from accounts where id = $1', [person.id])).rowCount).toBe(0)
  for (const id of ['shared-paper', 'handbook']) expect((await ask(first, `GET /livedocs/${id}`, friend.token)).status).toBe(200)
})

test('the export holds all that is mine and nothing of others', async () => {
  const [me, other] = await Promise.all([running.signUp(), running.signUp()])
  for (const { token } of [me, other]) {
    for (let n = 0; n < 3; n++)
      await ask(first, `PUT /workspace/items/row-${n}`, token, { itemType: 'node', body: { of: token === me.token ? 'mine' : 'theirs' } })
    await ask(first, 'PUT /workspace/files/picture?ext=.png', token, Buffer.from(token === me.token ? 'my bytes' : 'their bytes'))
  }
  const response = await fetch(`${first}/accounts/me/export`, { headers: { authorization: `Bearer ${me.token}` } })
  expect(response.headers.get('content-type')).toBe('application/zip')
  const files = unzipSync(new Uint8Array(await response.arrayBuffer()))
  const text = (name: string) => Buffer.from(files[name] ?? []).toString()
  expect(text('workspace.jsonl').trim().split('\n')).toHaveLength(3)
  expect(text('files/picture.png')).toBe('my bytes')
  expect(JSON.parse(text('account.json'))[0]).toMatchObject({ email: me.email })
  expect(Object.keys(files).map(text).join()).not.toMatch(/theirs|their bytes|password/)
})

test('a preference comes back as it was', async () => {
  const { token } = await running.signUp()
  const value = { list: [1, null, 'NUL \u0000'] }
  expect((await ask(first, 'GET /account/preferences/layout', token)).json.value).toBe(null)
  await ask(first, 'PUT /account/preferences/layout', token, { value })
  expect((await ask(second, 'GET /account/preferences/layout', token)).json.value).toEqual(value)
})
