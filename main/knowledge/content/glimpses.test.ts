import { afterEach, beforeEach, expect, test } from 'vitest'
import { createDocument } from '../../db/documents.ts'
import { createNode } from '../../db/nodes.ts'
import { createRows, createTable } from '../../db/tables.ts'
import { openTestDatabase, type TestDatabase } from '../../db/testing.ts'
import { trashNode } from '../../db/trash.ts'
import { createWorkItem, setWorkItemState } from '../../workItems/store.ts'
import { readGlimpse } from './glimpses.ts'

let workspace: TestDatabase
beforeEach(() => {
  workspace = openTestDatabase()
})
afterEach(() => workspace.end())

const look = (kind: string, content: string) => readGlimpse({ id: 'w', taskId: 't', kind, content })

test('a table and its chart are seen with its first rows, prices with their sign', () => {
  const columns = [
    { id: 'n', type: 'text-short' as const, label: 'Pot', config: {} },
    { id: 'p', type: 'number' as const, label: 'Price', config: { prefix: '£' } },
  ]
  const { id } = createTable({ title: 'Prices', schema: { columns } })
  createRows(id, [{ cells: { n: 'Mug', p: 12 } }, { cells: { n: 'Bowl', p: 30 } }, ...Array.from({ length: 40 }, () => ({ cells: {} }))])
  const table = look('table', id)
  expect(table).toMatchObject({ form: 'grid', head: ['Pot', 'Price'], figures: [1] })
  expect(table?.form === 'grid' && [table.rows.length, table.rows[0]]).toEqual([14, ['Mug', '£ 12']])
  const series = [{ columnId: 'p', agg: 'sum' }]
  expect(look('chart', JSON.stringify({ tableId: id, type: 'bar', xColumnId: 'n', series }))).toMatchObject({
    form: 'chart',
    values: [12, 30],
    labels: ['Mug', 'Bowl'],
  })
})

test('a day reads in the picture of a table and of its chart as it does in them', () => {
  const columns = [{ id: 'd', type: 'date' as const, label: 'Fired', config: {} }]
  const { id } = createTable({ schema: { columns } })
  createRows(id, [{ cells: { d: Date.UTC(2026, 2, 2) } }])
  const inWords = expect.stringMatching(/Mar.*2026/)
  expect(look('table', id)).toMatchObject({ rows: [[inWords]] })
  const series = [{ columnId: 'd', agg: 'count' }]
  expect(look('chart', JSON.stringify({ tableId: id, xColumnId: 'd', series }))).toMatchObject({ labels: [inWords] })
})

test('a cell that refers to records says their names', () => {
  const people = createTable({ schema: { columns: [{ id: 'n', type: 'text-short', label: 'Name', config: {} }] } })
  const [ada] = createRows(people.id, [{ cells: { n: 'Ada' } }])
  const lent = createTable({ schema: { columns: [{ id: 'w', type: 'relation', label: 'Who', config: { tableId: people.id } }] } })
  createRows(lent.id, [{ cells: { w: [ada?.id, 'gone'] } }])
  expect(look('table', lent.id)).toMatchObject({ rows: [['Ada']] })
})

test('a document is seen with its first lines, a desk by its name', () => {
  const heading = { type: 'heading', content: [{ type: 'text', text: 'Firing' }] }
  const { id } = createDocument({ docType: 'doc', title: 'Plan', body: { type: 'doc', content: [heading] } })
  expect(look('doc', id)).toEqual({ form: 'text', lines: [{ text: 'Firing', isHead: true }] })
  const desk = createNode({ kind: 'task', title: 'Kiln' }).id
  expect(look('task-link', desk)).toMatchObject({ lines: [{ text: 'Kiln' }] })
  trashNode(desk)
  expect([look('task-link', desk), look('doc', 'gone'), look('table', ''), look('timer', '{}')]).toEqual([null, null, null, null])
})

test('Focus on a desk is seen with what is still open there', () => {
  const parentId = createNode({ kind: 'task', title: 'Kiln' }).id
  const [, fired] = ['Order clay', 'Fire the mugs'].map((title) => createWorkItem({ title, parentId, intentClass: 'to_do' }))
  setWorkItemState(fired?.id ?? '', 'completed')
  expect(readGlimpse({ id: 'w', taskId: parentId, kind: 'attention', content: '' })).toEqual({
    form: 'list',
    items: [{ text: 'Order clay', done: false }],
  })
})
