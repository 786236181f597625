import { mkdirSync, mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { openTestDatabase, type TestDatabase } from '../../db/testing.ts'
import { setPlatform } from '../../platform/contract.ts'
import { createStandInPlatform } from '../../platform/standIn.ts'
import { beginLiteRoom } from './begin.ts'
import { parseLiteRoom } from './handoffFile.ts'
import { mapLiteRoomLayout } from './layout.ts'

const NOW = Date.parse('2026-06-12T10:00:00Z')
const DAY = 24 * 60 * 60_000
let workspace: TestDatabase
let place: string
let folder: string
beforeEach(() => {
  workspace = openTestDatabase()
  setPlatform(createStandInPlatform({ folder: workspace.folder }))
  place = mkdtempSync(join(tmpdir(), 'lite-room-'))
  folder = join(place, 'Kiln')
  for (const made of [folder, join(place, 'lite', 'handoff')]) mkdirSync(made, { recursive: true })
})
afterEach(() => {
  workspace.end()
  rmSync(place, { recursive: true })
})

const tile = (name: string, more: object = {}) => ({
  name,
  relPath: name,
  kind: 'text',
  size: 3,
  inCloud: false,
  desk: null,
  workcentre: null,
  ...more,
})
const room = (more: object = {}) => ({
  format: 'ombrixlite.room',
  version: 2,
  createdAt: new Date(NOW).toISOString(),
  app: 'lite',
  folder,
  name: 'Kiln',
  view: 'workcentre',
  cols: 4,
  tiles: [tile('a.txt')],
  folders: [],
  pages: [],
  more: { files: 0, folders: 0 },
  ...more,
})

test.each([
  [{}, 'ok'],
  [{ format: 'x' }, 'format'],
  [{ version: 3 }, 'newer'],
  [{ version: 1.5 }, 'schema'],
  [{ createdAt: new Date(NOW - DAY).toISOString() }, 'ok'],
  [{ createdAt: new Date(NOW - DAY - 1).toISOString() }, 'expired'],
  [{ createdAt: new Date(NOW + 300_001).toISOString() }, 'future'],
  [{ folder: '/a/../Kiln' }, 'schema'],
  [{ tiles: [tile('a'), tile('a')] }, 'schema'],
  [{ tiles: [tile('a', { relPath: '../a' })] }, 'schema'],
  [{ cols: 49 }, 'schema'],
  [{ pages: [{ url: 'file:///etc/passwd', title: null, desk: null, workcentre: null }] }, 'schema'],
])('a room with %o: %s', (more, verdict) => {
  const read = parseLiteRoom(room(more), NOW)
  expect(read.ok ? 'ok' : read.refusal).toBe(verdict)
})

const ID = '0b0e1d3a-5f5e-4c7e-9d7a-1c2b3a4d5e6f'
const send = (value: object, id = ID) => writeFileSync(join(place, 'lite', 'handoff', `${id}.json`), JSON.stringify(value))
const options = () => ({ liteData: join(place, 'lite'), now: NOW, home: place })

test('a room becomes a desk with copies; nothing outside its folder comes along, and it is asked about once', async () => {
  writeFileSync(join(folder, 'a.txt'), 'one')
  writeFileSync(join(place, 'secret.txt'), 'no')
  symlinkSync(join(place, 'secret.txt'), join(folder, 'link.txt'))
  const cell = { x: 0, y: 0, w: 6, h: 2 }
  const pages = [{ url: 'https://example.org/x', title: null, desk: null, workcentre: null }]
  const tiles = [tile('a.txt', { workcentre: cell }), tile('link.txt'), tile('cloud.txt', { inCloud: true })]
  send(room({ tiles, pages, folders: [{ name: 'sub', relPath: 'sub' }] }))
  const questions: string[] = []
  const result = await beginLiteRoom(ID, async ({ detail }) => questions.push(detail) > 0, options())
  expect(questions[0]).toContain('its own copy of 2 files (6 bytes) and 1 browser window from ~/Kiln')
  if (!result.ok) throw new Error(result.message)
  expect(result.widgets.map(({ kind, title }) => [kind, title])).toEqual([
    ['file', 'a.txt'],
    ['webview', 'example.org'],
  ])
  expect(Object.values(result.workcentre?.items ?? {})).toEqual([{ ...cell, w: 4 }])
  expect(result.summary).toBe(
    '1 file and 1 browser window brought in from “Kiln”; 3 left out: cloud.txt (only in iCloud), sub (a folder), link.txt (a link to outside the folder).',
  )
  expect(readFileSync(join(folder, 'a.txt'), 'utf8')).toBe('one')
  expect(await beginLiteRoom(ID, async () => true, options())).toMatchObject({ stop: 'done' })
})

test('a hand-off that is a link, or of an unknown room, is refused', async () => {
  const other = ID.replace('0b', '1b')
  writeFileSync(join(place, 'elsewhere.json'), JSON.stringify(room()))
  symlinkSync(join(place, 'elsewhere.json'), join(place, 'lite', 'handoff', `${other}.json`))
  expect(await beginLiteRoom(other, async () => true, options())).toMatchObject({ stop: 'unreadable' })
  expect(await beginLiteRoom(ID.replace('0b', '2b'), async () => true, options())).toMatchObject({ stop: 'missing' })
  expect(await beginLiteRoom('../x', async () => true, options())).toMatchObject({ stop: 'missing' })
})

test('what had a place keeps it, and the rest follows below', () => {
  const at = (x: number, y: number, z = 0) => ({ x, y, w: 100, h: 100, z })
  const object = (key: string, desk: ReturnType<typeof at> | null) => ({ key, kind: 'file' as const, desk, cell: null })
  const { canvas, order } = mapLiteRoomLayout(
    [object('a', at(-500, 300, 2)), object('b', at(100, 900, 1)), object('c', null)],
    null,
    'focus',
  )
  expect([...canvas].map(([key, { x, y }]) => [key, x, y])).toEqual([
    ['b', 660, 660],
    ['a', 60, 60],
    ['c', 60, 808],
  ])
  expect(order).toEqual(['b', 'a', 'c'])
})
