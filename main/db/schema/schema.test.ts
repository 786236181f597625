import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { afterEach, beforeEach, describe, expect, test } from 'vitest'
import { closeDb, getDb } from '../database.ts'
import { DATABASE_FILE } from '../opening.ts'
import DatabaseFile, { type Database } from '../sqliteFile.ts'
import { openTestDatabase } from '../testing.ts'
import { SCHEMA_VERSION } from './index.ts'
import { tableColumns } from './tools.ts'
import { nodesTableAcceptsWorkItems } from './workItems.ts'

const released = fileURLToPath(new URL('./released/', import.meta.url))
let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'ombrix-schema-'))
})
afterEach(() => {
  closeDb()
  rmSync(folder, { recursive: true, force: true })
})

const ownTables = (db: Database): string[] =>
  db
    .prepare<[], string>(
      "SELECT name FROM pragma_table_list WHERE schema = 'main' AND type = 'table' AND name NOT LIKE 'sqlite_%' ORDER BY name",
    )
    .pluck()
    .all()

/** Every row of every table, with the columns as given or as they are now. */
function wholeTables(db: Database, columns: Record<string, string[]> = {}): Record<string, unknown[]> {
  const tables = Object.keys(columns).length ? Object.keys(columns) : ownTables(db)
  return Object.fromEntries(
    tables.map((table) => {
      const named = (columns[table] ?? tableColumns(db, table)).join(', ')
      return [table, db.prepare(`SELECT ${named} FROM ${table} ORDER BY 1`).all()]
    }),
  )
}

function definitions(db: Database): string {
  const statements = db
    .prepare<[], string>(
      `SELECT sql FROM sqlite_master WHERE sql IS NOT NULL AND tbl_name NOT LIKE 'sqlite_%'
       AND tbl_name NOT IN (SELECT name FROM pragma_table_list WHERE type = 'shadow')
       ORDER BY CASE type WHEN 'table' THEN 0 WHEN 'index' THEN 1 ELSE 2 END, name`,
    )
    .pluck()
    .all()
  return `${statements.join(';\n')};\n`
}

function makeReleased(version: string): { tables: Record<string, unknown[]>; columns: Record<string, string[]> } {
  const db = new DatabaseFile(join(folder, DATABASE_FILE))
  db.transaction(() => {
    for (const name of [version, 'rows']) db.exec(readFileSync(join(released, `${name}.sql`), 'utf8'))
  })()
  db.pragma(`user_version = ${version}`)
  const columns = Object.fromEntries(ownTables(db).map((table) => [table, tableColumns(db, table)]))
  const tables = wholeTables(db, columns)
  db.close()
  return { tables, columns }
}

test('the released schema of this version is on record', async () => {
  // A difference means that files of this version exist in the world: raise SCHEMA_VERSION, then write the new record.
  const { db, end } = openTestDatabase()
  await expect(definitions(db)).toMatchFileSnapshot(join(released, `${SCHEMA_VERSION}.sql`))
  end()
})

describe.each(readdirSync(released).flatMap((name) => /^(\d+)\.sql$/.exec(name)?.[1] ?? []))('a file of schema version %s', (version) => {
  test('keeps every value, and a second start changes nothing', () => {
    const { tables, columns } = makeReleased(version)
    // Notes of deletions have a new form; none was ever sent in the old one.
    delete columns.sync_gone
    delete tables.sync_gone
    const { db } = openTestDatabase(folder)
    const now = wholeTables(db, columns)
    // The one value that changes: a folder with tasks below it was a plan before plans had a mark.
    const room = now.nodes?.find((row) => (row as { id: string }).id === 'room') as { is_plan?: number }
    if ('is_plan' in room) room.is_plan = 0
    delete now.sync_meta
    delete tables.sync_meta
    delete now.sync_edits
    delete tables.sync_edits
    expect(now).toEqual(tables)
    expect(db.pragma('foreign_key_check')).toEqual([])
    expect(db.prepare('SELECT id FROM nodes WHERE is_plan = 1').pluck().all()).toEqual(['room'])

    const copies = () => readdirSync(join(folder, 'backups'))
    const before = { definitions: definitions(db), tables: wholeTables(db), copies: Number(version) < SCHEMA_VERSION ? copies() : [] }
    expect(before.copies).toHaveLength(Number(version) < SCHEMA_VERSION ? 1 : 0)
    closeDb()
    const again = getDb()
    expect(definitions(again)).toBe(before.definitions)
    expect(wholeTables(again)).toEqual(before.tables)
    if (before.copies.length) expect(copies()).toEqual(before.copies)
  })

  test('accepts what came later', () => {
    makeReleased(version)
    const { db } = openTestDatabase(folder)
    expect(nodesTableAcceptsWorkItems(db)).toBe(true)
    db.exec(`
      INSERT INTO nodes (id, parent_id, kind, created_at, updated_at) VALUES ('item', 'desk', 'work_item', 1, 1);
      UPDATE time_blocks SET status = 'missed' WHERE id = 'block';
      INSERT INTO zv_memory (id, text, dedup_key, org_id, created_at, updated_at) VALUES ('same', 'likes beans', 'beans', 'team', 1, 1);
    `)
    expect(db.prepare("SELECT count(*) FROM pragma_index_list('nodes') WHERE name LIKE 'idx_nodes%'").pluck().get()).toBeGreaterThan(4)
  })
})

test('a newer file is not downgraded, and what it brought is kept', () => {
  const { db } = openTestDatabase(folder)
  db.exec(
    "ALTER TABLE nodes ADD COLUMN mood TEXT; INSERT INTO nodes (id, kind, created_at, updated_at, mood) VALUES ('n', 'task', 1, 1, 'bright')",
  )
  db.pragma('user_version = 99')
  closeDb()
  expect(getDb().pragma('user_version', { simple: true })).toBe(99)
  getDb().exec("UPDATE nodes SET title = 'new' WHERE id = 'n'")
  expect(getDb().prepare('SELECT title, mood FROM nodes').get()).toEqual({ title: 'new', mood: 'bright' })
})

test('an edit is marked with its time, a received one is not, and a deleted row leaves a tombstone', () => {
  const { db } = openTestDatabase(folder)
  db.exec(`
    INSERT INTO nodes (id, kind, org_id, created_at, updated_at) VALUES ('desk', 'task', 'team', 1, 1);
    INSERT INTO widgets (id, task_id, kind, created_at, updated_at) VALUES ('w', 'desk', 'note', 1, 1);
    INSERT INTO zv_tables (id, created_at, updated_at) VALUES ('t', 1, 1);
    INSERT INTO zv_rows (id, table_id, cells_json, created_at, updated_at) VALUES ('r', 't', '{"a":1,"b":2}', 1, 1);
    UPDATE widgets SET needs_sync = 0, sync_rev = 7; UPDATE zv_rows SET needs_sync = 0;
  `)
  const mark = (table: string) => db.prepare(`SELECT needs_sync FROM ${table}`).pluck().get()
  const edited = (id: string) =>
    Object.keys(JSON.parse(String(db.prepare('SELECT times FROM sync_edits WHERE id = ?').pluck().get(id) ?? '{}'))).sort()
  expect([mark('widgets'), edited('w')]).toEqual([0, []])
  db.exec("INSERT INTO sync_applying VALUES (1); UPDATE widgets SET title = 'received'; DELETE FROM sync_applying")
  expect([mark('widgets'), edited('w')]).toEqual([0, []])
  db.exec(`UPDATE widgets SET content = 'mine', updated_at = 5; UPDATE zv_rows SET cells_json = '{"a":1,"b":3,"c":4}'`)
  expect([mark('widgets'), edited('w')]).toEqual([1, ['_', 'content']])
  expect([mark('zv_rows'), edited('r')]).toEqual([1, ['_', 'cells_json.b', 'cells_json.c']])
  const first = Number(db.prepare("SELECT times ->> '$._' FROM sync_edits WHERE id = 'w'").pluck().get())
  db.exec("UPDATE widgets SET content = 'mine again'")
  expect(Number(db.prepare("SELECT times ->> '$.content' FROM sync_edits WHERE id = 'w'").pluck().get())).toBeGreaterThan(first)

  db.exec("DELETE FROM nodes WHERE id = 'desk'")
  expect(db.prepare('SELECT type, id, scope, base_rev, sent FROM sync_gone ORDER BY type').all()).toEqual([
    { type: 'node', id: 'desk', scope: 'org:team', base_rev: 0, sent: 0 },
    // Every device deletes it with the desk.
    { type: 'widget', id: 'w', scope: 'org:team', base_rev: 7, sent: 1 },
  ])
  db.exec("INSERT INTO nodes (id, kind, org_id, created_at, updated_at) VALUES ('desk', 'task', 'team', 1, 1)")
  expect(db.prepare("SELECT count(*) FROM sync_gone WHERE type = 'node'").pluck().get()).toBe(0)
})
