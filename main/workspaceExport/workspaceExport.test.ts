import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { getDb } from '../db/database.ts'
import { createDocument } from '../db/documents.ts'
import { createNode } from '../db/nodes.ts'
import { openTestDatabase, type TestDatabase } from '../db/testing.ts'
import { createWidget } from '../db/widgets.ts'
import { setPlatform } from '../platform/contract.ts'
import { createStandInPlatform } from '../platform/standIn.ts'
import { exportWorkspaceJson } from './exportWorkspace.ts'
import { importWorkspaceJson } from './importWorkspace.ts'

let workspace: TestDatabase
beforeEach(() => {
  setPlatform(createStandInPlatform())
  workspace = openTestDatabase()
})
afterEach(() => workspace.end())
const inFolder = (name: string, content?: unknown) => {
  const path = join(workspace.folder, name)
  if (content !== undefined) writeFileSync(path, typeof content === 'string' ? content : JSON.stringify(content))
  return path
}
const rowsOf = (table: string) => getDb().prepare(`SELECT * FROM ${table} ORDER BY id`).all() as Record<string, unknown>[]

test('what one workspace wrote comes back in another, and never over what is there', async () => {
  const taskId = createNode({ kind: 'task', title: 'Kiln "quoted" \\ Zoë 👩‍🎨' }).id
  createWidget({ taskId, kind: 'note', title: 'Glaze', content: `{"text":"${'ä[]{},\\" '.repeat(90_000)}"}` })
  createDocument({ docType: 'doc', title: 'Letter' })
  getDb().exec(`UPDATE nodes SET sync_rev = 7, needs_sync = 0;
    INSERT INTO ai_chat_conversations (id, title, created_at, updated_at) VALUES ('c', 'Glazes', 1, 1);
    INSERT INTO ai_chat_messages (id, conversation_id, role, content, ts, created_at) VALUES ('m', 'c', 'user', 'Which glaze runs?', 1, 1)`)
  const path = inFolder('export.json', 'the older one')
  const { counts, bytes } = await exportWorkspaceJson(path)
  expect(bytes).toBe(readFileSync(path).length)
  expect(counts).toMatchObject({ nodes: 1, widgets: 1 })
  const text = readFileSync(path, 'utf8')
  const read = JSON.parse(text)
  expect(Object.keys(read)).toEqual(['format', 'formatVersion', 'exportedAt', 'app', 'orgId', 'counts', 'omitted', 'files', 'tables'])
  expect(text).toBe(`${JSON.stringify(read, null, 2)}\n`)
  expect(readdirSync(workspace.folder).filter((name) => name.endsWith('.writing'))).toEqual([])
  expect(importWorkspaceJson(path)).toMatchObject({ ok: true, imported: 0 })

  const [widgets, asked] = [rowsOf('widgets'), rowsOf('ai_chat_messages')]
  const other = openTestDatabase()
  try {
    const answer = importWorkspaceJson(path)
    expect(answer).toMatchObject({ ok: true, byTable: { widgets: { imported: 1, skipped: 0 } }, exportedAt: read.exportedAt })
    expect(rowsOf('widgets')).toEqual(widgets.map((row) => ({ ...row, sync_rev: 0, needs_sync: 1 })))
    expect(rowsOf('ai_chat_messages')).toEqual(asked)
    expect(rowsOf('nodes')).toContainEqual(expect.objectContaining({ id: taskId, sync_rev: 0, needs_sync: 1 }))
  } finally {
    other.end()
  }
})

const widget = { id: 'w', task_id: 'd', kind: 'note', title: '', content: '{}', created_at: 1, updated_at: 1 }
const envelope = { format: 'ombrix.workspace', formatVersion: 1 }
test.each([
  [{ format: 'other', formatVersion: 1 }, 'not a Ombrix workspace export'],
  [{ format: 'ombrix.workspace', formatVersion: 2 }, 'unsupported export version 2; this build reads version 1'],
  ['{"format":', /^could not read the file: it is damaged or incomplete/],
  [{ tables: { nodes: [{ id: 'x' }] } }, 'not a Ombrix workspace export'],
  [{ ...envelope, tables: { widgets: [{ ...widget, task_id: 'nowhere' }] } }, /^import failed and was rolled back: /],
])('%j is refused whole', (content, reason) => {
  const answer = importWorkspaceJson(inFolder('given.json', content))
  expect(answer).toMatchObject({ ok: false, imported: 0, byTable: {} })
  expect('reason' in answer && answer.reason).toMatch(reason)
  expect(rowsOf('widgets')).toEqual([])
})

test('only known tables and columns are taken, whatever their order', () => {
  const desk = { id: 'd', kind: 'task', title: 'Desk', created_at: 1, updated_at: 1, of_tomorrow: 3 }
  const tables = { events: [{ id: 1 }], widgets: [widget, { nothing: 1 }, 5], nodes: [desk, desk] }
  const answer = importWorkspaceJson(inFolder('given.json', { ...envelope, tables }))
  expect(answer).toMatchObject({ ok: true, byTable: { widgets: { imported: 1, skipped: 0 }, nodes: { imported: 1, skipped: 1 } } })
  expect(Object.keys(answer.byTable)).toEqual(['widgets', 'nodes'])
})

test.each([0, 1, 2, 3])('a text is read whole wherever the file is cut into pieces (%d)', (shift) => {
  const notes = ['"\\', '\\"'].map((sign, at) => ({ ...widget, id: `w${at}`, title: 'x'.repeat(shift), content: sign.repeat(900_000) }))
  const desk = { id: 'd', kind: 'task', title: 'Desk', created_at: 1, updated_at: 1 }
  const answer = importWorkspaceJson(inFolder('given.json', { ...envelope, tables: { nodes: [desk], widgets: notes } }))
  expect(answer).toMatchObject({ ok: true, imported: 3 })
  expect(rowsOf('widgets').map((row) => row.content === notes.find(({ id }) => id === row.id)?.content)).toEqual([true, true])
})
