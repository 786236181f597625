import { expect, test, vi } from 'vitest'
import type { Widget, WidgetLink } from '../../../shared/records/widget.ts'
import type { WorkItem } from '../../../shared/records/workItem.ts'
import { answerCalls } from '../lib/api/fakeApi.ts'
import { tellNodeChange } from '../lib/stores/nodeChanges.ts'
import { tellWidgetChange } from '../lib/stores/widgetChanges.ts'
import { useWidgetStore } from '../lib/stores/widgets.ts'
import { useWidgetLinkStore } from '../lib/stores/wires.ts'
import { useWorkItemStore } from '../lib/stores/workItems.ts'
import { ChangedElsewhere } from './changedElsewhere.ts'
import { runWires } from './wires.start.ts'

const widget = (id: string, kind: string, content = '') => ({ id, taskId: 'desk', kind, title: id, content, syncGroupId: null }) as Widget
const wire = { id: 'w', sourceWidgetId: 'answers', targetWidgetId: 'note', taskId: 'desk', type: 'mirror', verb: '', enabled: true }

test('what changed while its desk was closed goes along the wires once the desk is open, also the first of the day', async () => {
  vi.useFakeTimers()
  const links = [wire as WidgetLink]
  const write = vi.fn((_id: string, patch: object) => ({ ...widget('note', 'note'), ...patch }))
  let source = widget('answers', 'table', 'form')
  let answer = 'Ann'
  const core = answerCalls({
    tables: { inWords: () => [[answer]] },
    widgets: { get: () => null, update: write as never },
    widgetLinks: { listByTask: () => links, update: () => null },
    wires: { readSource: () => 'Buy tyres' },
    wireRuns: { record: () => undefined, listByWire: () => [] },
    snapshots: { create: () => null as never },
  })
  runWires()
  const written = async () => {
    useWidgetStore.setState({ widgets: [source, widget('note', 'note')], deskId: 'desk' })
    useWidgetLinkStore.setState({ links })
    tellWidgetChange(source, { type: 'loaded', isOpen: true })
    await vi.dynamicImportSettled()
    await vi.advanceTimersByTimeAsync(2000)
    useWidgetStore.setState({ widgets: [], deskId: null })
    useWidgetLinkStore.setState({ links: [] })
    return write.mock.calls.splice(0).map(([, patch]) => patch)
  }
  const change = (isReceived: boolean) =>
    core.tell('widgets:shownChanged', { recordId: 'form', widgetIds: ['answers'], at: Date.now(), isReceived })
  change(false)
  expect([await written(), await written()]).toEqual([[{ content: 'Ann' }], []])
  answer = 'Ben'
  change(true)
  expect(await written()).toEqual([])
  change(false)
  expect(await written()).toEqual([{ content: 'Ben' }])
  // Also after a restart.
  answer = 'Cid'
  change(false)
  expect(new ChangedElsewhere().get('answers')).toBeDefined()
  expect(await written()).toEqual([{ content: 'Cid' }])
  expect(new ChangedElsewhere().get('answers')).toBeUndefined()
  // A task of the desk is done in Focus.
  source = widget('answers', 'task-list')
  useWorkItemStore.setState({ items: [{ id: 'task', kind: 'task', parentId: 'desk' } as WorkItem] })
  tellNodeChange({ type: 'updated', id: 'task', patch: { workItemState: 'completed' } })
  expect([await written(), await written()]).toEqual([[{ content: 'Buy tyres' }], []])
})

test('a webhook is sent at once though its desk stays closed, and not once more when that is opened', async () => {
  vi.useFakeTimers()
  const all = [widget('answers', 'table', 'form'), widget('hook', 'webhook', JSON.stringify({ url: 'https://kiln.example/in' }))]
  const links = [{ ...wire, targetWidgetId: 'hook', type: 'context' } as WidgetLink]
  const core = answerCalls({
    tables: { inWords: () => [['Ann']] },
    widgets: { get: (id) => all.find((one) => one.id === id) ?? null },
    widgetLinks: { listByTask: () => links, update: () => null },
    webhooks: { send: () => ({ ok: true, status: 200, error: null }) },
  })
  runWires()
  const settle = async () => {
    await vi.dynamicImportSettled()
    await vi.advanceTimersByTimeAsync(2000)
    return core.argsOf('webhooks:send').length
  }
  core.tell('widgets:shownChanged', { recordId: 'form', widgetIds: ['answers'], at: Date.now(), isReceived: false })
  expect(await settle()).toBe(1)
  tellWidgetChange(all[0] as Widget, { type: 'updated', patch: { content: 'form' }, isOpen: false })
  expect(await settle()).toBe(2)
  useWidgetStore.setState({ widgets: all, deskId: 'desk' })
  useWidgetLinkStore.setState({ links })
  for (const one of all) tellWidgetChange(one, { type: 'loaded', isOpen: true })
  expect([await settle(), core.argsOf('webhooks:send')[0]]).toEqual([2, [{ url: 'https://kiln.example/in', body: 'Ann' }]])
})
