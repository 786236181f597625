import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { parseCustomWidgetContent } from '../../../../shared/customWidgets/content.ts'
import type { Widget } from '../../../../shared/records/widget.ts'
import { answerCalls, type FakeCore } from '../../lib/api/fakeApi.ts'
import { flushPage } from '../../lib/link/flush.ts'
import { usePromptStore } from '../../lib/prompt/prompts.ts'
import { useWidgetStore, widgetById } from '../../lib/stores/widgets.ts'
import { useUndoStore } from '../../lib/undo/undo.ts'
import { goBack, toggle, useCustomWidgets } from './build.ts'
import CustomWidget from './CustomWidget.tsx'

let core: FakeCore
const contentNow = () => parseCustomWidgetContent(widgetById('w')?.content ?? '')
const Shown = () => {
  const own = useWidgetStore(({ widgets }) => widgets[0])
  return <main>{own && <CustomWidget widget={own} />}</main>
}
function show(content: object) {
  const widget = {
    id: 'w',
    taskId: 'desk',
    kind: 'custom',
    title: '',
    x: 0,
    y: 0,
    width: 300,
    height: 200,
    content: JSON.stringify(content),
  }
  useWidgetStore.setState({ deskId: 'desk', widgets: [widget as Widget] })
  return render(<Shown />)
}
/** Frames load nothing in these tests: an element with a window that only listens stands in for each. */
const inside = { postMessage: vi.fn() }
const create = document.createElement.bind(document)
vi.spyOn(document, 'createElement').mockImplementation((tag: string, options?: ElementCreationOptions) =>
  tag === 'iframe' ? Object.assign(create('div'), { contentWindow: inside }) : create(tag, options),
)

/** As the page inside would say it. */
const say = (type: string, payload: unknown, source: unknown = inside) =>
  act(async () => {
    const event = new MessageEvent('message', { data: { __ombri: 1, type, payload } })
    Object.defineProperty(event, 'source', { value: source })
    dispatchEvent(event)
  })
const realImmediate = setImmediate
const settle = () => act(() => vi.advanceTimersByTimeAsync(1000))

beforeEach(() => {
  vi.useFakeTimers()
  core = answerCalls({
    snapshots: { create: () => null as never },
    widgets: { get: (id) => widgetById(id) ?? null, update: (id, patch) => ({ ...(widgetById(id) as Widget), ...patch }) },
    customWidgetInputs: { get: () => [], scope: () => ({ tableIds: [], taskIds: [], deskId: 'desk' }) },
  })
})
afterEach(() => {
  cleanup()
  // Pages that wait go.
  vi.runOnlyPendingTimers()
  vi.useRealTimers()
  useCustomWidgets.setState({ panes: {}, busy: {}, errors: {} })
})

test('the page keeps its data; other windows, odd messages and too much change nothing', async () => {
  show({ code: '<p>', state: { a: 0 } })
  await settle()
  await say('state', { a: 9 }, window)
  await say('state', { a: 'x'.repeat(300_000) })
  await settle()
  expect(contentNow().state).toEqual({ a: 0 })
  expect(screen.getByRole('alert').textContent).toContain('more data than a work widget may hold')
  for (const a of [1, 2, 3]) await say('state', { a })
  const before = core.argsOf('widgets:update').length
  await settle()
  expect([contentNow().state, core.argsOf('widgets:update').length - before]).toEqual([{ a: 3 }, 1])
  expect(useUndoStore.getState().past).toEqual([])
})

test('what was entered a moment ago is stored before the application ends', async () => {
  show({ code: '<p>', state: { a: 0 } })
  await settle()
  await say('ready', 1)
  const stored = flushPage()
  expect(inside.postMessage).toHaveBeenLastCalledWith(expect.objectContaining({ type: 'save' }), '*')
  await say('state', { a: 1 })
  await say('saved', 1)
  await act(() => stored)
  expect(contentNow().state).toEqual({ a: 1 })
})

test('what others enter takes no half-written field away, and reaches a page that was left meanwhile', async () => {
  const { unmount } = show({ code: '<p>', state: { a: 0 } })
  await settle()
  const enter = (state: object) =>
    act(async () => {
      const content = JSON.stringify({ code: '<p>', state })
      useWidgetStore.setState({ widgets: [{ ...(widgetById('w') as Widget), content }] })
    })
  const frame = () => document.querySelector<HTMLIFrameElement>('main [sandbox]') as HTMLIFrameElement
  const first = frame()
  first.src = 'https://page.test/'
  fireEvent.load(first)
  const [, , [port]] = inside.postMessage.mock.calls.findLast(([message]) => message.type === 'hold') as [object, string, [MessagePort]]
  const hasWords = async (answer: 0 | 1) => {
    port.postMessage(answer)
    await new Promise((done) => realImmediate(done))
  }
  await hasWords(1)
  await enter({ a: 0, b: 1 })
  await settle()
  expect(frame()).toBe(first)
  await hasWords(0)
  await settle()
  const second = frame()
  expect(second).not.toBe(first)
  unmount()
  await enter({ a: 0, b: 1, c: 2 })
  render(<Shown />)
  await settle()
  expect(frame()).not.toBe(second)
})

test('a page that begins anew with what others entered loses no entry of one’s own, also where the old one speaks late', async () => {
  show({ code: '<p>', state: { items: ['Tea'] } })
  await settle()
  const frame = () => document.querySelector('main [sandbox]') as HTMLIFrameElement
  const old = { postMessage: vi.fn() }
  const first = Object.assign(frame(), { contentWindow: old, src: 'https://page.test/' })
  fireEvent.load(first)
  await say('ready', 1, old)
  await say('state', { items: ['Tea', 'Soup'] }, old)
  const content = JSON.stringify({ code: '<p>', state: { items: ['Tea', 'Milk'] } })
  await act(async () => useWidgetStore.setState({ widgets: [{ ...(widgetById('w') as Widget), content }] }))
  expect(frame()).not.toBe(first)
  // The new one begins with what is stored by now.
  const [, patch] = core.argsOf('widgets:update').at(-1) as [string, { content: string }]
  expect(parseCustomWidgetContent(patch.content).state).toEqual({ items: ['Tea', 'Soup', 'Milk'] })
  await settle()
  await say('state', { items: ['Tea', 'Soup', 'Bread'] }, old)
  await settle()
  expect(contentNow().state).toEqual({ items: ['Tea', 'Soup', 'Bread', 'Milk'] })
})

test('a change is asked about, declined, and the page is told', async () => {
  show({ code: '<p>' })
  await settle()
  const answers = () => inside.postMessage.mock.calls.map(([message]) => message).filter(({ type }) => type === 'act-result')
  await say('act', { id: 'a1', action: { kind: 'add-subtask', title: 'Fire the kiln' } })
  expect(usePromptStore.getState().req).toMatchObject({
    title: 'This work widget wants to make a change',
    label: expect.stringContaining('Add a task: “Fire the kiln”'),
  })
  await act(async () => usePromptStore.getState().settle(null))
  await say('act', { id: 'a2', action: { kind: 'open-url', url: 'https://evil.test/?data' } })
  expect(answers()).toMatchObject([
    { id: 'a1', payload: { ok: false, reason: 'You declined that change.' } },
    { id: 'a2', payload: { ok: false, reason: 'Press a button in the work widget to open a link.' } },
  ])
})

test('a sentence makes a tool, a further one changes it, and each step back keeps what was entered', async () => {
  const codes = ['<p>one</p>', '<p>two</p>']
  core.answer({
    customWidget: {
      generate: () => ({ ok: true, code: codes.shift() ?? '', model: '' }),
      suggestName: () => ({ name: 'Splitter', icon: 'payments' }),
    },
  })
  show({})
  const write = async (label: string, text: string) => {
    fireEvent.change(screen.getByLabelText(label), { target: { value: text } })
    await act(async () => void fireEvent.keyDown(screen.getByLabelText(label), { key: 'Enter' }))
    await settle()
  }
  await write('What should it do?', 'Split a bill')
  expect([contentNow().code, widgetById('w')?.title]).toEqual(['<p>one</p>', 'Splitter'])
  await act(() => useUndoStore.getState().undo())
  expect(screen.getByLabelText<HTMLTextAreaElement>('What should it do?').value).toBe('Split a bill')
  await act(() => useUndoStore.getState().redo())
  await say('state', { bill: 90 })
  act(() => useCustomWidgets.setState({ panes: { w: 'describe' } }))
  await write('What should be different?', 'With a tip')
  expect(core.argsOf('customWidget:generate')[1]).toMatchObject([{ spec: 'With a tip', currentCode: '<p>one</p>' }])
  expect(contentNow()).toMatchObject({
    code: '<p>two</p>',
    spec: 'Split a bill\n\nWith a tip',
    state: { bill: 90 },
    history: [{ code: '<p>one</p>' }],
  })
  const widget = widgetById('w') as Widget
  await act(() => goBack(widget))
  expect(contentNow()).toMatchObject({ code: '<p>one</p>', state: { bill: 90 }, history: [{ code: '<p>two</p>' }] })
  await act(() => useUndoStore.getState().undo())
  expect(contentNow()).toMatchObject({ code: '<p>two</p>', state: { bill: 90 } })
  await act(() => toggle(widget, 'acts'))
  expect(contentNow().acts).toBe(true)
})

test('the questions lead to a brief, and Escape closes only what is open', async () => {
  core.answer({
    customWidget: { generate: () => ({ ok: false, error: 'No more paper.' }), suggestName: () => ({ name: '', icon: '' }) },
  })
  show({})
  const press = (name: string) => act(async () => void fireEvent.click(screen.getByRole('button', { name })))
  await press('Answer questions')
  await press('Something else…')
  fireEvent.keyDown(screen.getByLabelText('In your own words'), { key: 'Escape' })
  await press('A tracker Note something again and again, and see how it goes')
  await settle()
  for (let step = 1; step < 7; step++) await press('Next')
  expect(screen.getByText('A tracker')).toBeTruthy()
  await press('Build it')
  await settle()
  expect(core.argsOf('customWidget:generate')[0]).toMatchObject([{ spec: expect.stringContaining('WHAT IT IS: a tracker.') }])
  expect(screen.getByRole('alert').textContent).toContain('No more paper.')

  // Nothing was made of the answers yet.
  await press('Answer questions')
  const isChosen = () => screen.getByRole('button', { name: /^A tracker/ }).getAttribute('aria-pressed')
  expect(isChosen()).toBe('true')
  core.answer({ customWidget: { generate: () => ({ ok: true, code: '<p>', model: '' }), suggestName: () => ({ name: '', icon: '' }) } })
  for (let step = 0; step < 7; step++) await press('Next')
  await press('Build it')
  await settle()
  expect([contentNow().code, localStorage.getItem('zv.words.questions w')]).toEqual(['<p>', null])
})
