import { type ChildProcess, spawn } from 'node:child_process'
import { chmodSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { ask, openWindow } from './test/services.ts'

const root = new URL('..', import.meta.url)

async function start(folder: string) {
  const child = spawn(process.execPath, ['tools/service.mjs'], {
    cwd: root,
    env: { ...process.env, DATA: folder, PORT: '0' },
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  let said = ''
  child.stdout.on('data', (part) => {
    said += part
  })
  await expect.poll(() => said, { timeout: 50_000 }).toMatch(/answers at \S+/)
  return { child, url: /answers at (\S+)/.exec(said)?.[1] ?? '', code: () => /code is (\d{6})/.exec(said)?.[1] }
}
const ended = (child: ChildProcess) => new Promise<number | null>((done) => child.once('exit', done))

test('started by hand it needs nothing else, and after a hard end every answered row and every seen edit is there', {
  timeout: 180_000,
}, async () => {
  const folder = mkdtempSync(join(tmpdir(), 'service-run-'))
  // As root the database runs as "nobody", who has to get in.
  chmodSync(folder, 0o711)
  const before = await start(folder)
  const { json } = await ask(before.url, 'POST /accounts/signup', '', { email: 'ada@example.org', password: 'correct horse' })
  await expect.poll(before.code).toBeTruthy()
  expect((await ask(before.url, 'POST /auth/verify-email', json.sessionToken, { code: before.code() })).status).toBe(200)

  await ask(before.url, 'POST /share', json.sessionToken, { token: 'a-link-for-a-browser', kind: 'task', scope: 'view', snapshot: {} })
  expect((await ask(before.url, 'GET /share/a-link-for-a-browser', '', undefined, { accept: 'text/html' })).status).toBe(200)

  await ask(before.url, 'POST /livedocs', json.sessionToken, { id: 'doc', docType: 'doc' })
  const [here, there] = await Promise.all([openWindow(before.url, json.sessionToken), openWindow(before.url, json.sessionToken)])
  for (const { send, next } of [here, there]) {
    send('yjsJoin', { docId: 'doc' })
    await next('yjsSync')
  }
  const written = new Y.Doc()
  written.on('update', (update: Uint8Array) => here.send('yjsUpdate', { docId: 'doc', update: Buffer.from(update).toString('base64') }))
  const answered: string[] = []
  const writers = Array.from({ length: 8 }, async (_, writer) => {
    for (let n = 0; ; n++) {
      const id = `${writer}-${n}`
      const { status } = await ask(before.url, `PUT /workspace/items/${id}`, json.sessionToken, { itemType: 'node', body: {} })
      if (status === 200) answered.push(id)
      written.getText('t').insert(written.getText('t').length, `${id} `)
    }
  }).map((writing) => writing.catch(() => {}))
  await expect.poll(() => answered.length).toBeGreaterThan(200)
  const lock = join(folder, 'database', 'data', 'postmaster.pid')
  const database = Number(readFileSync(lock, 'utf8').split('\n')[0])
  const isDead = ended(before.child)
  before.child.kill('SIGKILL')
  process.kill(database, 'SIGKILL')
  await Promise.all([isDead, ...writers])
  rmSync(new URL(`out/service-${before.child.pid}`, root), { recursive: true, force: true })
  const textOf = (updates: unknown[]) => {
    const document = new Y.Doc()
    for (const update of updates) Y.applyUpdate(document, Buffer.from(String(update), 'base64'))
    return document.getText('t').toString()
  }
  const seen = textOf(there.frames.flatMap(({ type, payload }) => (type === 'yjsUpdate' ? [payload.update] : [])))

  const after = await start(folder)
  const kept = new Set<string>()
  for (let cursor = '', more = true; more; ) {
    const page = (await ask(after.url, `GET /workspace/items?cursor=${cursor}`, json.sessionToken)).json
    for (const { id } of page.items) kept.add(id)
    ;({ more, nextCursor: cursor } = page)
  }
  expect(answered.filter((id) => !kept.has(id))).toEqual([])
  const window = await openWindow(after.url, json.sessionToken)
  window.send('yjsJoin', { docId: 'doc' })
  const { updates } = (await window.next('yjsSync')) as { updates: string[] }
  expect(seen.length).toBeGreaterThan(500)
  expect(textOf(updates).startsWith(seen)).toBe(true)
  const end = ended(after.child)
  after.child.kill('SIGTERM')
  expect([await window.closed, await end]).toEqual([1001, 0])
  rmSync(folder, { recursive: true, force: true })
})
