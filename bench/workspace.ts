// Makes a workspace of any size for measurements and trials, the same one for the same seed.
// `npm run bench -- records` makes one in a temporary folder.
import { closeDb, getDb } from '../main/db/database.ts'
import { setUserDataDir } from '../main/db/userData.ts'

export interface WorkspaceSize {
  desks: number
  widgets: number
  tables: number
  rows: number
  events: number
  documents: number
  activity: number
  workItems: number
}
export const LARGE: WorkspaceSize = {
  desks: 2000,
  widgets: 30_000,
  tables: 200,
  rows: 100_000,
  events: 200_000,
  documents: 2000,
  activity: 50_000,
  workItems: 2000,
}

const DAY = 86_400_000
const WORDS =
  'plan draft budget review call garden letter invoice window light paper morning shelf train recipe photo map river guest song chapter note idea number'.split(
    ' ',
  )
const KINDS = ['sticky', 'note', 'task-list', 'markdown', 'card', 'table', 'mindmap', 'webview', 'image', 'timer'] as const

/** A small generator whose numbers depend on the seed alone. */
export function seeded(seed: number): () => number {
  let state = seed >>> 0
  return () => {
    state = (state + 0x6d2b79f5) >>> 0
    let mixed = Math.imul(state ^ (state >>> 15), state | 1)
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61)
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 4_294_967_296
  }
}

/** Fills the workspace in this folder and leaves it closed. Ids are `desk-0`, `widget-0`, `table-0`, … */
export function makeWorkspace(folder: string, size: WorkspaceSize = LARGE, seed = 1, now = Date.now()): void {
  const random = seeded(seed)
  const below = (end: number): number => Math.floor(random() * end)
  const words = (count: number): string => Array.from({ length: count }, () => WORDS[below(WORDS.length)]).join(' ')
  const ago = (days: number): number => now - below(days * DAY)
  closeDb()
  setUserDataDir(folder)
  const db = getDb()
  const fill = (count: number, table: string, row: (at: number) => Record<string, string | number | null>): void => {
    if (!count) return
    const columns = Object.keys(row(0))
    const insert = db.prepare(`INSERT INTO ${table} (${columns.join(', ')}) VALUES (${columns.map((column) => `@${column}`).join(', ')})`)
    for (let at = 0; at < count; at++) insert.run(row(at))
  }
  const rooms = Math.ceil(size.desks / 40)
  db.transaction(() => {
    fill(rooms, 'nodes', (at) => ({
      id: `room-${at}`,
      kind: 'folder',
      title: words(2),
      sort_order: at,
      created_at: ago(700),
      updated_at: ago(300),
    }))
    fill(size.desks, 'nodes', (at) => ({
      id: `desk-${at}`,
      parent_id: `room-${at % rooms}`,
      kind: 'task',
      title: words(3),
      description: words(12),
      sort_order: at,
      created_at: ago(700),
      updated_at: ago(200),
    }))
    fill(size.workItems, 'nodes', (at) => ({
      id: `item-${at}`,
      parent_id: at % 3 ? `desk-${below(size.desks)}` : null,
      kind: 'work_item',
      title: words(5),
      intent_class: 'to_do',
      work_item_state: 'open',
      created_at: ago(90),
      updated_at: ago(30),
    }))
    fill(size.widgets, 'widgets', (at) => ({
      id: `widget-${at}`,
      task_id: `desk-${at % size.desks}`,
      kind: KINDS[below(KINDS.length)] ?? 'note',
      title: words(2),
      x: below(1200),
      y: below(2000),
      width: 320,
      height: 240,
      z_index: at,
      created_at: ago(600),
      updated_at: ago(200),
      content: words(20 + below(120)),
    }))
    fill(size.documents, 'documents', (at) => ({
      id: `document-${at}`,
      doc_type: 'doc',
      title: words(3),
      created_at: ago(600),
      updated_at: ago(200),
      body: JSON.stringify({ type: 'doc', content: [{ type: 'paragraph', content: [{ type: 'text', text: words(200 + below(3000)) }] }] }),
    }))
    const columns = ['name', 'amount', 'remark'].map((id) => ({
      id,
      label: id,
      type: id === 'amount' ? 'number' : 'text-short',
      config: {},
    }))
    fill(size.tables, 'zv_tables', (at) => ({
      id: `table-${at}`,
      title: words(2),
      schema_json: JSON.stringify({ columns }),
      created_at: ago(600),
      updated_at: ago(200),
    }))
    fill(size.rows, 'zv_rows', (at) => ({
      id: `row-${at}`,
      table_id: `table-${at % size.tables}`,
      sort_order: Math.floor(at / size.tables),
      created_at: ago(600),
      updated_at: ago(200),
      cells_json: JSON.stringify({ name: words(2), amount: below(10_000), remark: words(6) }),
    }))
    fill(size.activity, 'activity_log', (at) => ({
      id: `activity-${at}`,
      task_id: `desk-${below(size.desks)}`,
      ts: ago(90),
      kind: 'browser_nav',
      payload: null,
    }))
    fill(size.events, 'events', (at) => ({
      id: `event-${at}`,
      event_type: 'WidgetUpdated',
      category: 'user',
      object_id: `widget-${below(size.widgets)}`,
      desk_id: `desk-${below(size.desks)}`,
      current_state: JSON.stringify({ kind: 'note', title: words(2) }),
      change_summary: `Updated note "${words(2)}"`,
      recorded_at: new Date(ago(600)).toISOString(),
      actor: 'user:local',
      organisation_id: 'personal',
    }))
    db.exec(
      'UPDATE nodes SET needs_sync = 0; UPDATE widgets SET needs_sync = 0; UPDATE zv_rows SET needs_sync = 0; UPDATE documents SET needs_sync = 0',
    )
  })()
  closeDb()
}
