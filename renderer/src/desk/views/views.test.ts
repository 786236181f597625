import { beforeEach, expect, test } from 'vitest'
import type { Widget, WidgetLink } from '../../../../shared/records/widget.ts'
import { parseWireConfig, recordAgentRun, serializeAgentContent } from '../../lib/agentContent.ts'
import { answerCalls } from '../../lib/api/fakeApi.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { useWidgetLinkStore } from '../../lib/stores/wires.ts'
import { useUndoStore } from '../../lib/undo/undo.ts'
import { listAutomations, pickDeskSuggestion } from '../panels/wires/automations.ts'
import { appendDiagramNodes, appendMindmapIdeas } from '../templates/ai/applySetup.ts'
import { isWidgetUnset } from '../templates/ai/widgetAi.ts'
import { readBoardConfig } from './board/boardConfig.ts'
import { groupBoardColumns, recencyBucket } from './board/groupBoard.ts'
import { moveCard } from './board/moveCard.ts'
import { relativeDay } from './data/relativeDay.ts'
import { listenToViewKeys } from './viewKeys.ts'

const widget = (id: string, more: Partial<Widget> = {}): Widget =>
  ({
    id,
    taskId: 'desk',
    kind: 'note',
    title: id,
    content: 'words',
    createdAt: 0,
    updatedAt: 0,
    archived: false,
    color: null,
    status: null,
    parentSectionId: null,
    ...more,
  }) as Widget
const wire = (sourceWidgetId: string, targetWidgetId: string, more: Partial<WidgetLink> = {}): WidgetLink => ({
  id: `${sourceWidgetId}>${targetWidgetId}`,
  sourceWidgetId,
  targetWidgetId,
  taskId: 'desk',
  createdAt: 0,
  type: 'context',
  verb: '',
  enabled: true,
  lastRunAt: null,
  lastError: null,
  ...more,
})

const cards = [
  widget('zebra', { status: 'doing', color: '#bfdbfe', createdAt: 3 }),
  widget('a', { title: '', kind: 'sticky', createdAt: 2 }),
  widget('b', { parentSectionId: 's', createdAt: 1 }),
  widget('s', { kind: 'section', title: 'Later' }),
]
test.each([
  ['status', { todo: ['b', 'a'], doing: ['zebra'], done: [], reference: [] }],
  ['connections', { 'cluster:0': ['zebra', 'b'], 'cluster:loose': ['a'] }],
  ['section', { 'section:s': ['b'], 'section:none': ['zebra', 'a'] }],
  ['color', { 'color:#bfdbfe': ['zebra'], 'color:No label': ['a', 'b'] }],
  ['kind', { 'kind:Note': ['zebra', 'b'], 'kind:Sticky': ['a'] }],
  ['topic', { 'topic:Zoo': ['zebra'], 'topic:Uncategorised': ['a', 'b'] }],
  // One that names a column that is gone goes into the first; equal places are in order of age.
  ['freeform', { one: ['b', 'a'], two: ['zebra'] }],
])('the board grouped by %s', (groupBy, expected) => {
  const config = readBoardConfig({
    groupBy,
    columns: [{ id: 'one' }, { id: 'two' }],
    assign: { zebra: 'two', a: 'gone' },
    order: { a: 0 },
  })
  const columns = groupBoardColumns(cards, config, { links: [wire('b', 'zebra'), wire('b', 's')], topicByWidget: { zebra: 'Zoo' } })
  expect(Object.entries(Object.fromEntries(columns.map(({ id, items }) => [id, items.map((card) => card.id)])))).toEqual(
    Object.entries(expected),
  )
})

test('days are those of the user', () => {
  const evening = new Date(2026, 2, 20, 23, 30).getTime()
  const at = (day: number, hour = 0) => recencyBucket(new Date(2026, 2, day, hour).getTime(), evening).id
  expect([at(20), at(19, 23), at(14), at(13), at(-9), at(-10)]).toEqual(['today', 'week', 'week', 'month', 'month', 'older'])
  const hour = 3_600_000
  expect([11, 12, 30, 48, 24 * 6].map((hours) => relativeDay(0, hours * hour))).toEqual([
    'today',
    'yesterday',
    'yesterday',
    '2d ago',
    '6d ago',
  ])
})

beforeEach(() => useUndoStore.getState().clear())

test('two widgets have one wire, and undoing brings it back under whatever id the core gives', async () => {
  let stored: WidgetLink[] = []
  let count = 0
  const core = answerCalls({
    widgetLinks: {
      listByTask: () => stored,
      create(source, target, _desk, type = 'context') {
        const old = stored.find((link) => link.sourceWidgetId === source && link.targetWidgetId === target)
        if (old) return old
        count++
        const made = wire(source, target, { id: `w${count}`, type })
        stored = [...stored, made]
        return made
      },
      update: (id) => stored.find((link) => link.id === id) ?? null,
      delete(id) {
        stored = stored.filter((link) => link.id !== id)
        return true
      },
    },
  })
  const { loadForTask, create, remove } = useWidgetLinkStore.getState()
  const ids = () => [stored, useWidgetLinkStore.getState().links].map((links) => links.map(({ id }) => id))
  await loadForTask('desk')
  expect(await create('a', 'a', 'desk')).toBeNull()
  await create('a', 'b', 'desk', 'mirror')
  await create('a', 'b', 'desk')
  expect([ids(), useUndoStore.getState().past.length, core.argsOf('widgetLinks:create').length]).toEqual([[['w1'], ['w1']], 1, 2])
  const { undo, redo } = useUndoStore.getState()
  await undo()
  await redo()
  expect(ids()).toEqual([['w2'], ['w2']])
  await undo()
  expect(ids()).toEqual([[], []])
  await redo()
  await remove('w3')
  await undo()
  expect([ids(), stored[0]?.type]).toEqual([[['w4'], ['w4']], 'mirror'])
})

test('a wire that was removed comes back as the one that was drawn, so that Undo takes that away too', async () => {
  let stored: WidgetLink[] = []
  let count = 0
  answerCalls({
    widgetLinks: {
      listByTask: () => stored,
      create(source, target, _desk, type = 'context', id = `w${count++}`) {
        stored = [wire(source, target, { id, type })]
        return stored[0] ?? null
      },
      update: () => stored[0] ?? null,
      delete(id) {
        stored = stored.filter((link) => link.id !== id)
        return true
      },
    },
  })
  const { loadForTask, create, remove } = useWidgetLinkStore.getState()
  await loadForTask('desk')
  await create('a', 'b', 'desk')
  await remove('w0')
  await useUndoStore.getState().undo()
  expect(stored).toHaveLength(1)
  await useUndoStore.getState().undo()
  expect([stored, useWidgetLinkStore.getState().links]).toEqual([[], []])
})

test('an agent keeps what this version does not know, and its last good answer', () => {
  expect(parseWireConfig('{"intervalSec":10,"profileId":"p","history":"x","enabled":"no"}')).toMatchObject({
    intervalSec: 30,
    profileId: 'p',
    history: [],
    enabled: true,
  })
  const runs = Array.from({ length: 12 }, (_, at) => ({ at, output: `${at}`, inputCount: 0 }))
  const content = parseWireConfig(JSON.stringify({ lastOutput: 'good', history: runs }))
  const failed = recordAgentRun(content, { at: 99, output: '', inputCount: 1, error: 'No key' })
  expect(JSON.parse(serializeAgentContent(failed))).toMatchObject({ lastOutput: 'good', lastError: 'No key', lastRunAt: 99 })
  expect([failed.history.length, failed.history[0]?.at]).toEqual([8, 99])
})

test('what runs by itself, and what is out of date', () => {
  const agent = widget('agent', { kind: 'agent', content: '{"trigger":"interval","intervalSec":150}' })
  const source = widget('source', { updatedAt: 20 })
  const links = [wire('source', 'agent'), wire('source', 'b', { type: 'mirror', lastRunAt: 10 }), wire('source', 'hook')]
  const rows = listAutomations([agent, source, widget('b'), widget('hook', { kind: 'webhook' })], links, 30)
  expect(rows.map(({ kind, sub, status }) => [kind, sub.split(' · ')[1], status.tone])).toEqual([
    ['agent', 'every 3m', 'idle'],
    ['mirror', 'keeps target in sync', 'stale'],
    ['webhook', 'POSTs to a URL on change', 'idle'],
  ])
  expect(pickDeskSuggestion([agent, source], [wire('source', 'agent', { enabled: false })])?.id).toBe('agent-no-input:agent')
  const table = widget('t', { kind: 'table', content: 'table-id' })
  expect(pickDeskSuggestion([table], [])?.id).toBe('table-no-agent')
  expect(pickDeskSuggestion([widget('new', { kind: 'table', content: '' })], [])).toBeNull()
  expect(pickDeskSuggestion([agent, table], [wire('t', 'agent')])).toBeNull()
})

test('the way to a wire in a section leads to where it is drawn', () => {
  const box = (id: string, x: number, more: Partial<Widget> = {}) => widget(id, { x, y: 0, width: 100, height: 100, ...more })
  const inside = { parentSectionId: 's', layout: 'free' }
  const widgets = [box('s', 1000, { kind: 'section', layout: 'free' }), box('a', 0, inside), box('b', 300, inside)]
  useWidgetStore.setState({ widgets })
  const [row] = listAutomations(widgets, [wire('a', 'b', { type: 'mirror' })])
  expect(row?.center.x).toBeGreaterThan(1100)
})

test('a widget counts as empty only when nothing of the user is in it', () => {
  const page = (...content: object[]) => JSON.stringify({ type: 'doc', content })
  const isUnset = (more: Partial<Widget>) => isWidgetUnset(widget('w', more))
  expect([
    isUnset({ content: '  ' }),
    isUnset({ kind: 'page', content: page({ type: 'paragraph' }) }),
    isUnset({ kind: 'page', content: page({ type: 'heading' }) }),
    isUnset({ kind: 'page', content: '', livingQuery: 'q' }),
    isUnset({ kind: 'timer', content: '' }),
  ]).toEqual([true, true, false, false, false])
  expect(JSON.parse(appendMindmapIdeas('broken', ['a', ' ', 'b'])).root).toMatchObject({
    label: 'New idea',
    children: [{ label: 'a' }, { label: 'b' }],
  })
  const nodes = JSON.parse(appendDiagramNodes('', ['1', '2', '3', '4', '5', '6'])).nodes
  expect([nodes[0], nodes[1], nodes[5]].map((node) => node.position)).toEqual([
    { x: 60, y: 60 },
    { x: 230, y: 170 },
    { x: 60, y: 610 },
  ])
})

test('a card put back into its column is as it was', async () => {
  const core = answerCalls({ widgets: { update: () => null } })
  const card = widget('new', { status: null })
  const column = { id: 'todo', title: 'To sort', items: [card], width: 0, value: 'todo' }
  await moveCard(card, column, { ...readBoardConfig(null), groupBy: 'status' })
  expect(core.argsOf('widgets:update')).toEqual([])
})

test('a card that changes its section covers nothing where it goes', async () => {
  const size = { width: 200, height: 100 }
  const widgets = [
    widget('stall', { kind: 'section', x: 400, y: 0, width: 740, height: 340 }),
    widget('inside', { parentSectionId: 'stall', x: 0, y: 0, ...size }),
    widget('loose', { x: 0, y: 0, ...size }),
  ]
  answerCalls({ widgets: { update: (id, patch) => ({ ...widgets.find((one) => one.id === id), ...patch }) as Widget } })
  useWidgetStore.setState({ deskId: 'desk', widgets })
  const config = { ...readBoardConfig(null), groupBy: 'section' } as const
  const move = async (id: string, value: string | null) => {
    const card = useWidgetStore.getState().widgets.find((one) => one.id === id) as Widget
    await moveCard(card, { id: 'column', title: '', items: [], width: 0, value }, config)
    return useWidgetStore.getState().widgets.find((one) => one.id === id)
  }
  expect(await move('loose', 'stall')).toMatchObject({ parentSectionId: 'stall', x: 0, y: 120 })
  const freed = await move('inside', null)
  expect(freed?.parentSectionId).toBeNull()
  expect(freed && (freed.x + 200 <= 400 || freed.y + 100 <= 0 || freed.y >= 340 || freed.x >= 1140)).toBe(true)
})

test('Escape comes back from a text in full view, though its editor marks the key as its own', () => {
  document.body.innerHTML = '<section data-widget-id="page"><div contenteditable="true" tabindex="0"></div></section>'
  const editor = document.querySelector('div') as HTMLElement
  Object.defineProperty(editor, 'isContentEditable', { value: true })
  editor.addEventListener('keydown', (event) => event.preventDefault())
  useWidgetStore.setState({ focusedWidgetId: 'page' })
  const end = listenToViewKeys()
  editor.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true, cancelable: true }))
  end()
  expect(useWidgetStore.getState().focusedWidgetId).toBeNull()
})
