import { mkdirSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { backUp, isBackupDue } from './backup.ts'
import { openDatabase } from './database.ts'
import { moveRows } from './move.ts'
import { openPostgres } from './postgres.ts'
import { migrate } from './schema.ts'

test.each([
  ['at three', ['2026-03-01'], '2026-03-02T03:05', true],
  ['before three', ['2026-03-01'], '2026-03-02T02:55', false],
  ['in the morning, after a night without the computer', ['2026-03-01'], '2026-03-02T09:00', true],
  ['before three, after a day without it', ['2026-02-27'], '2026-03-02T01:00', true],
  ['once a day', ['2026-03-01', '2026-03-02'], '2026-03-02T23:00', false],
])('a backup is made %s', (_, made, now, isDue) => expect(isBackupDue(made, new Date(now))).toBe(isDue))

test('a copy taken while many write holds every answered row, and so does the server they are moved to', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'service-'))
  const own = await openPostgres(folder, '')
  const database = openDatabase(own.address)
  await migrate(database)
  const answered: string[] = []
  let writing = true
  const writers = Array.from({ length: 8 }, async (_, writer) => {
    for (let n = 0; writing; n++) {
      await database.query(`select put_operation('l:acct:a', $1, 'an event')`, [`${writer}-${n}`])
      answered.push(`${writer}-${n}`)
    }
  })
  await expect.poll(() => answered.length).toBeGreaterThan(500)
  const before = [...answered]
  const restored = join(folder, 'restored')
  mkdirSync(restored)
  await backUp(folder, own.address, join(restored, 'database'))
  writing = false
  await Promise.all(writers)

  const copy = await openPostgres(restored, '')
  expect([own.isRestored, copy.isRestored]).toEqual([false, true])
  await database.query('create database moved')
  const moved = Object.assign(new URL(own.address), { pathname: '/moved' }).href
  const service = await openPostgres(restored, '')
  await expect(moveRows(copy.address, moved)).rejects.toThrow('still runs')
  await service.stop()
  await moveRows(copy.address, moved)
  for (const address of [copy.address, moved]) {
    const { query, close } = openDatabase(address)
    const kept = new Set((await query<{ id: string }>('select id from operations')).map(({ id }) => id))
    expect(before.filter((id) => !kept.has(id))).toEqual([])
    await close()
  }
  await database.close()
  await Promise.all([copy.stop(), own.stop()])
  rmSync(folder, { recursive: true, force: true })
})
