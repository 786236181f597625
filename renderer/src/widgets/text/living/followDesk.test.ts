import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Node } from '../../../../../shared/records/node.ts'
import type { Widget } from '../../../../../shared/records/widget.ts'
import { answerCalls } from '../../../lib/api/fakeApi.ts'
import { tellNodeChange } from '../../../lib/stores/nodeChanges.ts'
import { useNodeStore } from '../../../lib/stores/nodes.ts'
import { writeRecordThrough } from '../../../lib/stores/origins.ts'
import { useWidgetStore, widgetById } from '../../../lib/stores/widgets.ts'
import { followLivingWidgets } from './followDesk.start.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  useWidgetStore.setState({ widgets: [], deskId: null, layoutHydratedFor: null })
})

test('a living page whose window ended before its time is written at the next start, once', async () => {
  const desk = { taskId: 'd', title: '', content: '' }
  const note = { ...desk, id: 'note', kind: 'note' } as Widget
  const page = { ...desk, id: 'page', kind: 'page', livingQuery: 'all', livingGeneratedAt: 1 } as Widget
  const core = answerCalls({
    widgets: { get: (id) => widgetById(id) ?? null, update: (id, patch) => ({ ...(widgetById(id) as Widget), ...patch }) },
    livingPage: { regenerate: () => ({ ok: true, content: 'New', generatedAt: Date.now() }) },
  })
  followLivingWidgets()
  useWidgetStore.setState({ deskId: 'd', layoutHydratedFor: 'd', widgets: [note, page] })
  await useWidgetStore.getState().update('note', { content: 'a' })
  for (const runs of [1, 1]) {
    vi.clearAllTimers()
    useWidgetStore.setState({ deskId: null, widgets: [{ ...page, livingGeneratedAt: runs - 1 }] })
    followLivingWidgets()
    await vi.advanceTimersByTimeAsync(120_000)
    expect(core.argsOf('livingPage:regenerate')).toHaveLength(runs)
  }
})

test('a living page is written anew once its desk has been quiet, and only for changes of others', async () => {
  const widget = (id: string, more: Partial<Widget>) =>
    ({
      id,
      taskId: 'd',
      kind: 'page',
      title: '',
      content: '',
      livingQuery: 'all',
      livingPaused: false,
      livingGeneratedAt: 1,
      ...more,
    }) as Widget
  const core = answerCalls({
    widgets: {
      get: (id) => widgetById(id) ?? null,
      update: (id, patch) => ({ ...(widgetById(id) as Widget), ...patch }),
    },
    snapshots: { create: () => ({}) as never },
    livingPage: { regenerate: () => ({ ok: true, content: 'New', generatedAt: Date.now() }) },
  })
  followLivingWidgets()
  const widgets = [widget('note', { kind: 'note', livingQuery: null }), widget('page', {}), widget('still', { livingPaused: true })]
  useWidgetStore.setState({ deskId: 'd', widgets })
  useWidgetStore.setState({ layoutHydratedFor: 'd' })
  await vi.advanceTimersByTimeAsync(60_000)
  expect(core.argsOf('livingPage:regenerate')).toEqual([])
  for (const content of ['a', 'ab']) {
    await useWidgetStore.getState().update('note', { content })
    await vi.advanceTimersByTimeAsync(20_000)
  }
  expect(core.argsOf('livingPage:regenerate')).toEqual([])
  await vi.advanceTimersByTimeAsync(120_000)
  expect([core.argsOf('livingPage:regenerate'), widgetById('page')?.content]).toEqual([[['page']], 'New'])

  const runsAfter = async (change: () => unknown) => {
    const before = core.argsOf('livingPage:regenerate').length
    await change()
    await vi.advanceTimersByTimeAsync(120_000)
    return core.argsOf('livingPage:regenerate').length - before
  }
  const tell = () => core.tell('widgets:shownChanged', { recordId: 't', widgetIds: ['note'], at: Date.now(), isReceived: true })
  expect(await runsAfter(tell)).toBe(1)
  // A wire has taken the page itself there.
  expect(await runsAfter(() => writeRecordThrough('t', new Set(['page']), async () => tell()))).toBe(0)
  const task = { id: 'task', kind: 'task', parentId: 'd' } as Node
  const finish = () => tellNodeChange({ type: 'updated', id: 'task', patch: { status: 'done' } })
  useNodeStore.setState({ nodes: [task] })
  expect(await runsAfter(finish)).toBe(0)
  useWidgetStore.setState({ widgets: [...useWidgetStore.getState().widgets, widget('tasks', { kind: 'task-list', livingQuery: null })] })
  await vi.advanceTimersByTimeAsync(120_000)
  expect(await runsAfter(finish)).toBe(1)
})
