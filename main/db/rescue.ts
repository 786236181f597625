// Brings what can still be read in a damaged workspace file into the one that took its place, so that damage to a
// few pages does not cost everything written since the last backup.
import { tableColumns } from './schema/tools.ts'
import DatabaseFile, { type Database } from './sqliteFile.ts'

/** Made anew from other rows, or true only for the file they stand in. */
const LEFT_OUT = [
  'sync_meta',
  'sync_applying',
  'zv_chunks',
  'zv_chunk_ledger',
  'zv_embeddings',
  'mail_messages',
  'mail_attachments',
  'mail_sync_state',
]

/** Gives the number of rows that were missing or newer. Never throws: the workspace is already open. */
export function rescueRows(damagedFile: string, db: Database): number {
  let damaged: Database | null = null
  db.pragma('foreign_keys = OFF')
  try {
    damaged = new DatabaseFile(damagedFile, { readonly: true })
    const source = damaged
    return db.transaction(() => {
      const tables = db
        .prepare<[], string>(
          "SELECT name FROM pragma_table_list WHERE schema = 'main' AND type = 'table' AND wr = 0 AND name NOT LIKE 'sqlite_%'",
        )
        .pluck()
        .all()
      const rescued = tables.filter((table) => !LEFT_OUT.includes(table)).reduce((sum, table) => sum + rescueTable(source, db, table), 0)
      if (rescued) giveHomes(db)
      return rescued
    })()
  } catch (error) {
    console.warn('[db] nothing could be read from the damaged file:', error)
    return 0
  } finally {
    damaged?.close()
    db.pragma('foreign_keys = ON')
  }
}

function rescueTable(damaged: Database, db: Database, table: string): number {
  let columns: string[]
  try {
    const there = new Set(tableColumns(damaged, table))
    columns = tableColumns(db, table).filter((column) => there.has(column))
  } catch {
    return 0
  }
  if (!columns.length) return 0
  const newer = columns.includes('id') && columns.includes('updated_at')
  const write = db.prepare(
    `INSERT ${newer ? '' : 'OR IGNORE'} INTO ${table} (${columns.join(', ')}) VALUES (${columns.map(() => '?').join(', ')})
     ${newer ? `ON CONFLICT (id) DO UPDATE SET ${columns.map((column) => `${column} = excluded.${column}`).join(', ')} WHERE excluded.updated_at > updated_at` : ''}`,
  )
  let rescued = 0
  const take = (row: unknown[]): void => {
    try {
      rescued += write.run(...row).changes
    } catch {
      // A row that breaks the rules of its table was damaged itself.
    }
  }
  for (const row of readableRows(damaged, table, columns)) take(row)
  return rescued
}

/** Beyond any number that rows have here. */
const NO_ROW = 2 ** 48

/** Reading stops at each damaged page: it is stepped over in growing strides, and what a stride has passed is read backwards. */
function* readableRows(damaged: Database, table: string, columns: readonly string[]): Generator<unknown[]> {
  const read = (condition: string, order: 'ASC' | 'DESC') =>
    damaged
      .prepare<number[], unknown[]>(`SELECT rowid, ${columns.join(', ')} FROM ${table} WHERE ${condition} ORDER BY rowid ${order}`)
      .raw()
  const forwards = read('rowid > ?', 'ASC')
  const backwards = read('rowid > ? AND rowid < ?', 'DESC')
  let last = -1
  let stride = 0
  while (last + stride < NO_ROW) {
    const gap = last
    try {
      for (const [number, ...row] of forwards.iterate(last + stride)) {
        if (stride) yield* untilDamage(backwards.iterate(gap, Number(number)))
        stride = 0
        last = Number(number)
        yield row
      }
      // Nothing behind the damage could be found from the front.
      if (stride) yield* untilDamage(backwards.iterate(gap, NO_ROW))
      return
    } catch {
      stride = stride * 2 || 1
    }
  }
  yield* untilDamage(backwards.iterate(last, NO_ROW))
}

function* untilDamage(rows: Iterable<unknown[]>): Generator<unknown[]> {
  try {
    for (const [, ...row] of rows) yield row
  } catch {
    // The rest of the gap is gone.
  }
}

/** Widgets and table rows whose desk or table could not be read get a new one, or nobody would ever see them. */
function giveHomes(db: Database): void {
  const now = Date.now()
  db.prepare(
    `INSERT INTO nodes (id, kind, title, created_at, updated_at)
     SELECT DISTINCT task_id, 'task', 'Recovered desk', ?, ? FROM widgets WHERE task_id NOT IN (SELECT id FROM nodes)`,
  ).run(now, now)
  db.prepare(
    `INSERT INTO zv_tables (id, title, created_at, updated_at)
     SELECT DISTINCT table_id, 'Recovered table', ?, ? FROM zv_rows WHERE table_id NOT IN (SELECT id FROM zv_tables)`,
  ).run(now, now)
  db.exec('UPDATE nodes SET parent_id = NULL WHERE parent_id NOT IN (SELECT id FROM nodes)')
  const broken = db.pragma('foreign_key_check') as { table: string; rowid: number | null }[]
  for (const { table, rowid } of broken) if (rowid !== null) db.prepare(`DELETE FROM ${table} WHERE rowid = ?`).run(rowid)
}
