// For tests: real services, two side by side on a fresh database, with people who sign up and a mailbox that gets their codes.
import { createHash, randomBytes, randomInt } from 'node:crypto'
import { mkdtempSync, rmSync } from 'node:fs'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import pg from 'pg'
import { SMTPServer } from 'smtp-server'
import WebSocket from 'ws'
import type { InboxItem } from '../../shared/service/accounts.ts'
import { openPostgres } from '../postgres.ts'
import { startService } from '../service.ts'
import { readSettings, type Settings } from '../settings.ts'

async function onServer(address: string, sql: string) {
  const client = new pg.Client(address)
  await client.connect()
  await client.query(sql).finally(() => client.end())
}

/** A real mail server; every mail is kept as it came. */
async function startMailbox() {
  const mails: { to: string; text: string }[] = []
  const server = new SMTPServer({
    authOptional: true,
    disabledCommands: ['STARTTLS'],
    onData(stream, { envelope }, done) {
      let text = ''
      stream.on('data', (part) => {
        text += part
      })
      stream.on('end', () => {
        for (const { address } of envelope.rcptTo) mails.push({ to: address, text })
        done()
      })
    },
  })
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done))
  async function next(to: string): Promise<string> {
    for (;;) {
      const at = mails.findLastIndex((mail) => mail.to === to.toLowerCase())
      if (at >= 0) return mails.splice(at, 1)[0]?.text ?? ''
      await new Promise((done) => setTimeout(done, 10))
    }
  }
  return {
    url: `smtp://127.0.0.1:${(server.server.address() as AddressInfo).port}`,
    /** The newest mail to this address; it is taken out. */
    next,
    codeFor: async (to: string) => /code is (\d{6})/.exec(await next(to))?.[1] ?? '',
    stop: () => new Promise<void>((done) => server.close(done)),
  }
}

export interface TestPerson {
  id: string
  email: string
  handle: string
  token: string
}
export async function startServices(more: Partial<Settings> = {}) {
  // Made once for each checkout; test files that run at the same time share it. Not in the project, which may lie where only
  // root may enter.
  const checkout = createHash('sha256')
    .update(import.meta.dirname)
    .digest('hex')
    .slice(0, 12)
  const postgres = await openPostgres(join(tmpdir(), `ombrixdesk-test-${checkout}`))
  const folder = mkdtempSync(join(tmpdir(), 'service-'))
  const name = `test_${process.pid}_${Date.now()}`
  await onServer(postgres.address, `create database ${name}`)
  const address = Object.assign(new URL(postgres.address), { pathname: `/${name}` }).href
  const mailbox = await startMailbox()
  const key = randomBytes(32).toString('base64')
  const settings = { ...readSettings({ DATA: folder, SERVICE_KEY: key, SMTP_URL: mailbox.url, TRUST_PROXY: '1', PORT: '0' }), ...more }
  const start = () => startService({ address, settings: { ...settings, port: 0 } })
  const [first, second] = await Promise.all([start(), start()])
  return {
    first,
    second,
    address,
    settings,
    mailbox,
    /** One more service on the same database. */
    start,
    /** Somebody new, whose address is confirmed. */
    async signUp(fields: { email?: string; firstName?: string; lastName?: string; password?: string } = {}): Promise<TestPerson> {
      const email = fields.email ?? `person${people++}@example.org`
      const { json } = await ask(first.url, 'POST /accounts/signup', '', { email, password: 'correct horse', ...fields }, fromSomewhere())
      const code = await mailbox.codeFor(email)
      await ask(first.url, 'POST /auth/verify-email', json.sessionToken, { code })
      return { id: json.account.id, email: json.account.email, handle: json.account.handle, token: json.sessionToken }
    },
    /** People who are in touch: what one shares with the other is there at once. */
    async introduce(one: TestPerson, other: TestPerson) {
      await chat(first.url, 'inviteContact', one.token, { email: other.email })
      const { items } = await chat(first.url, 'inbox', other.token)
      const request = items.find(({ kind, preview }: InboxItem) => kind === 'contact-request' && preview.startsWith(`@${one.handle} `))
      await chat(first.url, 'acceptContactRequest', other.token, { requestId: request?.id })
    },
    /** Invites somebody into an organisation, who says yes. */
    async hire(owner: TestPerson, org: string, person: TestPerson, role: 'member' | 'guest' = 'member') {
      const { json } = await ask(first.url, `POST /orgs/${org}/members`, owner.token, { email: person.email, role })
      if (json.asked) await ask(first.url, `POST /orgs/${org}/invitation`, person.token, { isWelcome: true })
    },
    async stop() {
      await Promise.all([first.stop(), second.stop(), mailbox.stop()])
      await onServer(postgres.address, `drop database ${name} with (force)`)
      await postgres.stop()
      rmSync(folder, { recursive: true, force: true })
    },
  }
}
export type TestServices = Awaited<ReturnType<typeof startServices>>

let people = 0
/** Each computer may try only so often. */
export const fromSomewhere = () => ({ 'x-forwarded-for': `10.${randomInt(256)}.${randomInt(256)}.${randomInt(256)}` })

interface Item {
  id: string
  rev: number
  deleted: boolean
  body: unknown
  isOwn?: boolean
}
/** Whatever the routes answer; a test reads what its route gives. */
export interface Answered {
  ok: boolean
  error: string
  items: Item[]
  item: Item
  more: boolean
  nextCursor: string
  now: number
  roots: string[]
  id: string
  token: string
  revision: number
  account: { id: string; email: string; handle: string; emailVerified: boolean }
  sessionToken: string
  // biome-ignore lint/suspicious/noExplicitAny: the result of a chat call is what the test says it is
  result: any
}
export async function ask(url: string, route: string, token = '', body?: unknown, headers: Record<string, string> = {}) {
  const [method = 'GET', path = '/'] = route.split(' ')
  const response = await fetch(url + path, {
    method,
    headers: {
      ...(token ? { authorization: `Bearer ${token}` } : {}),
      ...(body instanceof Uint8Array ? {} : { 'content-type': 'application/json' }),
      ...headers,
    },
    ...(body === undefined ? {} : { body: body instanceof Uint8Array ? (body as Uint8Array<ArrayBuffer>) : JSON.stringify(body) }),
  })
  const text = await response.text()
  const isJson = response.headers.get('content-type')?.startsWith('application/json')
  return {
    status: response.status,
    headers: response.headers,
    text,
    json: (isJson ? JSON.parse(text) : {}) as Answered & Record<string, unknown>,
  }
}
/** A chat call; its result, or an error with the sentence. */
export async function chat(url: string, call: string, token: string, given: object = {}) {
  const { json } = await ask(url, `POST /chat/${call}`, token, given)
  if (!json.ok) throw new Error(json.error)
  return json.result
}

export type TestWindow = Awaited<ReturnType<typeof openWindow>>
export async function openWindow(url: string, token: string) {
  const socket = new WebSocket(`${url.replace('http', 'ws')}/ws`)
  const frames: { type: string; payload: Record<string, unknown> }[] = []
  const waiting = new Set<() => void>()
  socket.on('message', (data) => {
    frames.push(JSON.parse(String(data)))
    for (const look of waiting) look()
  })
  const closed = new Promise<number>((done) => socket.on('close', done))
  const send = (type: string, payload = {}) => socket.send(JSON.stringify({ type, payload }))
  /** The next frame of this kind; frames before it are forgotten. */
  const next = (type: string) =>
    new Promise<Record<string, unknown>>((done) => {
      const look = () => {
        const at = frames.findIndex((frame) => frame.type === type)
        if (at < 0) return
        waiting.delete(look)
        done(frames.splice(0, at + 1).at(-1)?.payload ?? {})
      }
      waiting.add(look)
      look()
    })
  await new Promise((done, failed) => socket.on('open', done).on('error', failed))
  send('authenticate', { token })
  await next('authenticated')
  return { socket, frames, send, next, closed }
}
