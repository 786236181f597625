import { afterEach, beforeEach, expect, test } from 'vitest'
import { PERSONAL_ORG_ID } from '../../../shared/records/common.ts'
import { fromWidgetFileRef } from '../../../shared/widgetFiles.ts'
import { createDocument, trashDocument, updateDocument } from '../../db/documents.ts'
import { createNode } from '../../db/nodes.ts'
import { setActiveOrgId } from '../../db/session.ts'
import { sqlValue } from '../../db/statements.ts'
import { openTestDatabase, type TestDatabase } from '../../db/testing.ts'
import { createWidget, deleteWidget, updateWidget } from '../../db/widgets.ts'
import { writeDocumentChunks } from './documents.ts'
import { chunkText, ftsQuery, indexIsWritten, reindexSourceChunks, searchChunks, sweepDocumentChunks, sweepWidgetChunks } from './index.ts'
import { followChanges } from './sweep.start.ts'

let workspace: TestDatabase
beforeEach(() => {
  workspace = openTestDatabase()
})
afterEach(() => workspace.end())

const orgId = PERSONAL_ORG_ID
const body = (text: string) => ({ type: 'doc', content: [{ type: 'paragraph', content: [{ type: 'text', text }] }] })
const source = (sourceId: string, text: string, title = 'Notes') =>
  reindexSourceChunks({ sourceType: 'document', sourceId, title, text, orgId })
const found = (query: string) => searchChunks(query, { orgId }).map(({ sourceId }) => sourceId)
const sources = () => sqlValue<[], string>('SELECT DISTINCT source_id FROM zv_chunks ORDER BY source_id').all()

test.each([
  ['no sentence is cut, however long', 'x'.repeat(3000), [3000]],
  ['a short paragraph takes the next', `${'a'.repeat(150)}\n\n${'b'.repeat(1100)}`, [1252]],
  ['a long enough one stands alone', `${'a'.repeat(250)}\n\n\n${'b'.repeat(1100)}`, [250, 1100]],
  ['long paragraphs are cut between sentences', 'One two three. '.repeat(100), [1199, 299]],
  ['nothing gives nothing', ' \n ', []],
])('%s', (_, text, lengths) => {
  expect(chunkText(text).map(({ length }) => length)).toEqual(lengths)
})

test.each([
  ['plans', '"plans"* OR "plan"*'],
  ['to be or', null],
  ['Müller', '"müller"*'],
  ['会议', '"会议"*'],
])('"%s" asks the index for %s', (query, match) => expect(ftsQuery(query)).toBe(match))

test('an unchanged source is not written again, a changed one is replaced, and each is one result', () => {
  const long = Array.from({ length: 6 }, (_, at) => `Kiln number ${at}. `.repeat(60)).join('\n\n')
  expect([source('a', long), source('a', long)]).toEqual([6, 6])
  source('b', 'Glaze for the kilns')
  expect(found('kiln').sort()).toEqual(['a', 'b'])
  expect(searchChunks('kiln', { orgId }).find(({ sourceId }) => sourceId === 'a')?.passages).toHaveLength(3)
  source('a', 'Only clay now')
  expect(found('kiln')).toEqual(['b'])
  source('b', '')
  expect(found('glaze')).toEqual([])
  expect(searchChunks('clay', { orgId: 'other' })).toEqual([])
})

test('among very many passages the rare word of a question decides', () => {
  source('old', 'The florist comes at common hours')
  sqlValue(`WITH RECURSIVE up(n) AS (SELECT 2 UNION ALL SELECT n + 1 FROM up WHERE n < 9000)
    INSERT INTO zv_chunks (number, id, source_type, source_id, chunk_index, title, text, content_hash, org_id, created_at, updated_at)
    SELECT n, n, 'document', 'new ' || n, 0, '', 'common common words', '', '${orgId}', 1, 1 FROM up`).run()
  expect(found('Which florist is common?')).toEqual(['old'])
  expect(found('common')).toHaveLength(6)
})

test('a sweep brings in what is missing or old, takes out what is gone, and leaves other organisations alone', async () => {
  const plan = createDocument({ docType: 'doc', title: 'Plan', body: body('Fire the kiln') })
  const empty = createDocument({ docType: 'doc', title: 'Empty', body: body('Some words') })
  setActiveOrgId('studio')
  const other = createDocument({ docType: 'doc', title: 'Other', body: body('Elsewhere') })
  expect(await sweepDocumentChunks()).toEqual({ indexed: 3, removed: 0 })
  expect(await sweepDocumentChunks()).toEqual({ indexed: 0, removed: 0 })
  updateDocument(empty.id, { body: body('') })
  source('gone', 'Left over')
  expect((await sweepDocumentChunks()).removed).toBe(1)
  expect(sources()).toEqual([plan.id, other.id].sort())
})

test('a long text is written in short steps, found meanwhile, and written anew when they ended half-way', async () => {
  const long = (word: string) => Array.from({ length: 12 }, (_, at) => `${word} number ${at}. `.repeat(60)).join(' ')
  const plan = createDocument({ docType: 'doc', title: 'Plan', body: body(long('Kiln')) })
  await sweepDocumentChunks()
  updateDocument(plan.id, { body: body(long('Oven')) })
  const steps = writeDocumentChunks(plan.id)
  steps.next()
  steps.next()
  expect([found('kiln'), found('oven')]).toEqual([[plan.id], [plan.id]])
  expect((await sweepDocumentChunks()).indexed).toBe(1)
  expect([found('kiln'), found('oven')]).toEqual([[], [plan.id]])
  expect(await sweepDocumentChunks()).toEqual({ indexed: 0, removed: 0 })
})

test('changes are followed: typing, the trash, and the file that a widget has in Files', async () => {
  await sweepWidgetChunks()
  const stop = followChanges()
  const taskId = createNode({ kind: 'task', title: 'Studio' }).id
  const note = createWidget({ taskId, kind: 'note', content: 'Ask Maya' })
  for (const content of ['Ask Maya about c', 'Ask Maya about clay']) updateWidget(note.id, { content })
  await indexIsWritten()
  expect(found('clay')).toEqual([note.id])
  expect(await sweepWidgetChunks()).toEqual({ indexed: 0, removed: 0 })
  deleteWidget(note.id)
  await indexIsWritten()
  expect(found('clay')).toEqual([fromWidgetFileRef(note.syncGroupId)])
  trashDocument(found('clay')[0] ?? '')
  await indexIsWritten()
  expect(found('clay')).toEqual([])
  stop()
})

test('a voice note is found by what was said, not only by its summary, on its desk and in Files', async () => {
  const taskId = createNode({ kind: 'task', title: 'Harbour' }).id
  const content = JSON.stringify({ transcript: 'The last crane falls in February.', processedText: 'Date of the demolition' })
  const note = createWidget({ taskId, kind: 'voice-recorder', content })
  const bothWays = () => [found('crane'), found('demolition')]
  await sweepWidgetChunks()
  expect(bothWays()).toEqual([[note.id], [note.id]])
  deleteWidget(note.id)
  await Promise.all([sweepWidgetChunks(), sweepDocumentChunks()])
  const file = fromWidgetFileRef(note.syncGroupId)
  expect(bothWays()).toEqual([[file], [file]])
})
