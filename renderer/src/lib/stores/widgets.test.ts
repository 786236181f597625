import { beforeEach, expect, test, vi } from 'vitest'
import type { DeskLayout } from '../../../../shared/records/desk.ts'
import type { Widget, WidgetPatch } from '../../../../shared/records/widget.ts'
import { widgetFromWidgetFile } from '../../../../shared/widgetFiles.ts'
import { answerCalls, type FakeCore } from '../api/fakeApi.ts'
import { useUndoStore } from '../undo/undo.ts'
import { useAccountStore } from './account.ts'
import { useWidgetStore } from './widgets.ts'

const file = { id: 'f', kind: 'note', title: '', titleSource: 'user', content: '', color: null, orgId: null, trashed: false } as const
const widget = (id: string, more: Partial<Widget> = {}): Widget => ({
  ...widgetFromWidgetFile({ ...file, createdAt: 1, updatedAt: 1 }, { width: 300, height: 200 }),
  id,
  taskId: 'desk',
  syncGroupId: null,
  ...more,
})

let core: FakeCore
let stored: Map<string, Widget>
let trashed: Set<string>
let layouts: Map<string, Partial<DeskLayout>>
const store = () => useWidgetStore.getState()
const shown = (id: string) => store().widgets.find((one) => one.id === id)
const undo = () => useUndoStore.getState().undo()
const labels = () => useUndoStore.getState().past.map((entry) => entry.label)
const update = (id: string, patch: WidgetPatch) => {
  const old = stored.get(id)
  if (!old) return null
  stored.set(id, { ...old, ...patch })
  return stored.get(id) ?? null
}

beforeEach(async () => {
  stored = new Map()
  trashed = new Set()
  layouts = new Map()
  core = answerCalls({
    widgets: {
      listByTask: (desk) => [...stored.values()].filter((one) => one.taskId === desk && !trashed.has(one.id)),
      update,
      get: (id) => stored.get(id) ?? null,
      delete: (id) => !!trashed.add(id),
      restore: (id) => trashed.delete(id),
      create: (draft) => {
        const made = widget(draft.id ?? `new-${stored.size}`, { ...draft } as Partial<Widget>)
        stored.set(made.id, made)
        return made
      },
    },
    deskLayout: { load: (_user, desk) => (layouts.get(desk) as DeskLayout) ?? null, save: () => {} },
    snapshots: { create: () => ({ id: 's', taskId: 'desk', at: 0, label: '', widgetCount: 0 }) },
    trail: { record: () => true },
  })
  store().clear()
  useUndoStore.getState().clear()
})
const open = async (...widgets: Widget[]) => {
  for (const one of widgets) stored.set(one.id, one)
  await store().loadForTask('desk')
}

test('only the desk that was opened last is shown, with its own view', async () => {
  stored.set('a', widget('a'))
  stored.set('b', widget('b', { taskId: 'other' }))
  layouts.set('desk', { zoom: 0.5 })
  layouts.set('other', { zoom: 5, scroll: { x: 7, y: 8 }, selectedObjectIds: ['b', 'gone'] })
  await Promise.all([store().loadForTask('desk'), store().loadForTask('other')])
  expect(store()).toMatchObject({ zoom: 2, panX: 7, panY: 8, selectedIds: ['b'], layoutHydratedFor: 'other', loadingFor: null })
  expect(store().widgets.map(({ id }) => id)).toEqual(['b'])
})

test('a desk that opens before anybody has signed in is seen as its person left it, and nobody saves over the places of another', async () => {
  const objects = [{ objectId: 'a', x: 50, y: 60, width: 300, height: 200, zIndex: 1 }]
  const load = (user: string) => (user === 'ada' ? ({ customLayout: true, objects } as never) : null)
  core.answer({ deskLayout: { load, save: () => {} } })
  const signIn = (id: string) => useAccountStore.setState({ account: { id } as never })
  signIn('ada')
  await open(widget('a'))
  store().clear()
  useAccountStore.setState({ account: null })
  await open()
  expect([store().customLayout, shown('a')?.x]).toEqual([true, 50])
  signIn('ada')
  signIn('ben')
  await vi.waitFor(() => expect([store().layoutHydratedFor, store().customLayout, shown('a')?.x]).toEqual(['desk', false, 0]))
  store().setPan(9, 0)
  store().clear()
  const saved = core.argsOf('deskLayout:save').map(([layout]) => layout as DeskLayout)
  expect(saved.map(({ userId, customLayout }) => [userId, customLayout])).toEqual([['ben', false]])
  useAccountStore.setState({ account: null })
  localStorage.clear()
})

test('of a large desk what is in sight comes first, and is not drawn again when the rest arrives', async () => {
  stored.set('a', widget('a'))
  stored.set('far', widget('far', { x: 90_000 }))
  layouts.set('desk', { scroll: { x: -100, y: 0 }, selectedObjectIds: ['far', 'gone'] })
  let first: Widget | undefined
  core.answer({
    widgets: {
      listInView: () => ({ widgets: [widget('a')], isWhole: false }),
      listByTask: () => {
        first = shown('a')
        expect(store()).toMatchObject({ panX: -100, layoutHydratedFor: 'desk' })
        return [...stored.values()]
      },
    },
  })
  await store().loadForTask('desk')
  expect(store().widgets.map(({ id }) => id)).toEqual(['a', 'far'])
  expect([shown('a') === first, store().selectedIds]).toEqual([true, ['far']])
})

test('a desk that cannot be read says why and is not left loading', async () => {
  core.answer({ widgets: { listByTask: () => Promise.reject(new Error('locked')) } })
  await store().loadForTask('desk')
  expect(store()).toMatchObject({ loadingFor: null, loadError: 'locked' })
})

test('a slow answer does not take back what was typed since', async () => {
  await open(widget('a'))
  const answers: (() => void)[] = []
  core.answer({ widgets: { update: (id, patch) => new Promise((done) => answers.push(() => done(update(id, patch)))) } })
  const first = store().update('a', { content: 'Tea' })
  const second = store().update('a', { content: 'Tea and bread' })
  await vi.waitFor(() => expect(answers).toHaveLength(2))
  answers[0]?.()
  await first
  expect(shown('a')?.content).toBe('Tea and bread')
  await store().loadForTask('desk', { refresh: true })
  expect(shown('a')?.content).toBe('Tea and bread')
  answers[1]?.()
  await second
  expect(shown('a')?.content).toBe('Tea and bread')
})

test('a gesture that moves several widgets is one step, also when one of them could not be saved', async () => {
  await open(widget('a'), widget('b'), widget('c'))
  core.answer({ widgets: { update: (id, patch) => (id === 'c' ? Promise.reject(new Error('full')) : update(id, patch)) } })
  const moves = ['a', 'b', 'c'].map((id) => ({ id, patch: { x: 100 } }))
  await expect(store().updateMany(moves)).rejects.toThrow('full')
  expect(labels()).toEqual(['Move 2 work widgets'])
  await undo()
  expect([stored.get('a')?.x, stored.get('b')?.x]).toEqual([0, 0])
})

test('a group drag moves what is selected and records one step; one that ends where it began records none', async () => {
  await open(widget('a'), widget('b', { x: 10 }), widget('c'))
  store().setSelection(['a', 'b'])
  store().beginGroupDrag('a')
  await store().endGroupDrag()
  expect(labels()).toEqual([])
  store().beginGroupDrag('a')
  store().setGroupDelta(5.4, 5.6)
  await store().endGroupDrag()
  expect(store().widgets.map(({ x, y }) => [x, y])).toEqual([
    [5, 6],
    [15, 6],
    [0, 0],
  ])
  await store().update('c', { x: 0, y: 0 })
  expect(labels()).toEqual(['Move 2 work widgets'])
})

test('positions that only this device keeps are not sent, and come back by undo', async () => {
  layouts.set('desk', { customLayout: true, objects: [{ objectId: 'a', x: 50, y: 60, width: 300, height: 200, zIndex: 1 }] })
  await open(widget('a'), widget('b', { parentSectionId: 's' }), widget('s', { kind: 'section' }))
  await store().update('a', { x: 500 })
  expect([shown('a')?.x, stored.get('a')?.x]).toEqual([500, 0])
  await undo()
  expect(shown('a')?.x).toBe(50)
  await store().update('b', { x: 70 })
  expect(stored.get('b')?.x).toBe(70)
})

test('what comes back from the Trash stands where this device had it, also after the desk was left', async () => {
  layouts.set('desk', { customLayout: true, objects: [{ objectId: 'a', x: 50, y: 60, width: 300, height: 200, zIndex: 1 }] })
  core.answer({ deskLayout: { save: (layout) => void layouts.set('desk', layout) } })
  await open(widget('a'), widget('b'))
  trashed.add('a')
  await store().loadForTask('desk', { refresh: true })
  await store().update('b', { x: 8 })
  trashed.delete('a')
  await store().loadForTask('desk', { refresh: true })
  expect(shown('a')?.x).toBe(50)
  trashed.add('a')
  await store().loadForTask('desk', { refresh: true })
  store().clear()
  trashed.delete('a')
  await open()
  expect([shown('a')?.x, shown('b')?.x]).toEqual([50, 8])
})

test('a widget made for another desk does not appear on this one; undoing one made here removes it', async () => {
  await open()
  await store().create({ taskId: 'other', kind: 'note' })
  expect(store().widgets).toEqual([])
  const { id } = await store().create({ taskId: 'desk', kind: 'sticky' })
  expect(shown(id)?.kind).toBe('sticky')
  expect(labels().at(-1)).toBe('Add Sticky work widget')
  store().setActive(id)
  await undo()
  expect([store().widgets, store().activeWidgetId, trashed.has(id)]).toEqual([[], null, true])
  await useUndoStore.getState().redo()
  expect(shown(id)?.id).toBe(id)
})

test('a widget that comes back shows what was written into its file meanwhile', async () => {
  await open(widget('a', { content: 'Old', syncGroupId: 'wf:file' }))
  await store().remove('a')
  update('a', { content: 'New' })
  await undo()
  expect(shown('a')?.content).toBe('New')
})

test('undoing the first copy of a filed widget leaves the copies on other desks alone', async () => {
  await open()
  core.answer({
    widgets: { create: () => widget('a', { syncGroupId: 'wf:file' }) },
    widgetFiles: { instances: () => [widget('a'), widget('elsewhere', { taskId: 'other' })], trash: () => true },
  })
  await store().create({ taskId: 'desk', kind: 'note' })
  await undo()
  expect([core.argsOf('widgetFiles:trash').length, trashed.has('a')]).toEqual([0, true])
})

test('a pinned widget keeps its size on the screen, and gets its own back on the desk', async () => {
  await open(widget('a', { x: 100, y: 50 }))
  store().setZoom(2)
  await store().togglePin('a')
  expect(shown('a')).toMatchObject({ pinned: true, pinnedScreenX: 200, width: 600 })
  await store().togglePin('a')
  expect(shown('a')).toMatchObject({ pinned: false, x: 100, y: 50, width: 300, height: 200 })
})

test('zooming keeps the point under the pointer', () => {
  store().setPan(30, 40)
  const before = (200 - store().panX) / store().zoom
  store().zoomTowardPoint(1.6, 200, 100)
  expect((200 - store().panX) / store().zoom).toBeCloseTo(before)
  store().setZoom(0.1)
  expect(store().zoom).toBe(0.25)
})

test('parking leaves pinned widgets, sections with what they hold, and on demand the active widget', async () => {
  const section = widget('s', { kind: 'section' })
  await open(widget('a'), widget('b'), widget('pin', { pinned: true }), section, widget('child', { parentSectionId: 's' }))
  store().setActive('b')
  expect(await store().parkAll(true)).toBe(1)
  expect(
    store()
      .widgets.filter((one) => one.archived)
      .map(({ id }) => id),
  ).toEqual(['a'])
})
