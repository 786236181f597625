import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createDocument } from '../../db/documents.ts'
import { renameFileEntry } from '../../db/fileManager.ts'
import { ingestFromBuffer } from '../../db/files.ts'
import { listKnowledge } from '../../db/knowledge.ts'
import { createNode } from '../../db/nodes.ts'
import { openTestDatabase, type TestDatabase } from '../../db/testing.ts'
import { trashNode } from '../../db/trash.ts'
import { createWidget } from '../../db/widgets.ts'
import { createKnowledge, updateKnowledge } from '../entries/index.ts'
import { ingestWorkspaceIntoBrain } from './ingest.ts'

let workspace: TestDatabase
beforeEach(() => {
  workspace = openTestDatabase()
})
afterEach(() => workspace.end())
const mirrors = () =>
  listKnowledge()
    .filter(({ source }) => source)
    .map(({ title, tags, source }) => [source?.kind, title, ...tags])
    .sort()

test('desks, documents, texts and files have an entry each, for as long as they are there', async () => {
  const { id: desk } = createNode({ kind: 'task', title: 'Studio Opening!' })
  createWidget({ taskId: desk, kind: 'timer', content: 'no text' })
  const note = createWidget({ taskId: desk, kind: 'note', title: 'Doors', content: 'Open at 11' })
  createDocument({ docType: 'doc', title: 'Letter', body: { type: 'doc', content: [] } })
  const manual = await ingestFromBuffer({ buffer: Buffer.from('Keep the vent open'), originalName: 'Manual.txt' })
  createKnowledge({ title: 'My own' })
  const first = await ingestWorkspaceIntoBrain()
  expect(first).toMatchObject({ desks: 1, files: 1, updated: 0, removed: 0 })
  expect(mirrors()).toEqual(
    expect.arrayContaining([
      ['document', 'Letter', 'document', 'doc'],
      ['file', 'Manual.txt', 'file', 'txt'],
      ['node', 'Studio Opening!', 'workspace', 'task', expect.anything()],
    ]),
  )
  const doors = listKnowledge().filter(({ body }) => body.includes('Open at 11'))
  expect(doors).toMatchObject([{ tags: expect.arrayContaining(['note', 'studio-opening']) }])
  expect(note.kind).toBe('note')

  const order = listKnowledge().map(({ id }) => id)
  expect(await ingestWorkspaceIntoBrain()).toMatchObject({ created: 0, removed: 0 })
  expect(listKnowledge().map(({ id }) => id)).toEqual(order)

  trashNode(desk)
  renameFileEntry(manual.id, 'Kiln.txt')
  await ingestWorkspaceIntoBrain()
  expect(listKnowledge().find(({ title }) => title === 'Kiln.txt')?.body).toContain('vent')
  expect(mirrors().map(([kind]) => kind)).not.toContain('node')
  expect(listKnowledge().map(({ title }) => title)).toContain('My own')
})

test('what cannot be read keeps its entry and its pin', async () => {
  createDocument({ docType: 'doc', title: 'Letter' })
  await ingestWorkspaceIntoBrain()
  const [entry] = listKnowledge()
  updateKnowledge(entry?.id ?? '', { pinned: true })
  const error = vi.spyOn(console, 'error').mockImplementation(() => {})
  workspace.db.exec('ALTER TABLE documents RENAME TO elsewhere')
  await ingestWorkspaceIntoBrain().catch(() => {})
  workspace.db.exec('ALTER TABLE elsewhere RENAME TO documents')
  error.mockRestore()
  expect(listKnowledge()).toMatchObject([{ title: 'Letter', pinned: true }])
})
