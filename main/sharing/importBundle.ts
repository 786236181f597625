// Takes a desk in that was packed elsewhere: all of its rows or none. Rows that are here already stay as they are, and so does all
// that stands on them: nothing of a bundle can land on a desk that the user had before.
import type { BundleImportResult } from '../../bridge/families/shares.ts'
import { counted } from '../../shared/counted.ts'
import { isObject } from '../../shared/records/common.ts'
import {
  type BundleRow,
  type BundleTable,
  type BundleTables,
  DESK_BUNDLE_FORMAT,
  DESK_BUNDLE_VERSION,
  type DeskBundle,
} from '../../shared/sharing/bundle.ts'
import { isSafeFileId, safeBundledFileType } from '../../shared/sharing/bundledFileTypes.ts'
import { getDb } from '../db/database.ts'
import { fileBlobs, hasFileBytes } from '../db/files.ts'
import { sql, sqlValue } from '../db/statements.ts'
import { fileQuietly } from '../db/widgets.ts'
import { danglingReferences, readStrangersTables } from './strangersRows.ts'

/** What the rows of a table stand on, which has to come first. */
const OWNERS: Partial<Record<BundleTable, readonly [column: string, owner: BundleTable][]>> = {
  nodes: [['parent_id', 'nodes']],
  widgets: [['task_id', 'nodes']],
  widget_links: [
    ['task_id', 'nodes'],
    ['source_widget_id', 'widgets'],
    ['target_widget_id', 'widgets'],
  ],
  zv_tables: [['task_id', 'nodes']],
  zv_rows: [['table_id', 'zv_tables']],
  desk_layouts: [['desk_id', 'nodes']],
}
const ORDER = ['nodes', 'widgets', 'widget_links', 'zv_tables', 'zv_rows', 'documents', 'zv_files', 'desk_layouts'] as const
/** Not the sender's to choose: a new row starts in the personal workspace, and has never been sent. */
const OURS = new Set(['sync_rev', 'needs_sync', 'org_id', 'team_id', 'shared_root_id', 'sync_group_id', 'placed_json', 'trashed_at'])

interface Column {
  name: string
  type: string
  notnull: number
}
function cellOf({ type, notnull }: Column, value: unknown): unknown {
  if (value === null) return notnull ? undefined : null
  if (type === 'TEXT') return typeof value === 'string' || typeof value === 'number' ? String(value) : undefined
  return typeof value === 'number' && Number.isFinite(value) ? value : undefined
}

/** Every row has its times, whatever came. */
function timeFor({ name, type, notnull }: Column): unknown {
  if (!notnull || !/^(?:created|updated)_at$/.test(name)) return undefined
  return type === 'TEXT' ? new Date().toISOString() : Date.now()
}

class Writer {
  readonly byTable: BundleImportResult['byTable'] = {}
  readonly added = new Map<BundleTable, Set<unknown>>()
  private readonly here = new Map<BundleTable, Set<unknown>>()

  constructor(tables: BundleTables) {
    for (const owner of ['nodes', 'widgets', 'zv_tables'] as const) {
      const ids = JSON.stringify(tables[owner].map(({ id }) => id))
      this.here.set(
        owner,
        new Set(sqlValue<[string], string>(`SELECT id FROM ${owner} WHERE id IN (SELECT value FROM json_each(?))`).all(ids)),
      )
    }
  }

  write(table: BundleTable, rows: readonly BundleRow[]): void {
    const columns = (getDb().pragma(`table_info("${table}")`) as Column[]).filter(({ name }) => !OURS.has(name))
    if (!rows.length || !columns.length) return
    const count = { imported: 0, skipped: 0 }
    this.byTable[table] = count
    const added = new Set<unknown>()
    this.added.set(table, added)
    for (const row of rows) {
      const stands = (OWNERS[table] ?? []).some(([column, owner]) => this.here.get(owner)?.has(row[column]))
      if (!stands && this.insert(table, columns, row)) {
        count.imported++
        added.add(row.id)
      } else count.skipped++
    }
  }

  private insert(table: BundleTable, columns: readonly Column[], row: BundleRow): boolean {
    const cells = columns.flatMap((column): [string, unknown][] => {
      const given = Object.hasOwn(row, column.name) ? cellOf(column, row[column.name]) : undefined
      const value = given === undefined ? timeFor(column) : given
      return value === undefined ? [] : [[column.name, value]]
    })
    const names = cells.map(([name]) => `"${name}"`).join()
    const places = cells.map(() => '?').join()
    try {
      return sql(`INSERT OR IGNORE INTO "${table}" (${names}) VALUES (${places})`).run(...cells.map(([, value]) => value)).changes > 0
    } catch {
      return false
    }
  }
}

async function writeFiles(bundle: DeskBundle, added: ReadonlySet<unknown>): Promise<number> {
  let written = 0
  for (const file of Array.isArray(bundle.files) ? bundle.files : []) {
    if (!isObject(file) || !isSafeFileId(file.id) || typeof file.data !== 'string') continue
    const row = sql<[string], { ext: string; mimeType: string }>('SELECT ext, mime_type AS mimeType FROM zv_files WHERE id = ?').get(
      file.id,
    )
    if (!row || safeBundledFileType(row.ext, row.mimeType).ext !== row.ext) continue
    if (!added.has(file.id) && hasFileBytes(file.id)) continue
    try {
      const bytes = Buffer.from(file.data, 'base64')
      await fileBlobs.write(file.id, row.ext, bytes)
      sql('UPDATE zv_files SET size_bytes = ? WHERE id = ?').run(bytes.length, file.id)
      written++
    } catch (error) {
      console.error(`[sharing] a file of the desk could not be stored:`, error)
    }
  }
  return written
}

const refused = (reason: string): BundleImportResult => ({
  ok: false,
  deskId: '',
  imported: 0,
  skipped: 0,
  filesWritten: 0,
  byTable: {},
  reason,
})

function lostSentence(lost: readonly string[]): string {
  if (!lost.length) return ''
  const more = lost.length > 3 ? `; and ${lost.length - 3} more` : ''
  return ` — ${counted(lost.length, 'reference')} point outside this desk: ${lost.slice(0, 3).join('; ')}${more}`
}

/** Never fails: what went wrong stands in `reason`. */
export async function importDeskBundle(given: unknown): Promise<BundleImportResult> {
  if (!isObject(given) || given.format !== DESK_BUNDLE_FORMAT) return refused('not a Ombrix desk bundle')
  if (given.formatVersion !== DESK_BUNDLE_VERSION)
    return refused(`unsupported bundle version ${String(given.formatVersion)}; this build reads version ${DESK_BUNDLE_VERSION}`)
  const bundle = given as unknown as DeskBundle
  const lost = danglingReferences(bundle)
  let writer: Writer
  try {
    const tables = readStrangersTables(bundle)
    writer = new Writer(tables)
    const db = getDb()
    db.transaction(() => {
      db.pragma('defer_foreign_keys = ON')
      // An id that is none of the bundle's may be one of this workspace.
      if (lost.length) throw new Error('it is not complete')
      for (const table of ORDER) writer.write(table, tables[table])
    })()
  } catch (error) {
    return refused(`import failed and was rolled back: ${error instanceof Error ? error.message : String(error)}${lostSentence(lost)}`)
  }
  for (const id of writer.added.get('widgets') ?? []) fileQuietly(String(id))
  const filesWritten = await writeFiles(bundle, writer.added.get('zv_files') ?? new Set())
  const counts = Object.values(writer.byTable)
  return {
    ok: true,
    deskId: isObject(bundle.desk) ? String(bundle.desk.id) : '',
    imported: counts.reduce((sum, { imported }) => sum + imported, 0),
    skipped: counts.reduce((sum, { skipped }) => sum + skipped, 0),
    filesWritten,
    byTable: writer.byTable,
  }
}
