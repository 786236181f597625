// Things that are put on a desk from elsewhere.
import { beforeEach, expect, test, vi } from 'vitest'
import { collides } from '../../../../shared/placement/overlaps.ts'
import type { Widget } from '../../../../shared/records/widget.ts'
import { widgetFromWidgetFile } from '../../../../shared/widgetFiles.ts'
import { answerCalls } from '../api/fakeApi.ts'
import { type SyncEmitter, setSyncEmitter } from '../storeKit/syncEmitter.ts'
import { useNodeStore } from '../stores/nodes.ts'
import { useWidgetStore } from '../stores/widgets.ts'
import { useUndoStore } from '../undo/undo.ts'
import { useViewStore } from '../view/viewStore.ts'
import { putOnDesk } from './putOnDesk.ts'
import { showOnDesk } from './showOnDesk.ts'

const file = { id: 'f', kind: 'note', title: '', titleSource: 'user', content: '', color: null, orgId: null, trashed: false } as const
const widget = (id: string, more: Partial<Widget> = {}): Widget => ({
  ...widgetFromWidgetFile({ ...file, createdAt: 1, updatedAt: 1 }, { width: 520, height: 420 }),
  id,
  taskId: 'desk',
  syncGroupId: null,
  ...more,
})
let stored: Map<string, Widget>
let told: string[]

beforeEach(() => {
  stored = new Map([['a', widget('a', { x: 20, y: 60 })]])
  told = []
  answerCalls({
    widgets: {
      listByTask: (desk) => [...stored.values()].filter((one) => one.taskId === desk),
      create(draft) {
        const made = widget('new', { ...draft } as Partial<Widget>)
        stored.set('new', made)
        return made
      },
      update: (id, patch) => ({ ...stored.get(id), ...patch }) as Widget,
      delete: (id) => stored.delete(id),
      bringToFront: (id) => ({ ...(stored.get(id) as Widget), zIndex: 10 }),
    },
    deskLayout: { load: () => null, save: () => {} },
    snapshots: { create: () => ({ id: 's', taskId: 'desk', at: 0, label: '', widgetCount: 0 }) },
    trail: { record: () => true },
  })
  setSyncEmitter(new Proxy({} as SyncEmitter, { get: (_, name) => () => told.push(String(name)) }))
  useWidgetStore.getState().clear()
  useUndoStore.getState().clear()
})

test('on a desk that is not open it covers nothing, others hear of it, and one Undo takes it away', async () => {
  const { x, y } = await putOnDesk('desk', { kind: 'markdown', title: 'Standup' })
  const there = stored.get('a') as Widget
  expect(x >= there.x + there.width || y >= there.y + there.height).toBe(true)
  expect(told).toEqual(['widgetCreate'])
  expect(useUndoStore.getState().past).toHaveLength(1)
  await useUndoStore.getState().undo()
  expect([[...stored.keys()], told]).toEqual([['a'], ['widgetCreate', 'widgetDelete']])
})

test('what was found on a desk is shown there once the desk is open, and not to somebody who has gone on', async () => {
  for (const stays of [true, false]) {
    useWidgetStore.getState().clear()
    const before = useWidgetStore.getState().centerToken
    showOnDesk('desk', 'a')
    expect(useNodeStore.getState().activeTaskId).toBe('desk')
    if (!stays) useViewStore.getState().goHome()
    await useWidgetStore.getState().loadForTask('desk')
    if (stays) await vi.waitFor(() => expect(useWidgetStore.getState()).toMatchObject({ activeWidgetId: 'a', centerToken: before + 1 }))
    else expect(useWidgetStore.getState()).toMatchObject({ activeWidgetId: null, centerToken: before })
  }
})

test('what was parked comes back to whoever looks for it', async () => {
  stored.set('a', widget('a', { archived: true }))
  await useWidgetStore.getState().loadForTask('desk')
  showOnDesk('desk', 'a')
  await vi.waitFor(() => expect(useWidgetStore.getState().activeWidgetId).toBe('a'))
  expect(useWidgetStore.getState().widgets.find(({ id }) => id === 'a')?.archived).toBe(false)
})

test('nothing hides what one is led to: a parked one comes back beside what took its place, and goes back there', async () => {
  stored.set('a', widget('a', { archived: true, x: 20, y: 60 }))
  stored.set('b', widget('b', { x: 0, y: 40 }))
  stored.set('c', widget('c', { x: 2000, y: 0 }))
  stored.set('d', widget('d', { x: 2010, y: 0, zIndex: 9 }))
  await useWidgetStore.getState().loadForTask('desk')
  const find = (id: string) => useWidgetStore.getState().widgets.find((one) => one.id === id) as Widget
  showOnDesk('desk', 'a')
  await vi.waitFor(() => expect(useWidgetStore.getState().activeWidgetId).toBe('a'))
  expect(collides(find('a'), find('b'), 0)).toBe(false)
  await useUndoStore.getState().undo()
  expect(find('a')).toMatchObject({ archived: true, x: 20, y: 60 })

  showOnDesk('desk', 'c')
  await vi.waitFor(() => expect(find('c').zIndex).toBe(10))
})

test('what was found comes out from behind a widget in full view', async () => {
  stored.set('b', widget('b'))
  await useWidgetStore.getState().loadForTask('desk')
  useWidgetStore.getState().setFocused('b')
  showOnDesk('desk', 'a')
  await vi.waitFor(() => expect(useWidgetStore.getState()).toMatchObject({ activeWidgetId: 'a', focusedWidgetId: null }))
})
