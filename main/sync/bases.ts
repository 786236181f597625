// What the service has of a text that was changed here since: by it two people's words are put together.
import type { SyncItemType } from '../../shared/sync/items.ts'
import { sql, sqlValue } from '../db/statements.ts'

/** Longer ones would hold up the core: there the later text holds as a whole. */
export const MOST_MERGED_LENGTH = 1_000_000

const TEXTS = {
  document: { table: 'sync_bases', column: 'body' },
  widget: { table: 'sync_words', column: 'content' },
  row: { table: 'sync_cells', column: 'cells_json' },
  node: { table: 'sync_notes', column: 'description' },
  table: { table: 'sync_columns', column: 'schema_json' },
} as const
type Written = keyof typeof TEXTS
/** The column of which a base is kept. */
export const joinedColumn = (type: SyncItemType): (typeof TEXTS)[Written]['column'] | null =>
  type in TEXTS ? TEXTS[type as Written].column : null
/** The column with the words of a row, for the types that have one and show the words of others ahead of their row. */
export const textColumn = (type: SyncItemType): 'body' | 'content' | null =>
  type === 'document' || type === 'widget' ? TEXTS[type].column : null

/** Undefined while nothing was changed here. */
export function baseOf(type: SyncItemType, id: string): string | undefined {
  if (!(type in TEXTS)) return undefined
  const { table, column } = TEXTS[type as Written]
  return sqlValue<[string], string>(`SELECT ${column} FROM ${table} WHERE id = ?`).get(id)
}

/** The text as the service has it, while the one here goes on. */
export function keepBase(type: SyncItemType, id: string, text: unknown): void {
  if (!(type in TEXTS)) return
  const { table, column } = TEXTS[type as Written]
  sql(`INSERT INTO ${table} (id, ${column}) VALUES (?, ?) ON CONFLICT DO UPDATE SET ${column} = excluded.${column}`).run(
    id,
    String(text ?? ''),
  )
}

/** No stored text is an empty one. */
export const UNKNOWN_BASE = ''

export function forgetBase(type: SyncItemType, id: string): void {
  if (type in TEXTS) sql(`DELETE FROM ${TEXTS[type as Written].table} WHERE id = ?`).run(id)
  if (type === 'node') sql('DELETE FROM sync_attached WHERE id = ?').run(id)
}

/** The files of a task as the service has them. Undefined while none was attached or taken away here. */
export const attachedBaseOf = (id: string): string | undefined =>
  sqlValue<[string], string>('SELECT attachments_json FROM sync_attached WHERE id = ?').get(id)
export function keepAttachedBase(id: string, text: string): void {
  sql('INSERT INTO sync_attached VALUES (?, ?) ON CONFLICT DO UPDATE SET attachments_json = excluded.attachments_json').run(id, text)
}
