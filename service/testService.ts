// Starts services for a test, two side by side, on a fresh database of their own.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import pg from 'pg'
import WebSocket from 'ws'
import { openPostgres } from './postgres.ts'
import { startService } from './service.ts'

async function onServer(address: string, sql: string) {
  const client = new pg.Client(address)
  await client.connect()
  await client.query(sql).finally(() => client.end())
}
export async function startServices() {
  // Made once; test files that run at the same time share it. Not in the project, which may lie where only root may enter.
  const postgres = await openPostgres(join(tmpdir(), 'ombrixdesk-test-database'))
  const folder = mkdtempSync(join(tmpdir(), 'service-'))
  const name = `test_${process.pid}_${Date.now()}`
  await onServer(postgres.address, `create database ${name}`)
  const address = Object.assign(new URL(postgres.address), { pathname: `/${name}` }).href
  const [first, second] = await Promise.all([startService({ address, folder }), startService({ address, folder })])
  return {
    first,
    second,
    address,
    async stop() {
      await Promise.all([first.stop(), second.stop()])
      await onServer(postgres.address, `drop database ${name} with (force)`)
      await postgres.stop()
      rmSync(folder, { recursive: true, force: true })
    },
  }
}

let people = 0
export async function signUp(url: string) {
  const email = `person${people++}@example.org`
  const answer = await ask(url, 'POST /accounts/signup', '', { email, password: 'correct horse' })
  return { email, id: answer.json.account.id, token: answer.json.sessionToken }
}
interface Item {
  id: string
  rev: number
  body: unknown
}
/** Whatever the routes answer; a test reads what its route gives. */
interface Answer {
  items: Item[]
  item: Item
  more: boolean
  nextCursor: string
  now: number
  account: { id: string }
  sessionToken: string
}
export async function ask(url: string, route: string, token = '', body?: unknown, headers = {}) {
  const [method, path] = route.split(' ')
  const response = await fetch(url + path, {
    method,
    headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json', ...headers },
    ...(body === undefined ? {} : { body: JSON.stringify(body) }),
  })
  return { status: response.status, json: (await response.json()) as Answer }
}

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
  await new Promise((done) => socket.on('open', done))
  send('authenticate', { token })
  await next('authenticated')
  return { socket, frames, send, next, closed }
}
