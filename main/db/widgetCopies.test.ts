import { afterEach, beforeEach, expect, test } from 'vitest'
import type { Widget } from '../../shared/records/widget.ts'
import { namesInContent } from '../../shared/widgetContent/names.ts'
import { createDocument, getDocument, purgeDocument, updateDocument } from './documents.ts'
import { createNode } from './nodes.ts'
import { branchSnapshot, createSnapshot } from './snapshots.ts'
import { sqlValue } from './statements.ts'
import { createRows, createTable, getTable, listRows, updateRow } from './tables.ts'
import { createTemplateFromTask } from './templates.ts'
import { openTestDatabase, type TestDatabase } from './testing.ts'
import { bringBackCopies, copyWidgets, separateWidget, takeBackCopies } from './widgetCopies.ts'
import { getWidgetFile, placeWidgetFile, updateWidgetFile } from './widgetFiles.ts'
import { createLink, listLinksByTask, updateLink } from './widgetLinks.ts'
import { createWidget, deleteWidget, getWidget, listWidgetsByTask, restoreWidget, updateWidget } from './widgets.ts'

let workspace: TestDatabase
let desk: string
let other: string
beforeEach(() => {
  workspace = openTestDatabase()
  desk = createNode({ kind: 'task', title: 'Kiln' }).id
  other = createNode({ kind: 'task', title: 'Other' }).id
})
afterEach(() => workspace.end())

const make = (kind: string, content: unknown = '', more: Partial<Widget> = {}) =>
  createWidget({ taskId: desk, kind, title: kind, content: typeof content === 'string' ? content : JSON.stringify(content), ...more })
const counts = () =>
  ['widgets', 'documents', 'zv_tables', 'zv_rows', 'zv_files'].map((table) => sqlValue<[], number>(`SELECT count(*) FROM ${table}`).get())
const bodyOf = (id = '') => getDocument(id)?.body

test('a branched desk is whole, and nothing on it reads or writes the desk that it comes from', () => {
  const suppliers = createTable({ taskId: desk, title: 'Suppliers' })
  const [clay] = createRows(suppliers.id, [{ cells: { name: 'Clay & Co' } }])
  const column = { id: 'from', type: 'relation' as const, label: 'From', config: { tableId: suppliers.id } }
  const costs = createTable({ title: 'Costs', schema: { columns: [column] } })
  createRows(costs.id, [{ cells: { from: [clay?.id], cost: 40 } }])
  const note = make('note', 'Fire slowly')
  const binding = { source: { kind: 'table', tableId: costs.id }, agg: 'count' }
  const plan = createDocument({
    docType: 'doc',
    title: 'Plan',
    body: { type: 'doc', content: [{ type: 'widgetEmbed', attrs: { widgetId: note.id } }] },
  })
  const section = make('section', '', { layout: 'grid' })
  make('table', suppliers.id, { parentSectionId: section.id })
  make('table', costs.id, { status: 'done' })
  make('chart', { tableId: costs.id, series: [] })
  make('stat-card', { binding, series: [] })
  make('agent', { instruction: 'Sum up', destinationWidgetId: note.id })
  make('doc', plan.id)
  make('doc', plan.id, { pinned: true, pinnedZone: 'tl' })
  make('living-doc', 'What is new', { livingQuery: 'the firing', livingPaused: true })

  const before = listWidgetsByTask(desk)
  const branch = branchSnapshot(createSnapshot(desk).id, 'Kiln (branch)')
  const copies = listWidgetsByTask(branch?.taskId ?? '')
  const place = ({ id, taskId, syncGroupId, parentSectionId, content, createdAt, updatedAt, zIndex, ...own }: Widget) => own
  expect([copies.map(place), branch?.missing]).toEqual([before.map(place), []])

  const copyOf = ({ id }: Widget) => copies[before.findIndex((one) => one.id === id)]
  const [inSection, table, chart, figure, agent, letter, pinned] = before.slice(2).map(copyOf)
  expect(inSection?.parentSectionId).toBe(copyOf(section)?.id)
  const named = [chart, figure].map((one) => namesInContent(one?.kind ?? '', one?.content ?? '').tables)
  expect(named).toEqual([[table?.content], [table?.content]])
  expect(JSON.parse(agent?.content ?? '').destinationWidgetId).toBe(copyOf(note)?.id)
  expect([pinned?.content, JSON.stringify(bodyOf(letter?.content))]).toEqual([
    letter?.content,
    expect.stringContaining(copyOf(note)?.id ?? '?'),
  ])
  const [row] = listRows(inSection?.content ?? '')
  expect(getTable(table?.content ?? '')?.schema.columns).toEqual([{ ...column, config: { tableId: inSection?.content } }])
  expect(listRows(table?.content ?? '').map(({ cells }) => cells)).toEqual([{ from: [row?.id], cost: 40 }])
  const ids = new Set([...before.map(({ id }) => id), suppliers.id, costs.id, plan.id, clay?.id])
  expect(copies.filter(({ content }) => [...ids].some((id) => id && content.includes(id)))).toEqual([])
})

test('what a template kept of a table that is gone comes empty and is named; the others come whole', () => {
  const copied = copyWidgets(other, [
    { kind: 'table', title: 'Costs', content: 'gone-table-0001' },
    { kind: 'doc', title: '', content: 'gone-document-1' },
    { kind: 'note', content: 'Fire slowly' },
  ])
  expect([copied.widgets.map(({ content }) => content), copied.missing]).toEqual([
    ['', '', 'Fire slowly'],
    ['Costs', 'Document'],
  ])
})

test('a template keeps documents and tables as they were when it was saved; an older one has them as they are', () => {
  const costs = createTable({ title: 'Costs' })
  const [clay] = createRows(costs.id, [{ cells: { name: 'Clay' } }])
  const body = { type: 'doc', content: [{ type: 'tableEmbed', attrs: { tableId: costs.id } }] }
  const plan = createDocument({ docType: 'doc', title: 'Plan', body })
  make('table', costs.id)
  make('doc', plan.id)
  const template = createTemplateFromTask(desk, 'Weekly')
  updateRow(clay?.id ?? '', { cells: { name: 'Glaze' } })
  updateDocument(plan.id, { body: { type: 'doc', content: [] } })
  const copied = () => {
    const [table, letter] = copyWidgets(other, template.widgets, template.id).widgets.map(({ content }) => content)
    return [listRows(table ?? '').map(({ cells }) => cells.name), bodyOf(letter), table]
  }
  const [rows, letter, table] = copied()
  expect([rows, letter]).toEqual([['Clay'], { type: 'doc', content: [{ type: 'tableEmbed', attrs: { tableId: table } }] }])
  purgeDocument(plan.id)
  expect(copied()[1]).toMatchObject({ content: [{ type: 'tableEmbed' }] })
  workspace.db.exec('UPDATE templates SET bodies_json = NULL')
  expect(copied()[0]).toEqual(['Glaze'])
})

test('copies are wired as their originals are, also when a template of them is all that is left', () => {
  const [plan, letter, outside] = [make('note', 'Fire slowly'), make('note'), make('note')]
  const wire = createLink(plan.id, letter.id, desk, 'transform')
  updateLink(wire?.id ?? '', { verb: 'Make it polite', enabled: false })
  createLink(plan.id, outside.id, desk)
  const template = createTemplateFromTask(desk, 'Letter', '', [plan.id, letter.id])
  const pasted = copyWidgets(other, [plan, letter]).wires
  updateLink(wire?.id ?? '', { verb: 'Make it short' })
  const fromTemplate = copyWidgets(other, template.widgets).wires
  expect([pasted, fromTemplate, listLinksByTask(other)]).toMatchObject([
    [{ type: 'transform', verb: 'Make it polite', enabled: false }],
    [{ type: 'transform', verb: 'Make it polite', enabled: false }],
    [...pasted, ...fromTemplate],
  ])
  expect(
    copyWidgets(
      other,
      [plan, letter].map((one) => ({ ...one, inStepWith: one.id })),
    ).wires,
  ).toEqual([])
})

test('when one cannot be written nothing is', () => {
  const { id } = createTable({ title: 'Costs' })
  const before = counts()
  const copies = [
    { kind: 'table', content: id },
    { kind: 'note', x: 'far' as never },
  ]
  expect(() => copyWidgets(other, copies)).toThrow('does not belong there')
  expect(() => copyWidgets('no desk', [{ kind: 'note' }])).toThrow('no longer exists')
  expect(counts()).toEqual(before)
})

test('taking copies back leaves what is shown elsewhere by now, and all of it can be brought back', () => {
  const { id } = createTable({ title: 'Costs' })
  const plan = createDocument({ docType: 'doc', title: 'Plan' })
  const { widgets, made } = copyWidgets(desk, [make('table', id), make('doc', plan.id), make('note', 'Fire slowly')])
  const [table, letter, note] = widgets
  placeWidgetFile(table?.syncGroupId?.slice(3) ?? '', { taskId: other })
  const live = () => [
    widgets.map((one) => listWidgetsByTask(desk).some((other) => other.id === one.id)),
    getTable(table?.content ?? '') !== null,
    sqlValue<[string], number>('SELECT trashed_at IS NULL FROM documents WHERE id = ?').get(letter?.content ?? ''),
    getWidgetFile(note?.syncGroupId?.slice(3) ?? '')?.trashed,
  ]
  const taken = takeBackCopies(made)
  expect(live()).toEqual([[false, false, false], true, 0, true])
  expect(bringBackCopies(taken)).toHaveLength(3)
  expect(live()).toEqual([[true, true, true], true, 1, false])
})

test('what was cut takes its document along; pasted once more it is a copy', () => {
  const plan = createDocument({ docType: 'doc', title: 'Plan' })
  const cut = { ...make('doc', plan.id), isPasted: true }
  const contentOfPasted = () => copyWidgets(other, [cut]).widgets[0]?.content
  expect(contentOfPasted()).not.toBe(plan.id)
  deleteWidget(cut.id)
  expect([contentOfPasted() === plan.id, contentOfPasted() === plan.id]).toEqual([true, false])
})

test('what was cut and pasted is the same thing elsewhere, also for the charts, documents and Files that know it', () => {
  const { id } = createTable({ taskId: desk, title: 'Costs' })
  const chart = make('chart', { tableId: id, series: [] })
  const note = make('note', 'Fire slowly')
  const letter = createDocument({ docType: 'doc', body: { type: 'doc', content: [{ type: 'widgetEmbed', attrs: { widgetId: note.id } }] } })
  const cut = [make('table', id), note, make('doc', letter.id)]
  const files = cut.map(({ syncGroupId }) => syncGroupId)
  for (const one of cut) deleteWidget(one.id)
  updateWidgetFile(note.syncGroupId?.slice(3) ?? '', { content: 'Fire very slowly' })
  const before = counts()
  const paste = () =>
    copyWidgets(
      other,
      cut.map((one) => ({ ...one, isPasted: true })),
    )

  const { widgets, made } = paste()
  expect(widgets.map(({ content, syncGroupId }) => [content, syncGroupId])).toEqual([
    [id, files[0]],
    ['Fire very slowly', files[1]],
    [letter.id, null],
  ])
  expect([getTable(id)?.taskId, namesInContent('chart', getWidget(chart.id)?.content ?? '').tables]).toEqual([other, [id]])
  expect(JSON.stringify(bodyOf(letter.id))).toContain(widgets[1]?.id)
  expect(counts().slice(1)).toEqual(before.slice(1))

  takeBackCopies(made)
  expect([getTable(id), getWidgetFile(files[1]?.slice(3) ?? '')?.trashed]).toEqual([expect.anything(), false])
  bringBackCopies(made)
  expect(paste().widgets.filter(({ content, syncGroupId }) => content === id || files.includes(syncGroupId ?? '?'))).toEqual([])
})

test('a table that was cut and pasted belongs to the desk that it stands on, also when both are undone and done again', () => {
  const { id } = createTable({ taskId: desk, title: 'Costs' })
  const cut = make('table', id)
  const deskOfTable = () => getTable(id)?.taskId
  deleteWidget(cut.id)
  const { made } = copyWidgets(other, [{ ...cut, isPasted: true }])
  takeBackCopies(made)
  restoreWidget(cut.id)
  expect(deskOfTable()).toBe(desk)
  deleteWidget(cut.id)
  bringBackCopies(made)
  expect(deskOfTable()).toBe(other)
})

test('one of two in step that was cut and pasted is in step again; pasted once more it is a copy', () => {
  const plan = createDocument({ docType: 'doc', title: 'Plan' })
  for (const [kind, content] of [
    ['note', 'Fire slowly'],
    ['doc', plan.id],
  ] as const) {
    const first = make(kind, content)
    const inStepWith = first.syncGroupId ?? 'pair'
    updateWidget(first.id, { syncGroupId: inStepWith })
    const [second] = copyWidgets(desk, [{ ...first, inStepWith }]).widgets
    workspace.db.exec('UPDATE widgets SET created_at = created_at - 1000')
    deleteWidget(second?.id ?? '')
    updateWidget(first.id, { title: 'Firing' })
    const paste = () => copyWidgets(other, [{ ...second, kind, isPasted: true }]).widgets[0]
    expect(paste()).toMatchObject({ syncGroupId: inStepWith, title: 'Firing', content })
    expect(paste()?.syncGroupId).not.toBe(inStepWith)
  }
})

test('of two texts in step only one writes itself', () => {
  const first = make('living-doc', 'All is well', { livingQuery: 'the firing', syncGroupId: 'pair' })
  const { widgets } = copyWidgets(other, [{ ...first, content: 'What it said before', inStepWith: 'pair' }])
  expect(widgets).toMatchObject([{ content: 'All is well', livingQuery: 'the firing', livingPaused: true }])
})

test('a copy in step shows the same document, until it is separated', () => {
  const plan = createDocument({ docType: 'doc', title: 'Plan', body: { type: 'doc', content: [] } })
  const first = make('doc', plan.id, { syncGroupId: 'pair' })
  const [second] = copyWidgets(other, [{ ...first, inStepWith: 'pair' }]).widgets
  expect([second?.content, second?.syncGroupId]).toEqual([plan.id, 'pair'])
  const separated = separateWidget(second?.id ?? '')
  updateDocument(separated?.widget.content ?? '', { body: { type: 'doc', content: [{ type: 'paragraph' }] } })
  updateWidget(second?.id ?? '', { title: 'Mine' })
  expect([getWidget(first.id)?.title, bodyOf(plan.id)]).toEqual(['doc', { type: 'doc', content: [] }])
  expect(separated?.made.documents).toEqual([separated?.widget.content])
})
