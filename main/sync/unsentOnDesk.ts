// What was changed on somebody else's desk and never reached the others. When the desk goes, this stays as the person's own: under new ids,
// since the desk may come back.
import { newId } from '../../shared/newId.ts'
import { isObject, parseJson } from '../../shared/records/common.ts'
import type { StoredValue, SyncItemType } from '../../shared/sync/items.ts'
import { mergeContent, WRITTEN_KINDS } from '../../shared/sync/mergeContent.ts'
import { SYNC_TABLES } from '../db/schema/sync.ts'
import { getMeta, setMeta } from '../db/session.ts'
import { inTransaction, sql, sqlValue } from '../db/statements.ts'
import { fileQuietly, getWidget, updateWidget } from '../db/widgets.ts'
import { baseOf } from './bases.ts'
import { pickColumns, readRow, travellingColumns } from './rows.ts'

const IN_LIST = 'IN (SELECT value FROM json_each(?))'
/** Columns that name another row of the desk. */
const NAMING = ['parent_id', 'task_id', 'table_id', 'parent_section_id', 'depends_on']

/** By the id of a widget: its copy, and the words that it had then. */
const JUST_KEPT = 'unsent_just_kept'
const MOMENT = 5 * 60_000
interface Kept {
  copy: string
  words: string
  at: number
}
function readJustKept(): Record<string, Kept> {
  const kept = parseJson(getMeta(JUST_KEPT) ?? '{}')
  const entries = Object.entries(isObject(kept) ? (kept as Record<string, Kept>) : {})
  return Object.fromEntries(entries.filter(([, { at }]) => Math.abs(Date.now() - at) < MOMENT))
}

/** A window writes on for a moment, until it hears that it may only look: these words belong to the same copy. */
function joinWithKept(id: string): boolean {
  const justKept = readJustKept()
  const kept = justKept[id]
  const isThere = `SELECT 1 FROM widgets w JOIN nodes n ON n.id = w.task_id WHERE w.id = ? AND w.trashed_at IS NULL AND n.trashed_at IS NULL`
  if (!kept || !sqlValue<[string], number>(isThere).get(kept.copy)) return false
  const [widget, copy] = [getWidget(id), getWidget(kept.copy)]
  if (!widget || !copy) return false
  const joined = mergeContent(baseOf('widget', id) ?? kept.words, widget.content, copy.content)
  if (!joined || !updateWidget(copy.id, { content: joined.content })) return false
  setMeta(JUST_KEPT, JSON.stringify({ ...justKept, [id]: { ...kept, words: widget.content } }))
  return true
}

function noteKept(widgets: readonly string[], ids: ReadonlyMap<string, string>): void {
  const kept = widgets.flatMap((id): [string, Kept][] => {
    const [widget, copy] = [getWidget(id), ids.get(id)]
    return widget && copy && WRITTEN_KINDS.includes(widget.kind) ? [[id, { copy, words: widget.content, at: Date.now() }]] : []
  })
  if (kept.length) setMeta(JUST_KEPT, JSON.stringify({ ...readJustKept(), ...Object.fromEntries(kept) }))
}

/** The title of the desk that has it now; null when everything had been sent, or went to what was kept a moment ago. */
export function keepUnsent(root: string): string | null {
  const idsOf = (type: SyncItemType, condition: string, ...lists: readonly (readonly string[])[]) =>
    sqlValue<string[], string>(
      `SELECT id FROM ${SYNC_TABLES[type]} WHERE shared_root_id = ? AND trashed_at IS NULL AND (${condition})`,
    ).all(root, ...lists.map((list) => JSON.stringify(list)))
  const rows = idsOf('row', 'needs_sync = 1')
  const tables = idsOf('table', `needs_sync = 1 OR id IN (SELECT table_id FROM zv_rows WHERE id ${IN_LIST})`, rows)
  // One that the person brought stays theirs anyway.
  const documents = idsOf('document', 'needs_sync = 1 AND from_others = 1')
  const widgets = idsOf('widget', `needs_sync = 1 OR content ${IN_LIST}`, [...tables, ...documents]).filter((id) => !joinWithKept(id))
  const nodes = idsOf(
    'node',
    // Of the desk itself each person changes something for themselves; its notes are everybody's.
    `(needs_sync = 1 AND (id != shared_root_id OR description != (SELECT n.description FROM sync_notes n WHERE n.id = nodes.id))) OR id IN (SELECT task_id FROM widgets WHERE id ${IN_LIST})
     OR id IN (SELECT task_id FROM zv_tables WHERE id ${IN_LIST})`,
    widgets,
    tables,
  )
  const kept = [...nodes, ...tables, ...documents, ...widgets, ...rows]
  if (!kept.length) return null
  const ids = new Map(kept.map((id) => [id, newId()]))
  inTransaction(() => {
    // A desk may stand below one that comes later.
    sql('PRAGMA defer_foreign_keys = ON').run()
    for (const id of nodes) copyRow('node', id, ids, { shared_from_handle: null, ...nameOfKept(id, ids) })
    for (const id of tables) copyRow('table', id, ids)
    for (const id of documents) copyRow('document', id, ids)
    for (const id of widgets) copyRow('widget', id, ids, { sync_group_id: null })
    for (const id of rows) copyRow('row', id, ids)
    for (const id of widgets) fileQuietly(ids.get(id) ?? '')
    noteKept(widgets, ids)
  })
  return sqlValue<[string], string>('SELECT title FROM nodes WHERE id = ?').get(root) ?? ''
}

/** The desk itself may be there again under its own name. */
function nameOfKept(id: string, ids: ReadonlyMap<string, string>): Record<string, StoredValue> {
  const row = readRow('node', id)
  return row?.title && !ids.has(String(row.parent_id)) ? { title: `${row.title} (my changes)` } : {}
}

function copyRow(type: SyncItemType, id: string, ids: ReadonlyMap<string, string>, changed: Record<string, StoredValue> = {}): void {
  const row = readRow(type, id)
  if (!row) return
  const values: Record<string, StoredValue> = { ...pickColumns(row, travellingColumns(type)), ...changed, id: ids.get(id) ?? id }
  for (const column of NAMING) if (typeof values[column] === 'string') values[column] = ids.get(values[column]) ?? null
  if (type === 'widget' && typeof values.content === 'string') values.content = ids.get(values.content) ?? values.content
  const names = Object.keys(values)
  sql(`INSERT INTO ${SYNC_TABLES[type]} (${names.join(', ')}) VALUES (${names.map(() => '?').join(', ')})`).run(...Object.values(values))
}
