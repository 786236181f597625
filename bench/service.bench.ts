// The account service as it runs for a team: two processes of its own on one fresh database, asked over real connections.
import { type ChildProcess, spawn } from 'node:child_process'
import { chmodSync, existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { ask, openWindow } from '../service/test/services.ts'
import type { Row } from './row.ts'

export const title = 'Account service'

const children: ChildProcess[] = []
/** Gives its address once it answers. */
async function start(file: string, folder: string): Promise<{ url: string; child: ChildProcess }> {
  const child = spawn(process.execPath, [file], { env: { ...process.env, DATA: folder, PORT: '0' }, stdio: ['ignore', 'pipe', 'inherit'] })
  children.push(child)
  const url = await new Promise<string>((done, failed) => {
    child.once('exit', () => failed(new Error('The service did not start.')))
    child.stdout?.on('data', (said) => {
      const found = /answers at (\S+)/.exec(String(said))?.[1]
      if (found) done(found)
    })
  })
  return { url, child }
}
const stop = (child: ChildProcess) => child.exitCode ?? new Promise((done) => child.once('exit', done).kill('SIGTERM'))

/** Linux only; elsewhere these rows are left out. */
function memoryOf({ pid }: ChildProcess): number {
  const status = `/proc/${pid}/status`
  return existsSync(status) ? Number(/VmRSS:\s+(\d+)/.exec(readFileSync(status, 'utf8'))?.[1]) / 1024 : Number.NaN
}
async function time(run: () => Promise<unknown>): Promise<number> {
  const from = performance.now()
  await run()
  return performance.now() - from
}
function inParallel(lanes: number, count: number, run: (n: number) => Promise<unknown>) {
  let next = 0
  const lane = async () => {
    while (next < count) await run(next++)
  }
  return Promise.all(Array.from({ length: lanes }, lane))
}

async function measure(folder: string): Promise<Row[]> {
  // The first one builds; the others run what it has built.
  const builder = await start('tools/service.mjs', join(folder, 'build'))
  const built = join('out', `service-${builder.child.pid}`, 'run.js')
  const rows: Row[] = []
  const add = (name: string, value: number, target: number, unit = 'ms') => Number.isNaN(value) || rows.push({ name, value, unit, target })

  let first = builder
  let second = builder
  const data = join(folder, 'data')
  const made = await time(async () => {
    first = await start(built, data)
  })
  add('first start, with a new database', made, 2000)
  const joined = await time(async () => {
    second = await start(built, data)
  })
  add('another one on the same folder', joined, 500)
  add('memory at rest', memoryOf(first.child), 90, 'MB')

  const signedUp = await ask(first.url, 'POST /accounts/signup', '', { email: 'ada@example.org', password: 'correct horse' })
  const token = signedUp.json.sessionToken
  const body = { title: 'A note', content: 'x'.repeat(600), x: 10, y: 20, width: 300, height: 200, edited: { title: 1, content: 2 } }
  const put = (url: string, id: string) => ask(url, `PUT /workspace/items/${id}`, token, { itemType: 'widget', body })
  const written = await time(() => inParallel(6, 2000, (n) => put(first.url, `a${n}`)))
  add('2,000 rows from one window, 6 at a time', written, 4000)
  const together = await time(() => inParallel(64, 8000, (n) => put(n % 2 ? first.url : second.url, `b${n}`)))
  add('8,000 rows by 64 writers in one scope', together, 8000)
  const pulled = await time(async () => {
    for (let cursor = '', more = true; more; ) {
      const { json } = await ask(first.url, `GET /workspace/items?since=0&cursor=${cursor}`, token)
      ;({ more, nextCursor: cursor } = json)
    }
  })
  add('10,000 rows pulled', pulled, 800)

  await ask(first.url, 'POST /livedocs', token, { id: 'doc', docType: 'doc' })
  const [here, there] = await Promise.all([openWindow(first.url, token), openWindow(second.url, token)])
  for (const { send, next } of [here, there]) {
    send('yjsJoin', { docId: 'doc' })
    await next('yjsSync')
  }
  const update = Buffer.from([0, 0]).toString('base64')
  for (const [kind, name, target] of [
    ['yjsAwareness', "a cursor's move, window to window", 2] as const,
    ['yjsUpdate', 'a live edit, kept and passed on', 5] as const,
  ]) {
    const times: number[] = []
    for (let n = 0; n < 300; n++) {
      const passing = await time(async () => {
        here.send(kind, { docId: 'doc', update })
        await there.next(kind)
      })
      times.push(passing)
      await new Promise((done) => setTimeout(done, 3))
    }
    add(name, times.sort((one, other) => one - other)[150] ?? 0, target)
  }
  const inRow = await time(async () => {
    for (let n = 0; n < 5000; n++) here.send('yjsUpdate', { docId: 'doc', update })
    for (let n = 0; n < 5000; n++) await there.next('yjsUpdate')
  })
  add('5,000 live edits in a row', inRow, 1250)

  const before = memoryOf(second.child)
  await inParallel(20, 2000, () => openWindow(second.url, token))
  add('memory for 2,000 idle sockets', memoryOf(second.child) - before, 30, 'MB')
  const bytes = Buffer.alloc(50 * 2 ** 20)
  add('a file of 50 MB sent', await time(() => ask(first.url, 'PUT /workspace/files/f', token, bytes)), 1000)
  return rows
}

export async function run(): Promise<Row[]> {
  const folder = mkdtempSync(join(tmpdir(), 'service-bench-'))
  // As root the database runs as "nobody", who has to get in.
  chmodSync(folder, 0o711)
  try {
    return await measure(folder)
  } finally {
    await Promise.all(children.map(stop))
    rmSync(folder, { recursive: true, force: true })
  }
}
