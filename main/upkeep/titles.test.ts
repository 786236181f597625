import { afterAll, beforeAll, expect, test } from 'vitest'
import type { DocType } from '../../shared/records/document.ts'
import { createDocument, getDocument } from '../db/documents.ts'
import { createNode, getNode } from '../db/nodes.ts'
import { openTestDatabase, type TestDatabase } from '../db/testing.ts'
import { createWidget, getWidget, updateWidget } from '../db/widgets.ts'
import { runTitleBackfill } from './titles.ts'

let database: TestDatabase
beforeAll(() => {
  database = openTestDatabase()
})
afterAll(() => database.end())

test('what has no name gets one from its words, then by the model; what the user named or names meanwhile stays', async () => {
  const desk = (title: string, description = '') => createNode({ kind: 'task', title, description }).id
  const newYork = desk('New York', 'Plan the long weekend in spring')
  const unnamed = desk('New desk 2', 'Order the glazes before Friday')
  const byWidget = desk('Untitled')
  createWidget({ taskId: byWidget, kind: 'note', title: 'Note', content: 'Call the electrician about the kiln' })
  const short = desk('Untitled', '42')
  const renamed = desk('Untitled', '43')
  const empty = desk('Untitled')
  // Its settings are no words.
  createWidget({ taskId: empty, kind: 'diagram', content: '{"nodes":[{"id":"a","data":{"shape":"circle"}}],"edges":[]}' })
  const document = createDocument({
    docType: 'doc',
    title: '',
    body: {
      headingStyles: {},
      page: { size: 'letter' },
      doc: { type: 'doc', content: [{ type: 'text', text: 'Opening speech for Saturday' }] },
    },
  }).id
  const before = getDocument(document)?.updatedAt
  const blankSheet = createDocument({ docType: 'sheet', title: '' }).id

  const asked: (readonly string[])[] = []
  const result = await runTitleBackfill({
    nameTexts: async (texts) => {
      asked.push(texts)
      database.db.prepare("UPDATE nodes SET title = 'Mine' WHERE id = ?").run(renamed)
      return new Map(texts.map((text, at) => [at, `Number ${text}`]))
    },
  })
  expect(result).toEqual({ found: 8, derived: 3, byModel: 1, skipped: 4 })
  expect(asked.flat().sort()).toEqual(['42', '43'])
  expect([newYork, unnamed, byWidget, short, renamed, empty].map((id) => getNode(id)?.title)).toEqual([
    'New York',
    'Order the glazes before Friday',
    'Call the electrician about the kiln',
    'Number 42',
    'Mine',
    'Untitled',
  ])
  expect(getDocument(document)).toMatchObject({ title: 'Opening speech for Saturday', updatedAt: before })
  expect(getDocument(blankSheet)?.title).toBe('')
  expect(await runTitleBackfill({ nameTexts: null })).toEqual({ found: 3, derived: 0, byModel: 0, skipped: 3 })
})

const shape = (label: string) => ({ id: label, type: 'terminator', data: { shape: 'terminator', label } })
const run = (text: string) => ({ paragraphs: [{ runs: [{ text }] }] })
test.each<[DocType, string, object]>([
  ['map', '', { nodes: [shape('Start')], edges: [] }],
  ['map', 'Fire the kiln', { nodes: [shape('Start'), shape('Fire the kiln'), shape('Cool')], edges: [] }],
  [
    'map',
    'Check the tents',
    { nodes: [shape('Start'), shape('Check the tents')], edges: [], pages: [{ nodes: [shape('Cool')], edges: [] }] },
  ],
  ['draw', '', { layers: [{ name: 'Layer 1', objects: [{ type: 'rect' }] }] }],
  ['design', '', { category: 'social', pages: [{ elements: [{ type: 'shape' }] }] }],
  ['design', 'Open studio in May', { category: 'social', pages: [{ elements: [{ type: 'text', ...run('Open studio in May') }] }] }],
])('an unnamed document of the type %s is called “%s” by its own words alone', async (docType, title, body) => {
  const { id } = createDocument({ docType, title: '', body })
  await runTitleBackfill({ nameTexts: null })
  expect(getDocument(id)?.title).toBe(title)
})

test.each([
  ['Port', 'Port'],
  ['Central idea', /^Mind map/],
])('a mind map around “%s” is called after its middle, not after a branch', async (label, title) => {
  const taskId = createNode({ kind: 'task', title: 'Studio' }).id
  const root = { id: 'root', label, children: [{ id: 'a', label: 'Who works there', children: [] }] }
  const { id } = createWidget({ taskId, kind: 'mindmap', content: JSON.stringify({ root, selectedId: 'root' }) })
  await runTitleBackfill({ nameTexts: null })
  expect(getWidget(id)?.title).toMatch(title)
})

const card = (value: number) => ({ label: 'Guests who come', value })
const around = (label: string) => ({ root: { id: 'root', label: 'Port', children: [{ id: 'a', label, children: [] }] } })
test.each([
  ['mindmap', [around('Boats'), around('Boats and nets')], 'Port'],
  ['stat-card', [card(4), card(5)], 'Guests who come'],
  ['field', [card(4), card(5)], 'Guests who come'],
])('a %s keeps the name it has from its words when it is written in', async (kind, [first, next], title) => {
  const taskId = createNode({ kind: 'task', title: 'Studio' }).id
  const { id } = createWidget({ taskId, kind, content: JSON.stringify(first) })
  const names = [getWidget(id)?.title]
  await runTitleBackfill({ nameTexts: null })
  names.push(getWidget(id)?.title, updateWidget(id, { content: JSON.stringify(next) })?.title)
  expect(names).toEqual([title, title, title])
})
