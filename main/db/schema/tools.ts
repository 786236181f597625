// What the schema steps share. Every step may run any number of times.
import type { Database } from '../sqliteFile.ts'

export type Db = Database

export function hasTable(db: Db, table: string): boolean {
  return db.prepare("SELECT 1 FROM sqlite_master WHERE type = 'table' AND name = ?").get(table) !== undefined
}

export function tableColumns(db: Db, table: string): string[] {
  return db.prepare<[string], string>('SELECT name FROM pragma_table_info(?)').pluck().all(table)
}

export function ensureColumns(db: Db, table: string, columns: Readonly<Record<string, string>>): void {
  const present = new Set(tableColumns(db, table))
  for (const [column, rule] of Object.entries(columns))
    if (!present.has(column)) db.exec(`ALTER TABLE ${table} ADD COLUMN ${column} ${rule}`)
}

export interface TableShape {
  columns: string
  /** Columns that came with later releases; added to an older table one by one. */
  later?: Readonly<Record<string, string>>
  /** Long texts and table rules. Long texts stand last, or a listing reads through all of them. */
  end?: string
}

export function ensureTable(db: Db, table: string, shape: TableShape): void {
  const later = Object.entries(shape.later ?? {}).map(([column, rule]) => `${column} ${rule}`)
  if (hasTable(db, table)) ensureColumns(db, table, shape.later ?? {})
  else db.exec(`CREATE TABLE ${table} (${[shape.columns, ...later, shape.end].filter(Boolean).join(', ')})`)
}

/** Runs the statement only when the stored one differs, so that a start without news writes nothing. */
export function ensureTrigger(db: Db, name: string, statement: string): void {
  const stored = db.prepare<[string], string>("SELECT sql FROM sqlite_master WHERE type = 'trigger' AND name = ?").pluck().get(name)
  if (stored === statement) return
  db.exec(`DROP TRIGGER IF EXISTS ${name}`)
  db.exec(statement)
}

/**
 * Changes a table's definition, keeping rows, unknown columns, indexes and triggers.
 * Foreign keys must be off, or dropping the old table deletes what points at it.
 */
export function rebuildTable(db: Db, table: string, change: (definition: string) => string): void {
  const read = db
    .prepare<[string, string], string>('SELECT sql FROM sqlite_master WHERE tbl_name = ? AND type = ? AND sql IS NOT NULL')
    .pluck()
  const definition = read.get(table, 'table')
  if (!definition) return
  const around = [...read.all(table, 'index'), ...read.all(table, 'trigger')]
  const columns = tableColumns(db, table).map(quoteName).join(', ')
  const temporary = `${table}_rebuilt`
  // Otherwise the rename checks triggers of other tables, which name the dropped one.
  db.pragma('legacy_alter_table = ON')
  try {
    db.transaction(() => {
      db.exec(`DROP TABLE IF EXISTS ${temporary}`)
      db.exec(change(definition).replace(/^(CREATE TABLE\s+(?:IF NOT EXISTS\s+)?)("[^"]+"|`[^`]+`|\[[^\]]+\]|\w+)/i, `$1${temporary}`))
      db.exec(`INSERT INTO ${temporary} (${columns}) SELECT ${columns} FROM ${table}`)
      db.exec(`DROP TABLE ${table}`)
      db.exec(`ALTER TABLE ${temporary} RENAME TO ${table}`)
      for (const statement of around) db.exec(statement)
    })()
  } finally {
    db.pragma('legacy_alter_table = OFF')
  }
}

const quoteName = (name: string): string => `"${name.replaceAll('"', '""')}"`

/** The CHECK clause of a definition that tests this column; null when there is none. */
export function findCheck(definition: string, column: string): { from: number; to: number; text: string } | null {
  for (const match of definition.matchAll(/\bCHECK\s*\(/gi)) {
    let depth = 0
    let quoted = false
    for (let at = match.index + match[0].length - 1; at < definition.length; at++) {
      const sign = definition[at]
      if (sign === "'") quoted = !quoted
      else if (!quoted && sign === '(') depth++
      else if (!quoted && sign === ')' && --depth === 0) {
        const text = definition.slice(match.index, at + 1)
        if (new RegExp(`^CHECK\\s*\\(\\s*["\`[]?${column}\\b`, 'i').test(text)) return { from: match.index, to: at + 1, text }
        break
      }
    }
  }
  return null
}

export function tableDefinition(db: Db, table: string): string | null {
  return db.prepare<[string], string>("SELECT sql FROM sqlite_master WHERE type = 'table' AND name = ?").pluck().get(table) ?? null
}
