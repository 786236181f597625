import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Node } from '../../../shared/records/node.ts'
import type { Widget, WidgetLink, WireRun, WireType } from '../../../shared/records/widget.ts'
import type { WorkItem } from '../../../shared/records/workItem.ts'
import { regionOf } from '../../../shared/sheets/region.ts'
import { answerCalls, type FakeCore } from '../lib/api/fakeApi.ts'
import { flushPage } from '../lib/link/flush.ts'
import { useNoticeStore } from '../lib/notice/notices.ts'
import { usePromptStore } from '../lib/prompt/prompts.ts'
import { type NodeChange, tellNodeChange } from '../lib/stores/nodeChanges.ts'
import { useNodeStore } from '../lib/stores/nodes.ts'
import { useWidgetStore } from '../lib/stores/widgets.ts'
import { runWireNow, useWireRunStatusStore } from '../lib/stores/wireStatus.ts'
import { useWidgetLinkStore } from '../lib/stores/wires.ts'
import { useWorkItemStore } from '../lib/stores/workItems.ts'
import { useUndoStore } from '../lib/undo/undo.ts'
import { followWires } from './runWires.ts'
import { wireTextToContent } from './wireText.ts'

const widget = (id: string, kind = 'note', content = ''): Widget =>
  ({ id, taskId: 'desk', kind, title: id, content, x: 0, y: 0, width: 1, height: 1, syncGroupId: null, archived: false }) as Widget
const wire = (source: string, target: string, type: WireType = 'mirror', more: Partial<WidgetLink> = {}): WidgetLink => ({
  id: `${source}>${target}`,
  sourceWidgetId: source,
  targetWidgetId: target,
  taskId: 'desk',
  createdAt: 0,
  type,
  verb: '',
  enabled: true,
  lastRunAt: null,
  lastError: null,
  ...more,
})

let core: FakeCore
let stop: () => void
function openDesk(widgets: Widget[], links: WidgetLink[]) {
  useWidgetStore.setState({ widgets, deskId: 'desk', layoutHydratedFor: 'desk' })
  useWidgetLinkStore.setState({ links })
}
const contents = () => Object.fromEntries(useWidgetStore.getState().widgets.map(({ id, content }) => [id, content]))
const errorOf = (id: string) => useWireRunStatusStore.getState().errors[id]

beforeEach(() => {
  vi.useFakeTimers()
  core = answerCalls({
    widgets: {
      get: (id) => useWidgetStore.getState().widgets.find((one) => one.id === id) ?? null,
      update: (id, patch) => ({ ...(useWidgetStore.getState().widgets.find((one) => one.id === id) as Widget), ...patch }),
    },
    widgetLinks: { update: () => null },
    wireRuns: {
      record: () => undefined,
      listByWire: (id) =>
        core
          .argsOf('wireRuns:record')
          .map(([run]) => run as unknown as WireRun)
          .filter(({ wireId }) => wireId === id)
          .toReversed(),
    },
    snapshots: { create: () => null as never },
  })
  stop = followWires()
})
afterEach(() => {
  stop()
  vi.useRealTimers()
})

test('what is typed goes along the wires once, a circle comes to rest, and each write is on record', async () => {
  openDesk(
    [widget('a'), widget('b', 'sticky'), widget('c', 'page')],
    [wire('a', 'b'), wire('b', 'c'), wire('c', 'a'), wire('a', 'c', 'context')],
  )
  const { update } = useWidgetStore.getState()
  await update('a', { content: 'Do' })
  await update('a', { content: '# Doors\n**now**' })
  await vi.advanceTimersByTimeAsync(10_000)
  expect(contents()).toMatchObject({ a: '# Doors\n**now**', b: '# Doors\n**now**' })
  expect(JSON.parse(contents().c ?? '').content).toMatchObject([{ type: 'heading' }, { content: [{ marks: [{ type: 'bold' }] }] }])
  expect(core.argsOf('wireRuns:record').map(([run]) => run)).toMatchObject([
    { wireId: 'a>b', prevContent: '', nextContent: '# Doors\n**now**' },
    { wireId: 'b>c' },
  ])
})

test('a table or document is carried on when it changes, once, and never back into what shows it', async () => {
  const text = (words: string) => ({ type: 'doc', content: [{ type: 'paragraph', content: [{ type: 'text', text: words }] }] })
  let body = text('Doors at 11')
  const tell = (isReceived = false) =>
    core.tell('widgets:shownChanged', { recordId: 'offer', widgetIds: ['doc', 'again'], at: Date.now(), isReceived })
  core.answer({
    documents: {
      get: () => ({ id: 'offer', docType: 'doc', title: 'Offer', updatedAt: 1, body }) as never,
      listSnapshots: () => [],
      update: (_id, patch) => {
        body = patch.body as typeof body
        tell()
        setTimeout(tell, 900)
        return { id: 'offer' } as never
      },
    },
  })
  openDesk(
    [widget('doc', 'doc', 'offer'), widget('again', 'doc', 'offer'), widget('note'), widget('other')],
    [wire('doc', 'note'), wire('note', 'again'), wire('doc', 'again'), wire('other', 'doc'), wire('again', 'other')],
  )
  tell(true)
  await vi.advanceTimersByTimeAsync(10_000)
  expect(contents().note).toBe('')
  tell()
  await vi.advanceTimersByTimeAsync(10_000)
  expect([contents(), core.argsOf('documents:update')]).toMatchObject([{ note: 'Doors at 11', other: 'Doors at 11' }, []])
  await useWidgetStore.getState().update('other', { content: 'Doors at 12' })
  await vi.advanceTimersByTimeAsync(60_000)
  expect(core.argsOf('documents:update')).toHaveLength(1)
  expect(contents()).toMatchObject({ note: 'Doors at 12', other: 'Doors at 12' })
  expect(useUndoStore.getState().past.map(({ label }) => label)).toContain('Replaced the text of “Offer” with that of “other”')
  await useUndoStore.getState().undo()
  expect(body).toEqual(text('Doors at 11'))
})

test('a table that somebody writes in is sent on once, when it rests', async () => {
  let cell = ''
  core.answer({ tables: { inWords: () => [[cell]] }, webhooks: { send: () => ({ ok: true, status: 200, error: null }) } })
  openDesk(
    [widget('bookings', 'table', 'bookings'), widget('hook', 'webhook', '{"url":"https://shop.example/in"}')],
    [wire('bookings', 'hook')],
  )
  for (cell of ['Peli', 'Pelikan for', 'Pelikan for two']) {
    core.tell('widgets:shownChanged', { recordId: 'bookings', widgetIds: ['bookings'], at: Date.now(), isReceived: false })
    await vi.advanceTimersByTimeAsync(1000)
  }
  await vi.advanceTimersByTimeAsync(10_000)
  expect(core.argsOf('webhooks:send')).toMatchObject([[{ body: 'Pelikan for two' }]])
})

test('a list of the tasks of its desk is carried on when one of them changes', async () => {
  let words = 'Buy pads'
  core.answer({ wires: { readSource: () => words } })
  openDesk([widget('tasks', 'task-list'), widget('note')], [wire('tasks', 'note')])
  const task = { id: 'task', kind: 'task', parentId: 'desk' } as Node
  tellNodeChange({ type: 'created', node: task })
  await vi.advanceTimersByTimeAsync(1000)
  expect(contents().note).toBe('Buy pads')
  words = 'Buy tyres'
  useNodeStore.setState({ nodes: [task, { ...task, id: 'elsewhere', parentId: 'other' }] })
  tellNodeChange({ type: 'updated', id: 'elsewhere', patch: { title: words } })
  await vi.advanceTimersByTimeAsync(1000)
  expect(contents().note).toBe('Buy pads')
  const captured = { ...task, id: 'captured', kind: 'work_item' } as WorkItem
  useWorkItemStore.setState({ items: [captured] })
  for (const [index, change] of [
    { type: 'updated', id: 'task', patch: { title: words } },
    // Ticked off in the list, and what was captured for the desk.
    { type: 'updated', id: 'task', patch: { workItemState: 'completed' } },
    { type: 'updated', id: 'captured', patch: { workItemState: 'completed' } },
    { type: 'removed', ids: ['task'], nodes: [task] },
    { type: 'restored', ids: ['task'] },
  ].entries()) {
    words = `Buy tyres ${index}`
    tellNodeChange(change as NodeChange)
    await vi.advanceTimersByTimeAsync(1000)
    expect(contents().note).toBe(words)
  }
})

test('words that stood where a wire writes come back with one step, however often it has written since', async () => {
  openDesk([widget('a'), widget('list', 'note', 'Lamp, kettle')], [wire('a', 'list')])
  for (const content of ['Do', 'Doors', 'Doors now']) {
    await useWidgetStore.getState().update('a', { content }, { record: false })
    await vi.advanceTimersByTimeAsync(1000)
  }
  expect([contents().list, useUndoStore.getState().past.length]).toEqual(['Doors now', 1])
  await useUndoStore.getState().undo()
  expect(contents()).toEqual({ a: 'Doors now', list: 'Lamp, kettle' })
  await useUndoStore.getState().redo()
  expect(contents().list).toBe('Doors now')
})

test('a text that was brought back into a document is its owner’s again: the next run offers it back, too', async () => {
  const own = { type: 'doc', content: [{ type: 'paragraph', content: [{ type: 'text', text: 'Lamp, kettle' }] }] }
  let document = { id: 'list', docType: 'doc', title: 'List', updatedAt: 1, body: own as unknown }
  const versions: { at: number; label: string }[] = []
  core.answer({
    documents: {
      get: () => document as never,
      listSnapshots: () => versions as never,
      update(_id, { body }, label = '') {
        document = { ...document, body, updatedAt: document.updatedAt + 1 }
        versions.unshift({ at: document.updatedAt, label })
        return document as never
      },
    },
  })
  openDesk([widget('a'), widget('doc', 'doc', 'list')], [wire('a', 'doc')])
  useUndoStore.getState().clear()
  for (const content of ['Doors', 'Doors at 11']) {
    for (const letters of [content.slice(0, -1), content]) {
      await useWidgetStore.getState().update('a', { content: letters }, { record: false })
      await vi.advanceTimersByTimeAsync(1000)
    }
    expect(useUndoStore.getState().past).toHaveLength(1)
    await useUndoStore.getState().undo()
    expect([document.body, useUndoStore.getState().past]).toEqual([own, []])
  }
})

test('what was typed last before the window closes is in every widget that it goes to', async () => {
  openDesk(
    [widget('a'), widget('b'), widget('c'), widget('t')],
    [wire('a', 'b'), wire('b', 'c'), wire('a', 't', 'transform', { verb: 'Shorten' })],
  )
  await useWidgetStore.getState().update('a', { content: 'Doors at 11' })
  await flushPage()
  expect(contents()).toEqual({ a: 'Doors at 11', b: 'Doors at 11', c: 'Doors at 11', t: '' })
  expect(core.argsOf('wires:runTransform')).toEqual([])
  await vi.advanceTimersByTimeAsync(1000)
  expect(core.argsOf('wireRuns:record')).toHaveLength(2)
})

test('what changed while this was still loading goes along the wires as well', async () => {
  stop()
  openDesk([widget('a', 'note', 'Doors at 11'), widget('b')], [wire('a', 'b')])
  stop = followWires([[widget('a', 'note', 'Doors at 11'), { type: 'updated', patch: { content: 'Doors at 11' }, isOpen: true }]])
  await vi.advanceTimersByTimeAsync(10_000)
  expect(contents().b).toBe('Doors at 11')
})

test('of two runs of one wire only the newer one writes, and a failure is told', async () => {
  openDesk(
    [widget('a', 'note', 'x'), widget('b'), widget('s', 'sheet', 'doc')],
    [wire('a', 'b', 'transform', { verb: 'Shorten' }), wire('a', 's')],
  )
  const answers: ((value: unknown) => void)[] = []
  core.answer({ wires: { runTransform: () => new Promise((done) => answers.push(done)) } })
  const runs = [runWireNow('a>b'), runWireNow('a>b')]
  await vi.advanceTimersByTimeAsync(0)
  answers[1]?.({ ok: true, result: 'new' })
  answers[0]?.({ ok: true, result: 'old' })
  await Promise.all(runs)
  expect(contents().b).toBe('new')
  core.answer({ wires: { runTransform: () => ({ ok: false, error: 'No key' }) } })
  await runWireNow('a>b')
  await runWireNow('a>s')
  expect([errorOf('a>b'), errorOf('a>s')]).toEqual([
    'No key',
    "A spreadsheet can't receive wired text yet — point this at a Page, Note, Table or Document.",
  ])
})

test('on a desk that others have too, a wire carries nothing into or out of private things, and posts only where the user agreed', async () => {
  useNodeStore.setState({ nodes: [{ id: 'desk', sharedRootId: 'desk', orgId: 'personal' } as Node] })
  const url = 'http://127.0.0.1:2375/containers/create'
  openDesk(
    [widget('typed'), widget('diary', 'doc', 'private'), widget('hook', 'webhook', JSON.stringify({ url })), widget('next')],
    [wire('typed', 'diary'), wire('typed', 'hook'), wire('typed', 'next')],
  )
  core.answer({
    wires: { isForAll: (...ends) => !ends.includes('diary') },
    webhooks: { send: () => ({ ok: true, status: 200, error: null }) },
  })
  const type = async (content: string) => {
    await useWidgetStore.getState().update('typed', { content })
    await vi.advanceTimersByTimeAsync(10_000)
  }
  await type('words')
  expect([core.argsOf('documents:update'), core.argsOf('webhooks:send'), contents().next]).toEqual([[], [], 'words'])
  expect(errorOf('typed>diary')).toContain('yours alone')

  void useNoticeStore.getState().notice?.action?.run()
  expect(usePromptStore.getState().req?.label).toContain(url)
  usePromptStore.getState().settle('')
  await type('more words')
  expect(core.argsOf('webhooks:send')).toEqual([[{ url, body: 'more words' }]])
  useNodeStore.setState({ nodes: [] })
})

const LONG = `The kiln is fired on Monday, ${'and somebody stays with it '.repeat(5)}until it is cold.`
test.each([
  ['card', '{"accent":"#123456"}', '\n## Tea\nat noon', '{"accent":"#123456","title":"Tea","body":"at noon"}'],
  ['card', '{"accent":"#123456"}', LONG, JSON.stringify({ accent: '#123456', title: LONG.slice(0, 100), body: LONG })],
  ['field', '{"def":{"type":"number"},"value":1}', '42', '{"def":{"type":"number"},"value":42}'],
  ['field', '{"def":{"type":"number"}}', '1.250', '{"def":{"type":"number"},"value":1250}'],
  ['field', '', '42', null],
  ['webview', '', 'See https://example.org/a, please', 'https://example.org/a'],
  ['webview', '', 'javascript:alert(1)', null],
  ['timer', '', 'x', null],
])('a %s with %j takes %j', (kind, content, text, expected) => {
  expect(wireTextToContent({ kind, content }, text, regionOf('de-DE'))).toBe(expected)
})
