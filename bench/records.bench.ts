// The workspace database at the size of a few years of use.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { closeDb, getDb } from '../main/db/database.ts'
import { listDocuments } from '../main/db/documents.ts'
import { listFileEntries } from '../main/db/fileManager.ts'
import { createNode, listNodes, staleDesks } from '../main/db/nodes.ts'
import { DATABASE_FILE } from '../main/db/opening.ts'
import { createRow, listTables } from '../main/db/tables.ts'
import { deletePermanent, listTrash, trashNode } from '../main/db/trash.ts'
import { createWidget, listWidgetsByTask } from '../main/db/widgets.ts'
import { median, type Row } from './row.ts'
import { LARGE, makeWorkspace } from './workspace.ts'

export const title = 'Workspace database'

function reopen(): void {
  closeDb()
  getDb()
}

export async function run(): Promise<Row[]> {
  const folder = mkdtempSync(join(tmpdir(), 'ombrix-bench-'))
  try {
    const making = await median(1, () => makeWorkspace(folder))
    const rows: Row[] = [{ name: `making ${LARGE.widgets.toLocaleString('en')} widgets and all else`, value: making, unit: 'ms' }]
    rows.push({ name: 'opening', value: await median(5, reopen), unit: 'ms', target: 300 })
    const crashed = await median(3, () => {
      closeDb()
      rmSync(join(folder, `${DATABASE_FILE}-closed`))
      getDb()
    })
    rows.push({ name: 'opening after a crash, with a look through all rows', value: crashed, unit: 'ms' })
    const db = getDb()

    let made = 0
    const inserts: [name: string, bare: string, store: () => unknown][] = [
      [
        'a new desk',
        "INSERT INTO nodes (id, parent_id, kind, title, sort_order, created_at, updated_at) VALUES (?, 'room-0', 'task', 'Desk', 1, 1, 1)",
        () => createNode({ parentId: 'room-0', kind: 'task', title: 'Desk' }),
      ],
      [
        'a new widget',
        "INSERT INTO widgets (id, task_id, kind, content, created_at, updated_at) VALUES (?, 'desk-0', 'webview', 'text', 1, 1)",
        () => createWidget({ taskId: 'desk-1', kind: 'webview', content: 'text', x: 20, y: 20 }),
      ],
      [
        'a new table row',
        `INSERT INTO zv_rows (id, table_id, cells_json, created_at, updated_at) VALUES (?, 'table-0', '{"name":"a"}', 1, 1)`,
        () => createRow({ tableId: 'table-1', cells: { name: 'a' } }),
      ],
    ]
    for (const [name, statement, store] of inserts) {
      const bare = db.prepare(statement)
      const plain = await median(300, () => bare.run(`bare-${made++}`))
      const value = await median(300, store)
      rows.push({ name: `${name} through its store`, value, unit: 'ms', target: plain * 2, peer: { name: 'bare statement', value: plain } })
    }

    const { id: crowded } = createNode({ kind: 'task', title: 'A thousand widgets' })
    const standing = db.prepare(
      "INSERT INTO widgets (id, task_id, kind, x, y, width, height, created_at, updated_at) VALUES (?, ?, 'sticky', ?, ?, 240, 200, 1, 1)",
    )
    db.transaction(() => {
      for (let k = 0; k < 1000; k++) standing.run(`standing-${k}`, crowded, 20 + (k % 5) * 260, 20 + Math.floor(k / 5) * 220)
    })()
    const placed = await median(50, () => createWidget({ taskId: crowded, kind: 'sticky', content: 'text' }))
    rows.push({ name: 'a new widget that finds its place among 1,000', value: placed, unit: 'ms', target: 10 })

    rows.push({ name: 'widgets of a desk', value: await median(9, () => listWidgetsByTask('desk-7')), unit: 'ms', target: 5 })
    const listings = { documents: listDocuments, tables: listTables, 'files at the top': () => listFileEntries(null) }
    for (const [name, list] of Object.entries(listings)) {
      rows.push({ name, value: await median(5, list), unit: 'ms', target: 150 })
    }
    rows.push({ name: 'tree of rooms and desks', value: await median(9, listNodes), unit: 'ms', target: 150 })
    rows.push({ name: 'trash list', value: await median(9, listTrash), unit: 'ms', target: 150 })
    rows.push({ name: 'stale desks', value: await median(9, () => staleDesks()), unit: 'ms', target: 20 })

    const widget = db.prepare("INSERT INTO widgets (id, task_id, kind, created_at, updated_at) VALUES (?, ?, 'note', 1, 1)")
    const desks = Array.from({ length: 5 }, (_, at) => {
      const { id } = createNode({ kind: 'task', title: 'Full desk' })
      db.transaction(() => {
        for (let k = 0; k < 500; k++) widget.run(`full-${at}-${k}`, id)
      })()
      return id
    })
    const log = console.log
    console.log = () => {}
    const going = await median(desks.length, () => {
      const id = desks.pop() ?? ''
      trashNode(id)
      deletePermanent(id)
    })
    console.log = log
    rows.push({ name: 'trash and purge of a desk with 500 widgets', value: going, unit: 'ms', target: 100 })
    return rows
  } finally {
    closeDb()
    rmSync(folder, { recursive: true, force: true })
  }
}
