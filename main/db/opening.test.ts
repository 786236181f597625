import { spawn } from 'node:child_process'
import {
  closeSync,
  copyFileSync,
  existsSync,
  mkdtempSync,
  openSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  truncateSync,
  utimesSync,
  writeFileSync,
  writeSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { seeded } from '../../bench/workspace.ts'
import { copyDatabase } from './backup.ts'
import { onDamage } from './damage.ts'
import { closeDb, getDb, openingReport } from './database.ts'
import { createNode, listNodes, updateNode } from './nodes.ts'
import { DATABASE_FILE } from './opening.ts'
import { restoreBackup } from './restore.ts'
import DatabaseFile from './sqliteFile.ts'
import { openTestDatabase } from './testing.ts'
import { setUserDataDir } from './userData.ts'

const seed = Number(process.env.SEED ?? Date.now() % 1_000_000)
const random = seeded(seed)
/** Of the tests that leave things to chance: ROUNDS=60 tries more of them. */
const rounds = Number(process.env.ROUNDS ?? 5)
let folder: string
const file = () => join(folder, DATABASE_FILE)
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'ombrix-opening-'))
  for (const level of ['error', 'warn'] as const) vi.spyOn(console, level).mockImplementation(() => {})
})
afterEach(() => {
  closeDb()
  vi.restoreAllMocks()
  rmSync(folder, { recursive: true, force: true })
})

const titles = () => listNodes().map(({ title }) => title)
const soundness = () => getDb().pragma('integrity_check', { simple: true })

test(`a writer that is killed loses nothing it confirmed (seed ${seed})`, { timeout: 60_000 + rounds * 5000 }, async () => {
  const root = fileURLToPath(new URL('../..', import.meta.url))
  const built = join(root, 'out', `trial-writer-${process.pid}`)
  const { build } = await import('vite')
  await build({
    root,
    configFile: false,
    logLevel: 'error',
    build: { ssr: 'main/db/trialWriter.ts', outDir: built, target: 'node20', minify: false },
  })
  try {
    const confirmed: string[] = []
    for (let round = 0; round < rounds; round++) {
      const writer = spawn(process.execPath, [join(built, 'trialWriter.js'), folder], { stdio: ['ignore', 'pipe', 'inherit'] })
      let said = ''
      const ended = new Promise((done) => writer.on('close', done))
      await new Promise<void>((begun) =>
        writer.stdout.on('data', (data) => {
          said += data
          begun()
        }),
      )
      await new Promise((done) => setTimeout(done, random() * 150))
      writer.kill('SIGKILL')
      await ended
      confirmed.push(...said.split('\n').slice(0, -1))
      setUserDataDir(folder)
      expect(soundness()).toBe('ok')
      expect(openingReport()).toEqual({ state: 'ready' })
      const kept = new Set(getDb().prepare('SELECT id FROM nodes').pluck().all())
      expect(confirmed.filter((id) => !kept.has(id))).toEqual([])
      closeDb()
    }
    expect(confirmed.length).toBeGreaterThan(5)
  } finally {
    rmSync(built, { recursive: true, force: true })
  }
})

test(`a log that ends anywhere still opens (seed ${seed})`, { timeout: 30_000 + rounds * 1000 }, () => {
  openTestDatabase(folder)
  for (let at = 0; at < 40; at++) createNode({ kind: 'task', title: `${at}` })
  const kept = mkdtempSync(join(tmpdir(), 'ombrix-log-'))
  for (const ending of ['', '-wal']) copyFileSync(file() + ending, join(kept, `db${ending}`))
  const length = statSync(join(kept, 'db-wal')).size
  for (let round = 0; round < 3 * rounds; round++) {
    closeDb()
    for (const ending of ['', '-wal']) copyFileSync(join(kept, `db${ending}`), file() + ending)
    truncateSync(`${file()}-wal`, Math.floor(random() * length))
    expect(soundness()).toBe('ok')
    const left = titles()
    expect(left).toEqual(left.map((_, at) => `${at}`))
  }
  rmSync(kept, { recursive: true })
})

function overwrite(from: number, length: number): void {
  const handle = openSync(file(), 'r+')
  writeSync(
    handle,
    Uint8Array.from({ length }, () => random() * 256),
    0,
    length,
    from,
  )
  closeSync(handle)
}
const damages: [name: string, damage: () => void][] = [
  ['at its start', () => overwrite(0, 100)],
  ['in the middle', () => overwrite(Math.floor(statSync(file()).size / 2) - 20_000, 40_000)],
  ['as a whole', () => overwrite(0, statSync(file()).size)],
  ['by half its length', () => truncateSync(file(), Math.floor(statSync(file()).size / 2))],
  ['by all its length', () => truncateSync(file(), 0)],
]
test.each(damages)(`a file damaged %s is set aside and the newest good backup takes its place (seed ${seed})`, (_, damage) => {
  const { db } = openTestDatabase(folder)
  createNode({ kind: 'task', title: 'old' })
  copyDatabase(db, join(folder, 'backups', 'auto-1.zvbackup'))
  createNode({ kind: 'task', title: 'newer' })
  copyDatabase(db, join(folder, 'backups', 'auto-2.zvbackup'))
  const desk = createNode({ kind: 'task', title: 'lost', description: 'x'.repeat(2_000_000) })
  expect(desk.title).toBe('lost')
  closeDb()
  writeFileSync(join(folder, 'backups', 'auto-3.zvbackup'), 'no backup at all')
  for (const at of [1, 2, 3]) utimesSync(join(folder, 'backups', `auto-${at}.zvbackup`), at, at)
  damage()
  const damaged = readFileSync(file())

  expect(titles()).toEqual(['old', 'newer'])
  const report = openingReport()
  expect(report).toMatchObject({ state: 'restored', backup: { path: join(folder, 'backups', 'auto-2.zvbackup') } })
  expect(report?.state === 'restored' && readFileSync(report.setAside ?? '').equals(damaged)).toBe(true)
  closeDb()
  expect(titles()).toEqual(['old', 'newer'])
})

test('a page that the disk spoils in silence is noticed when it is read, told, and healed at the next opening', async () => {
  const { db } = openTestDatabase(folder)
  createNode({ id: 'desk', kind: 'task', title: 'kept' })
  const widget = db.prepare("INSERT INTO widgets (id, task_id, kind, content, created_at, updated_at) VALUES (?, 'desk', 'note', ?, 1, 1)")
  db.transaction(() => {
    for (let at = 0; at < 500; at++) widget.run(`w${at}`, `${at} `.repeat(300))
  })()
  copyDatabase(db, join(folder, 'backups', 'auto-1.zvbackup'))
  const page = Number(db.prepare("SELECT pageno FROM dbstat WHERE name = 'widgets' AND pagetype = 'leaf' LIMIT 1 OFFSET 100").pluck().get())
  closeDb()
  overwrite((page - 1) * 4096, 4096)
  // The disk changes neither size nor time.
  writeFileSync(`${file()}-closed`, `${statSync(file()).size} ${statSync(file()).mtimeMs}`)

  const told = vi.fn()
  const stop = onDamage(told)
  const read = () => getDb().prepare('SELECT content FROM widgets').all()
  expect(titles()).toEqual(['kept'])
  expect(read).toThrow('The workspace file is damaged. Restart the application to restore the newest good backup.')
  expect(read).toThrow()
  await new Promise((done) => setTimeout(done, 10))
  stop()
  expect(told).toHaveBeenCalledOnce()
  closeDb()
  expect(read()).toHaveLength(500)
  expect(openingReport()).toMatchObject({ state: 'restored', backup: { path: join(folder, 'backups', 'auto-1.zvbackup') } })
  closeDb()
  expect([read().length, openingReport()]).toEqual([500, { state: 'ready' }])
})

test('a damaged file without a backup is set aside and leaves an empty workspace', () => {
  writeFileSync(file(), 'x'.repeat(10_000))
  openTestDatabase(folder)
  const report = openingReport()
  expect(report).toMatchObject({ state: 'restored', backup: null, rescued: 0 })
  expect(report?.state === 'restored' && existsSync(report.setAside ?? '')).toBe(true)
  expect(titles()).toEqual([])
})

test('what can still be read of a damaged file is brought into the restored one', () => {
  const { db } = openTestDatabase(folder)
  createNode({ id: 'desk', kind: 'task', title: 'before the backup' })
  copyDatabase(db, join(folder, 'backups', 'auto-1.zvbackup'))
  updateNode('desk', { title: 'after it' })
  const widget = db.prepare("INSERT INTO widgets (id, task_id, kind, content, created_at, updated_at) VALUES (?, 'desk', 'note', ?, 1, 1)")
  db.transaction(() => {
    for (let at = 0; at < 2000; at++) widget.run(`w${at}`, `${at} `.repeat(300))
  })()
  const size = 4096
  const page = db
    .prepare<[number], number>("SELECT pageno FROM dbstat WHERE name = 'widgets' AND pagetype = 'leaf' LIMIT 1 OFFSET ?")
    .pluck()
  const pages = [100, 300, 500].map((at) => Number(page.get(at)))
  closeDb()
  for (const number of pages) overwrite((number - 1) * size, size)

  expect(titles()).toEqual(['after it'])
  const contents = getDb().prepare('SELECT id, content FROM widgets').all() as { id: string; content: string }[]
  expect(contents.length).toBeGreaterThan(1900)
  expect(contents.filter(({ id, content }) => content !== `${id.slice(1)} `.repeat(300))).toEqual([])
  expect(getDb().pragma('foreign_key_check')).toEqual([])
})

test('a backup replaces the workspace and can itself be taken back', () => {
  const { db } = openTestDatabase(folder)
  createNode({ kind: 'task', title: 'then' })
  copyDatabase(db, join(folder, 'then.zvbackup'))
  createNode({ kind: 'task', title: 'now' })
  writeFileSync(join(folder, 'letter.zvbackup'), 'Dear Ada')
  expect(restoreBackup(join(folder, 'letter.zvbackup'))).toEqual({ ok: false, error: 'That file is damaged or is not a backup.' })
  expect(titles()).toEqual(['then', 'now'])
  const restored = restoreBackup(join(folder, 'then.zvbackup'))
  expect(titles()).toEqual(['then'])
  expect(restored.ok && restoreBackup(restored.safetyBackupPath).ok).toBe(true)
  expect(titles()).toEqual(['then', 'now'])
  closeDb()
  renameSync(file(), `${file()}.former`)
  expect([titles(), openingReport()?.state]).toEqual([['then', 'now'], 'ready'])
  closeDb()
  rmSync(file())
  expect(titles()).toEqual(['then'])
  expect(openingReport()).toMatchObject({ state: 'restored', setAside: null })
})

test('the workspace file of another computer comes in with what only its log holds', () => {
  setUserDataDir(folder)
  createNode({ kind: 'task', title: 'Written last' })
  const taken = join(folder, 'taken.db')
  for (const ending of ['', '-wal']) copyFileSync(file() + ending, taken + ending)
  getDb().exec('DELETE FROM nodes')
  expect(restoreBackup(taken).ok).toBe(true)
  expect(titles()).toEqual(['Written last'])
})

test('a locked file stays where it is, and the caller is told', () => {
  openTestDatabase(folder)
  createNode({ kind: 'task', title: 'mine' })
  closeDb()
  const other = new DatabaseFile(file())
  other.pragma('locking_mode = EXCLUSIVE')
  other.exec('BEGIN EXCLUSIVE')
  expect(() => getDb()).toThrow('The workspace is in use by another program')
  expect(existsSync(join(folder, 'damaged'))).toBe(false)
  other.close()
  expect(titles()).toEqual(['mine'])
})

test('a full disk refuses the write with a sentence and keeps what there is', () => {
  const { db } = openTestDatabase(folder)
  createNode({ kind: 'task', title: 'kept' })
  db.pragma(`max_page_count = ${Number(db.pragma('page_count', { simple: true }))}`)
  const fill = () => {
    for (;;) createNode({ kind: 'task', title: 'more', description: 'x'.repeat(50_000) })
  }
  expect(fill).toThrow('The disk is full, so this could not be saved.')
  expect(titles()[0]).toBe('kept')
  expect(soundness()).toBe('ok')
})
