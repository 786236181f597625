// Every statement is prepared once and kept as long as its connection.
import { getDb } from './database.ts'
import type { Database, Statement } from './sqliteFile.ts'

type Kept = Map<string, Statement<unknown[], unknown>>
const rows = new WeakMap<Database, Kept>()
const values = new WeakMap<Database, Kept>()
const lists = new WeakMap<Database, Kept>()

function kept(where: WeakMap<Database, Kept>, text: string, prepare: (db: Database) => Statement<unknown[], unknown>) {
  const db = getDb()
  const all: Kept = where.get(db) ?? new Map()
  if (!all.size) where.set(db, all)
  const statement = all.get(text) ?? prepare(db)
  all.set(text, statement)
  return statement
}

/** The prepared statement of this text. Texts are written out or made from a fixed list of columns, never from input. */
export function sql<Args extends unknown[] = unknown[], Row = unknown>(text: string): Statement<Args, Row> {
  return kept(rows, text, (db) => db.prepare(text)) as Statement<Args, Row>
}

/** The same for a statement whose rows are single values. */
export function sqlValue<Args extends unknown[], Value>(text: string): Statement<Args, Value> {
  return kept(values, text, (db) => db.prepare(text).pluck()) as Statement<Args, Value>
}

/** The same with rows as lists of values, for whoever reads many. */
export function sqlLists<Args extends unknown[], Values extends unknown[]>(text: string): Statement<Args, Values> {
  return kept(lists, text, (db) => db.prepare(text).raw()) as Statement<Args, Values>
}

/** All writes of the work or none. Inside another such work it is a part of it. */
export function inTransaction<Result>(work: () => Result): Result {
  return getDb().transaction(work)()
}

/** Only the given columns, so that a moved widget does not write its content again. */
export function updateColumns(table: string, id: string, columns: Readonly<Record<string, unknown>>): boolean {
  const names = Object.keys(columns)
  const set = names.map((name) => `${name} = ?`).join(', ')
  return sql(`UPDATE ${table} SET ${set} WHERE id = ?`).run(...Object.values(columns), id).changes > 0
}
