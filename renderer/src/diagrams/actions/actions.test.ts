import { beforeEach, expect, test, vi } from 'vitest'
import { normalizeBody, starterMapBody } from '../../../../shared/diagrams/body.ts'
import { nodeSize } from '../../../../shared/diagrams/registry.ts'
import { nodeSvg } from '../../../../shared/diagrams/svg/node.ts'
import type { MapBody, MapNode } from '../../../../shared/diagrams/types.ts'
import { answerCalls } from '../../lib/api/fakeApi.ts'
import { DiagramSession } from '../editor/session.ts'
import { selectionOf } from '../graph/graph.ts'
import { align, layout, tidyConnections } from './arrange.ts'
import { findText, replaceAll } from './find.ts'
import { aiGenerate } from './generate.ts'
import { copyMermaid, importDrawio, importJson, importVisio, paste } from './interchange.ts'
import { addLayer, addPage, deletePage, movePage, moveSelectionToLayer, renamePage, setSettings, updateLayer } from './pages.ts'
import { addShape, commitCell, commitLabel, deleteSelection, quickAdd, setShape, setStyle, toggleLock } from './shapes.ts'
import { enlargeText } from './textStyles.ts'

let session: DiagramSession
let saved: MapBody[]
const open = (body: object, readOnly = false) => {
  saved = []
  session = new DiagramSession(normalizeBody(body), { readOnly, onChange: (next) => saved.push(next) })
}
const box = (id: string, x = 0, y = 0, more = {}) => ({ id, x, y, label: id, shape: 'process', color: '#2563eb', ...more })
const labels = () => session.page.nodes.map(({ label }) => label)

beforeEach(() => open({ nodes: [box('a'), box('b', 300)], edges: [{ id: 'e', source: 'a', target: 'b', label: 'a.b' }] }))

test('whatever is done can be undone, page by page', () => {
  const first = session.state.body
  quickAdd(session, 'a', 'right')
  setStyle(session, { bold: true })
  addPage(session)
  renamePage(session, 1, ' Second ')
  movePage(session, 1, 0)
  setSettings(session, { grid: false })
  deletePage(session, 0)
  addLayer(session)
  const last = session.state.body
  expect(normalizeBody(last)).toEqual(last)
  while (session.state.canUndo) session.undo()
  expect(session.state.body).toBe(first)
  while (session.state.canRedo) session.redo()
  expect(session.state.body).toBe(last)
  expect(saved.at(-1)).toBe(last)
})

test('shapes of one group are lined up together, and each text grows from its own size', () => {
  const small = { groupId: 'g', style: { fontSize: 12 } }
  open({ nodes: [box('a', 100, 0, small), box('b', 300, 40, { groupId: 'g', style: { fontSize: 30 } }), box('c', 0, 200)] })
  session.select(selectionOf(['a', 'b', 'c']))
  align(session, 'left')
  expect(session.page.nodes.map(({ x, y }) => [x, y])).toEqual([
    [0, 0],
    [200, 40],
    [0, 200],
  ])
  session.select(selectionOf(['a', 'b']))
  enlargeText(session)
  expect(session.page.nodes.map(({ style }) => style?.fontSize)).toEqual([14, 32, undefined])
})

test('what its layer hides is no longer selected, so nothing unseen is deleted', () => {
  addLayer(session)
  const layer = session.page.layers?.at(-1)?.id ?? ''
  session.select(selectionOf(['a'], ['e']))
  moveSelectionToLayer(session, layer)
  session.select(selectionOf(['a', 'b'], ['e']))
  updateLayer(session, layer, { visible: false })
  expect(session.state.selection).toEqual(selectionOf(['b']))
  moveSelectionToLayer(session, layer)
  deleteSelection(session)
  expect(labels()).toEqual(['a', 'b'])
})

test('shapes of a table leave with the words that are read on them', async () => {
  const write = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue()
  const shownAs = (node: MapNode) => ({ ...node, label: `${node.label} today`, shownFields: [{ name: 'Floor', value: '2' }] })
  session.view = { shownAs } as Partial<NonNullable<DiagramSession['view']>> as NonNullable<DiagramSession['view']>
  await copyMermaid(session)
  expect(write.mock.lastCall?.[0]).toMatch(/a today.*Floor: 2/s)
})

test('a diagram that can only be read stays as it is', async () => {
  open({ nodes: [box('a')] }, true)
  session.select(selectionOf(['a']))
  setStyle(session, { bold: true })
  addPage(session)
  toggleLock(session)
  await paste(session, { text: 'words', files: [] })
  expect(saved).toEqual([])
})

test('copies that lie far away are brought into sight', async () => {
  const copied = JSON.stringify({ nodes: [box('far', 9000, 9000)], edges: [] })
  await paste(session, { own: copied, text: '', files: [] })
  const { x, y, w, h } = session.camera.seen
  expect([x < 9000 && x + w > 9100, y < 9000 && y + h > 9050]).toEqual([true, true])
})

test('typing into cells grows the table and is one step', () => {
  open({ nodes: [box('t', 0, 0, { shape: 'table-2x2' })] })
  commitCell(session, 't', [0, 1], 'one')
  commitCell(session, 't', [5, 0], 'two')
  expect(session.page.nodes[0]?.cells).toEqual([
    ['', 'one'],
    ['', ''],
    ['', ''],
    ['', ''],
    ['', ''],
    ['two', ''],
  ])
  session.undo()
  expect(session.page.nodes[0]?.cells).toBeUndefined()
})

test.each([
  ['process', 'Count what was earned and carry it to the bank, before nine'],
  ['decision', 'Is it raining, or will it be before the gates open?'],
  ['erd-entity', `visitor\n--\n${Array.from({ length: 14 }, (_, at) => `field ${at}: int`).join('\n')}`],
])('a shape (%s) grows until all that was typed is seen', (shape, words) => {
  open({ nodes: [box('a', 0, 100, { shape })] })
  const before = session.page.nodes[0] as MapNode
  commitLabel(session, 'a', words)
  const after = session.page.nodes[0] as MapNode
  const drawn = nodeSvg(after)
  expect(drawn).not.toContain('…')
  for (const word of words.match(/\w+/g) ?? []) expect(drawn).toContain(word)
  const middleOf = (node: MapNode) => node.y + nodeSize(node).h / 2
  // A line at its side would get a bend.
  expect(middleOf(after)).toBe(middleOf(before))
  session.undo()
  expect(session.page.nodes[0]).toEqual(before)
})

test('a text is found everywhere and replaced literally', () => {
  open({ nodes: [box('a', 0, 0, { label: 'a.b A.B', description: 'a.b' }), box('c', 0, 0, { label: 'axb' })], edges: [] })
  expect(findText(session, 'a.b').map(({ id }) => id)).toEqual(['a'])
  expect(replaceAll(session, 'a.b', '$&', { caseSensitive: true })).toBe(1)
  expect(replaceAll(session, 'a.b', 'x')).toBe(1)
  expect([labels(), session.page.nodes[0]?.description]).toEqual([['$& x', 'axb'], 'a.b'])
})

test.each([
  ['one\n\n two \nthree', ['a', 'b', 'one', 'two', 'three'], 'process'],
  ['A single line', ['a', 'b', 'A single line'], 'note'],
  ['flowchart LR\n  x[Mine] --> y[Yours]', ['a', 'b', 'Mine', 'Yours'], 'process'],
  ['Flowchart LR', ['a', 'b', 'Flowchart LR'], 'note'],
])('the text %j becomes shapes', async (text, expected, shape) => {
  await paste(session, { text, files: [] })
  expect(labels()).toEqual(expected)
  expect(session.page.nodes.at(-1)?.shape).toBe(shape)
})

test('each paste of the same shapes lies a little further, and they are selected', async () => {
  const own = JSON.stringify({ nodes: [box('a')], edges: [] })
  await paste(session, { own, text: '', files: [] })
  await paste(session, { own, text: '', files: [] })
  const [, , first, second] = session.page.nodes
  expect((second?.x ?? 0) - (first?.x ?? 0)).toBe(24)
  expect([...session.state.selection.nodes]).toEqual([second?.id])
})

test('files of other programs fill an empty page and add others', () => {
  const cell = (id: string, more: string) => `<mxCell id="${id}" ${more}/>`
  const model = (label: string) =>
    `<mxGraphModel><root>${cell('0', '')}${cell('1', 'parent="0"')}<mxCell id="2" value="${label}" vertex="1" parent="1"><mxGeometry x="0" y="0" width="80" height="40" as="geometry"/></mxCell></root></mxGraphModel>`
  const file = `<mxfile><diagram name="One">${model('first')}</diagram><diagram name="Two">${model('second')}</diagram></mxfile>`
  open({ nodes: [] })
  expect(importDrawio(session, file)).toEqual([])
  expect(labels()).toEqual(['first'])
  expect(session.state.body.pages?.map(({ name, nodes }) => [name, nodes[0]?.label])).toEqual([['Two', 'second']])
  expect(importJson(session, '{"some":"thing"}')).toBe('There is no diagram in that file.')
  expect(labels()).toEqual(['first'])
})

test('laying out keeps bends between shapes that stayed, and tidying says what it did', () => {
  const bends = [{ x: 5, y: 5 }]
  open({
    nodes: [box('a'), box('b', 300), box('c', 0, 900), box('d', 300, 900)],
    edges: [
      { id: 'e', source: 'a', target: 'b', waypoints: bends },
      { id: 'f', source: 'c', target: 'd', waypoints: bends },
    ],
  })
  session.select(selectionOf(['a', 'b']))
  layout(session, 'layered', 'TB')
  expect(session.page.edges.map(({ waypoints }) => waypoints)).toEqual([undefined, bends])
  expect(tidyConnections(session)).toMatch(/^Tidied: \d+ lines? rerouted, \d+ connection points? reassigned, /)
})

test('a described diagram takes the place of the page, but an empty answer or a stopped one takes nothing', async () => {
  const answers = [
    { ok: false, error: 'No key.' },
    { ok: true, body: {} },
    { ok: true, body: { nodes: [box('late')] } },
    { ok: true, body: { nodes: [box('x'), box('y')], edges: [{ source: 'x', target: 'y' }] } },
  ]
  answerCalls({ documents: { generate: () => answers.shift() } } as object)
  expect(await aiGenerate(session, 'beds', 'replace')).toBe('No key.')
  expect(await aiGenerate(session, 'beds', 'replace')).toBe('Could not generate a diagram.')
  expect(await aiGenerate(session, 'beds', 'replace', AbortSignal.abort())).toBeUndefined()
  expect([labels(), saved]).toEqual([['a', 'b'], []])
  expect(await aiGenerate(session, 'beds', 'replace')).toBeUndefined()
  expect([labels(), session.page.edges.length]).toEqual([['x', 'y'], 1])
  const generate = async () => {
    session.update((graph) => ({ ...graph, nodes: [...graph.nodes, { ...box('mine'), x: 900 }] }))
    return { ok: true, body: { nodes: [box('new')] } }
  }
  answerCalls({ documents: { generate } } as object)
  expect(await aiGenerate(session, 'beds', 'replace')).toBeUndefined()
  expect(labels()).toEqual(['x', 'y', 'mine', 'new'])
})

test('a file fills the diagram that nobody has touched; beside other shapes it opens as a page of its own', () => {
  const drawio = (name: string) =>
    `<mxfile><diagram name="${name}"><mxGraphModel><root><mxCell id="0"/><mxCell id="1" parent="0"/><mxCell id="2" value="Pay" vertex="1" parent="1"><mxGeometry x="0" y="0" width="80" height="40" as="geometry"/></mxCell></root></mxGraphModel></diagram></mxfile>`
  open(starterMapBody())
  importDrawio(session, drawio('Orders'))
  expect([session.state.page, labels(), session.state.body.pageName]).toEqual([0, ['Pay'], 'Orders'])
  importDrawio(session, drawio('Returns'))
  expect([session.state.page, labels(), session.state.body.pages?.map(({ name }) => name)]).toEqual([1, ['Pay'], ['Returns']])
})

test('where there is room for one page a drawing joins it', async () => {
  answerCalls({ map: { import: () => ({ ok: true, title: 'Plan', body: { nodes: [box('from Visio')] } }) } } as object)
  await importVisio(session, true)
  expect([labels(), session.state.page, session.state.body.pages]).toEqual([['a', 'b', 'from Visio'], 0, undefined])
  await importVisio(session)
  expect([labels(), session.state.page]).toEqual([['from Visio'], 1])
})

test('a step that becomes a decision keeps its middle, and the line to it stays straight', () => {
  session.select(selectionOf(['b']))
  setShape(session, 'decision')
  expect(new Set(session.page.nodes.map((node) => node.y + nodeSize(node).h / 2)).size).toBe(1)
})

test('after a start comes a step, and a laid out line may leave on another side', () => {
  open({ nodes: [box('s', 0, 0, { shape: 'terminator', label: 'Start' })], edges: [] })
  quickAdd(session, 's', 'right')
  expect(session.page.nodes[1]?.shape).toBe('process')
  layout(session, 'layered', 'TB')
  expect(session.page.edges[0]).not.toHaveProperty('sourceHandle')
})

test('a newer version from elsewhere is shown where the older one was left', () => {
  addPage(session)
  const { place } = session
  const next = new DiagramSession(normalizeBody(session.state.body), { readOnly: false, onChange: () => undefined })
  next.resume(place)
  expect(next.state.page).toBe(1)
})

test('a new shape covers none that is there', () => {
  open({ nodes: [] })
  for (const shape of ['start', 'erd-entity', 'process']) addShape(session, shape)
  const boxes = session.page.nodes.map((node) => ({ top: node.y, bottom: node.y + nodeSize(node).h }))
  expect(boxes).toHaveLength(3)
  for (const [at, { top }] of boxes.entries()) if (at) expect(top).toBeGreaterThan(boxes[at - 1]?.bottom ?? 0)
})
