// The workspace's file through Node's own SQLite (Node 24 or later), in the shape that the rest of the core knows.
import { existsSync } from 'node:fs'
import { DatabaseSync, type SQLInputValue, type StatementSync } from 'node:sqlite'

/** The codes that are told apart, by SQLite's numbers. */
const CODES: Readonly<Record<number, string>> = {
  3: 'PERM',
  5: 'BUSY',
  6: 'LOCKED',
  8: 'READONLY',
  10: 'IOERR',
  11: 'CORRUPT',
  13: 'FULL',
  14: 'CANTOPEN',
  19: 'CONSTRAINT',
  23: 'AUTH',
  26: 'NOTADB',
  787: 'CONSTRAINT_FOREIGNKEY',
}
export class SqliteError extends Error {
  readonly code: string
  constructor(message: string, code: string) {
    super(message)
    this.code = code
  }
}

/** Hears of every fault of one open file before the caller does, and counts how often its tables were made anew. */
interface Listener {
  tell(fault: SqliteError): void
  changedTables: number
}
const CHANGES_TABLES = /\b(?:alter|create|drop|rollback)\b/i

function run<Result>(work: () => Result, listener?: Listener): Result {
  try {
    return work()
  } catch (error) {
    const fault = asSqliteError(error)
    if (fault) listener?.tell(fault)
    throw fault ?? error
  }
}

/** The same fault with its code as a word; null when it is none of the library's. A thread hands over the number alone. */
export function asSqliteError(error: unknown): SqliteError | null {
  // The lower byte is the kind of fault, the rest its circumstances.
  const number = error instanceof Error && 'errcode' in error ? Number(error.errcode) : 0
  return number ? new SqliteError((error as Error).message, `SQLITE_${CODES[number] ?? CODES[number & 255] ?? 'ERROR'}`) : null
}

/** Bytes come as plain arrays, and the core reads them as buffers. */
const asBuffer = (value: unknown) => (value instanceof Uint8Array ? Buffer.from(value.buffer, value.byteOffset, value.byteLength) : value)
function withBuffers(row: unknown[]): unknown[] {
  for (let at = 0; at < row.length; at++) if (row[at] instanceof Uint8Array) row[at] = asBuffer(row[at])
  return row
}

export class Statement<Args extends unknown[] = unknown[], Result = unknown> {
  readonly source: string
  readonly readonly: boolean
  readonly #statement: StatementSync
  readonly #listener: Listener
  #read: (row: unknown[]) => unknown = (row) => this.#asRecord(row)
  #names: readonly string[] = []
  #empty: Readonly<Record<string, unknown>> = {}
  #changedTables = -1

  constructor(statement: StatementSync, listener: Listener) {
    this.#statement = statement
    this.#listener = listener
    this.source = statement.sourceSQL
    this.readonly = /^\s*select\b/i.test(this.source)
    // Records that the library makes take twice as long, and each leaves something behind until everything is cleared at once.
    statement.setReturnArrays(true)
  }
  #learnNames(): void {
    this.#changedTables = this.#listener.changedTables
    this.#names = this.#statement.columns().map(({ name }) => name)
    // Read from a text, records have one shape that all copies share.
    this.#empty = JSON.parse(JSON.stringify(Object.fromEntries(this.#names.map((name) => [name, null]))))
  }
  #asRecord(row: unknown[]): Record<string, unknown> {
    if (this.#changedTables !== this.#listener.changedTables || this.#names.length !== row.length) this.#learnNames()
    const record: Record<string, unknown> = { ...this.#empty }
    this.#names.forEach((name, at) => {
      record[name] = asBuffer(row[at])
    })
    return record
  }
  /** Only the first value of each row. */
  pluck(): this {
    this.#read = (row) => asBuffer(row[0])
    return this
  }
  /** Rows as lists of values. */
  raw(): this {
    this.#read = withBuffers
    return this
  }
  run(...args: Args): { changes: number; lastInsertRowid: number } {
    // Numbers, since no statement here asks for big ones.
    return run(() => this.#statement.run(...(args.flat() as SQLInputValue[])), this.#listener) as {
      changes: number
      lastInsertRowid: number
    }
  }
  get(...args: Args): Result | undefined {
    const row = run(() => this.#statement.get(...(args.flat() as SQLInputValue[])), this.#listener)
    return row && (this.#read(row as unknown as unknown[]) as Result)
  }
  all(...args: Args): Result[] {
    const rows = run(() => this.#statement.all(...(args.flat() as SQLInputValue[])), this.#listener) as unknown as unknown[][]
    return rows.map((row) => this.#read(row) as Result)
  }
  *iterate(...args: Args): IterableIterator<Result> {
    const rows = run(() => this.#statement.iterate(...(args.flat() as SQLInputValue[])), this.#listener)
    try {
      for (;;) {
        const { done, value } = run(() => rows.next(), this.#listener)
        if (done) return
        yield this.#read(value as unknown as unknown[]) as Result
      }
    } finally {
      rows.return?.()
    }
  }
}

interface Opened {
  readonly?: boolean
  fileMustExist?: boolean
  /** How long to wait for another program that writes. */
  timeout?: number
}
type Whole<Args extends unknown[], Result> = (...args: Args) => Result

export class Database {
  readonly name: string
  readonly #file: DatabaseSync
  readonly #listener: Listener = { tell: () => {}, changedTables: 0 }
  #savepoints = 0

  constructor(name = ':memory:', { readonly = false, fileMustExist = false, timeout = 5000 }: Opened = {}) {
    if (fileMustExist && !existsSync(name)) throw new SqliteError('unable to open database file', 'SQLITE_CANTOPEN')
    this.name = name
    this.#file = run(() => new DatabaseSync(name, { readOnly: readonly, timeout }))
  }
  get open(): boolean {
    return this.#file.isOpen
  }
  /** From here on `tell` sees each fault first, and may put other words into it. */
  onFault(tell: Listener['tell']): void {
    this.#listener.tell = tell
  }
  get inTransaction(): boolean {
    return this.#file.isTransaction
  }
  prepare<Args extends unknown[] = unknown[], Result = unknown>(text: string): Statement<Args, Result> {
    return run(() => new Statement<Args, Result>(this.#file.prepare(text), this.#listener), this.#listener)
  }
  exec(text: string): this {
    if (CHANGES_TABLES.test(text)) this.#listener.changedTables++
    run(() => this.#file.exec(text), this.#listener)
    return this
  }
  /** Makes a function of ours known to statements; it counts its arguments as they come. */
  function(name: string, work: (...args: never[]) => string | number | null): this {
    this.#file.function(name, { varargs: true }, work as () => string | number | null)
    return this
  }
  pragma(text: string, { simple = false } = {}): unknown {
    const rows = this.prepare<[], Record<string, unknown>>(`PRAGMA ${text}`).all()
    return simple ? Object.values(rows[0] ?? {})[0] : rows
  }
  close(): this {
    if (this.open) this.#file.close()
    return this
  }
  /** All writes of the work or none; inside another such work a part of it. */
  transaction<Args extends unknown[], Result>(work: Whole<Args, Result>) {
    const beginning =
      (begin: string): Whole<Args, Result> =>
      (...args) => {
        const inner = this.inTransaction ? `part${++this.#savepoints}` : null
        this.exec(inner ? `SAVEPOINT ${inner}` : begin)
        try {
          const result = work(...args)
          if (result instanceof Promise) throw new TypeError('A transaction cannot wait.')
          this.exec(inner ? `RELEASE ${inner}` : 'COMMIT')
          return result
        } catch (error) {
          // A full disk may have ended it already.
          if (this.inTransaction) this.exec(inner ? `ROLLBACK TO ${inner}; RELEASE ${inner}` : 'ROLLBACK')
          throw error
        }
      }
    return Object.assign(beginning('BEGIN'), {
      default: beginning('BEGIN'),
      deferred: beginning('BEGIN DEFERRED'),
      immediate: beginning('BEGIN IMMEDIATE'),
      exclusive: beginning('BEGIN EXCLUSIVE'),
    })
  }
}
export default Database
