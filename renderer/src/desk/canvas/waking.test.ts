import { afterEach, expect, test, vi } from 'vitest'
import type { Widget } from '../../../../shared/records/widget.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { bodyOfKind } from '../../lib/widgetBodies.ts'
import { forgetLive, isLive } from '../frame/liveFrames.ts'
import { mountAfresh, mountedWidgets } from './mounting.ts'
import { Waking } from './waking.ts'

// Also for a desk that is still waking when its test ends.
Object.assign(globalThis, { requestIdleCallback: () => 0 })
afterEach(() => {
  forgetLive(new Set())
  vi.unstubAllGlobals()
})

test('what shows little at rest wakes first; a text that is whole waits until nothing else is to do, and one out of sight longer', async () => {
  const widgets = [
    ['text', 'note', 'Doors at 11'],
    ['empty', 'note', ''],
    ['farText', 'note', 'Later'],
    ['farEmpty', 'note', ''],
  ].map(([id, kind, content]) => ({ id, kind, content, createdAt: 0 }) as Widget)
  useWidgetStore.setState({ widgets })
  await bodyOfKind('note')?.load()
  const idle: (() => void)[] = []
  vi.stubGlobal('requestIdleCallback', (run: () => void) => idle.push(run))
  const mounted = widgets.map(({ id }) => id)
  const waking = new Waking({ mounted: () => mounted, isQuiet: () => true, isSeen: () => (id) => !id.startsWith('far') })
  const awake = () => mounted.filter(isLive)

  waking.start()
  await vi.waitFor(() => expect(idle).toHaveLength(1))
  expect(awake()).toEqual(['empty'])
  const order: string[][] = []
  for (let run = idle.shift(); run; run = idle.shift()) {
    run()
    order.push(awake())
  }
  expect(order.at(0)).toEqual(['text', 'empty'])
  expect(order.at(-1)).toEqual(['text', 'empty', 'farEmpty'])
})

test('bodies that load apart come alive together, before the others', async () => {
  const widgets = ['note', 'custom', 'note', 'custom', 'custom'].map(
    (kind, at) => ({ id: `${kind}${at}`, kind, content: '', createdAt: 0 }) as Widget,
  )
  useWidgetStore.setState({ widgets })
  await Promise.all(['note', 'custom'].map((kind) => bodyOfKind(kind)?.load()))
  const pictures: (() => void)[] = []
  vi.stubGlobal('requestAnimationFrame', (run: () => void) => pictures.push(run))
  // However long each takes.
  let now = 0
  const clock = vi.spyOn(performance, 'now').mockImplementation(() => (now += 30))
  const mounted = widgets.map(({ id }) => id)
  new Waking({ mounted: () => mounted, isQuiet: () => true, isSeen: () => () => true }).start()
  for (const _ of [1, 2]) pictures.shift()?.()
  expect(mounted.filter(isLive)).toEqual(['custom1', 'custom3', 'custom4'])
  pictures.shift()?.()
  expect(mounted.filter(isLive)).toContain('note0')
  clock.mockRestore()
})

test('a widget that is written in while its desk still loads stays alive as the others come', () => {
  vi.stubGlobal('requestAnimationFrame', () => 0)
  const place = { x: 0, y: 0, width: 200, height: 200, zIndex: 1, kind: 'sticky', content: '', createdAt: 0, archived: false }
  const widgets = ['new', 'older'].map((id) => ({ ...place, id }) as unknown as Widget)
  useWidgetStore.setState({ widgets: widgets.slice(0, 1), activeWidgetId: 'new' })
  mountAfresh()
  expect(mountedWidgets()).toEqual(['new'])
  useWidgetStore.setState({ widgets })
  mountAfresh()
  expect(isLive('new')).toBe(true)
})
