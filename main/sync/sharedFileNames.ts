// Which stored files the rows of shared desks name, and whose words named them first.
import type { RowValues, SyncItemType } from '../../shared/sync/items.ts'
import { everyIdIn } from '../../shared/widgetContent/names.ts'
import { onDatabaseClose } from '../db/database.ts'
import { SYNC_TABLES } from '../db/schema/sync.ts'
import { sql, sqlValue } from '../db/statements.ts'
import { deskScope, type Scope } from './scopes.ts'

export const fileIdsIn = (text: unknown): string[] => (typeof text === 'string' ? everyIdIn(text) : [])

/** The column of each kind of row in which files are named. */
const TEXTS = { node: 'attachments_json', widget: 'content', document: 'body', row: 'cells_json' } as const
type Texted = keyof typeof TEXTS
const hasText = (type: SyncItemType): type is Texted => Object.hasOwn(TEXTS, type)

/**
 * What others name is theirs to send. Anybody who may write on the desk could otherwise write the id of a private file there, and this
 * computer would hand it out.
 */
export function noteFilesOfOthers({
  type,
  id,
  values,
  before,
}: {
  type: SyncItemType
  id: string
  values: RowValues
  before: RowValues | null
}) {
  if (!hasText(type) || values[TEXTS[type]] === before?.[TEXTS[type]]) return
  const known = new Set(fileIdsIn(before?.[TEXTS[type]]))
  const named = fileIdsIn(values[TEXTS[type]]).filter((file) => !known.has(file))
  if (!named.length) return
  const root = sqlValue<[string], string>(`SELECT shared_root_id FROM ${SYNC_TABLES[type]} WHERE id = ?`).get(id)
  if (root) noteNamed(deskScope(root), named)
}

/** Nothing that is known of a file already is forgotten. */
export function noteNamed(scope: Scope, ids: Iterable<string>, state: 'named' | 'own' = 'named'): void {
  for (const id of new Set(ids))
    sql('INSERT INTO shared_files (scope, id, state, noted_at) VALUES (?, ?, ?, ?) ON CONFLICT DO NOTHING').run(
      scope,
      id,
      state,
      Date.now(),
    )
}

/** Read again only when its row has changed: a pass follows every few words. */
const read = new Map<string, { mark: string; files: string[] }>()
onDatabaseClose(() => read.clear())

/** The ids named on each shared desk, by its scope. Most are no files: tables and documents have such ids too. */
export function namesOnSharedDesks(): Map<Scope, Set<string>> {
  const found = new Map<Scope, Set<string>>()
  const seen = new Set<string>()
  for (const [type, column] of Object.entries(TEXTS) as [Texted, string][]) {
    const table = SYNC_TABLES[type]
    const rows = sql<[], { id: string; root: string; mark: string }>(
      `SELECT id, shared_root_id AS root, updated_at || ' ' || sync_rev || ' ' || octet_length(${column}) AS mark FROM ${table}
       WHERE shared_root_id IS NOT NULL AND ${column} LIKE '%-%'`,
    ).all()
    for (const { id, root, mark } of rows) {
      const key = `${type} ${id}`
      seen.add(key)
      const known = read.get(key)
      const files =
        known?.mark === mark ? known.files : fileIdsIn(sqlValue<[string], string>(`SELECT ${column} FROM ${table} WHERE id = ?`).get(id))
      if (files !== known?.files) read.set(key, { mark, files })
      const scope = deskScope(root)
      const all = found.get(scope) ?? new Set()
      for (const file of files) all.add(file)
      found.set(scope, all)
    }
  }
  for (const key of read.keys()) if (!seen.has(key)) read.delete(key)
  return found
}

/** For a single one, asked when it is to be shown. */
export function isNamedOnSharedDesk(file: string): boolean {
  return (Object.entries(TEXTS) as [Texted, string][]).some(
    ([type, column]) =>
      sqlValue<[string], number>(`SELECT 1 FROM ${SYNC_TABLES[type]} WHERE shared_root_id IS NOT NULL AND instr(${column}, ?) LIMIT 1`).get(
        file,
      ) !== undefined,
  )
}
