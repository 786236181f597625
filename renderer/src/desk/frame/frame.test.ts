import { act, renderHook } from '@testing-library/react'
import { beforeEach, expect, test } from 'vitest'
import type { Widget, WidgetPatch } from '../../../../shared/records/widget.ts'
import { widgetFromWidgetFile } from '../../../../shared/widgetFiles.ts'
import { answerCalls } from '../../lib/api/fakeApi.ts'
import { useWidgetStore, widgetById } from '../../lib/stores/widgets.ts'
import { useUndoStore } from '../../lib/undo/undo.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { finishWidgetDrag, finishWidgetResize, sectionUnderPoint } from './dropWidget.ts'
import { growWidget, shrinkWidget } from './frameActions.ts'
import { addFrameElement } from './frameElements.ts'
import { setRenaming, useIsRenaming } from './frameState.ts'
import { splitHeaderActions } from './headerActions.ts'
import { dragFrame } from './moveWidgets.ts'
import { inReach, layoutPinZones } from './pinZones.ts'
import { placeOf } from './places.ts'
import { resized } from './resizeFrame.ts'
import { freedChildren } from './sectionActions.ts'

const file = { id: 'f', kind: 'note', title: '', titleSource: 'user', content: '', color: null, orgId: null, trashed: false } as const
const widget = (id: string, x: number, y: number, more: Partial<Widget> = {}): Widget => ({
  ...widgetFromWidgetFile({ ...file, createdAt: 1, updatedAt: 1 }, { width: 200, height: 200 }),
  id,
  taskId: 'desk',
  syncGroupId: null,
  x,
  y,
  ...more,
})
const section = (more: Partial<Widget> = {}) => widget('s', 1000, 0, { kind: 'section', ...more })
const show = (...widgets: Widget[]) => useWidgetStore.setState({ widgets, deskId: 'desk' })
const spot = (id: string) => {
  const { x, y, parentSectionId } = widgetById(id) as Widget
  return [x, y, parentSectionId]
}
const drop = (id: string, x: number, y: number) => finishWidgetDrag(widgetById(id) as Widget, { x, y })
const labels = () => useUndoStore.getState().past.map((entry) => entry.label)

beforeEach(() => {
  answerCalls({
    widgets: { update: (id: string, patch: WidgetPatch) => ({ ...(widgetById(id) as Widget), ...patch }) },
    snapshots: { create: () => ({ id: 's', taskId: 'desk', at: 0, label: '', widgetCount: 0 }) },
  })
  useUndoStore.getState().clear()
})

test('a dropped widget snaps and stays; what it covers slides aside, and one step undoes both', async () => {
  show(widget('a', 0, 0), widget('b', 400, 0), widget('touching', 400, 200))
  await drop('a', 303, 4)
  expect([spot('a'), spot('touching')]).toEqual([
    [300, 0, null],
    [400, 200, null],
  ])
  expect(widgetById('b')?.x).toBeGreaterThanOrEqual(500)
  expect(labels()).toEqual(['Move 2 work widgets'])
  await useUndoStore.getState().undo()
  expect([spot('a'), spot('b')]).toEqual([
    [0, 0, null],
    [400, 0, null],
  ])
})

test('a section that grows for a note sends off what it covers, not what only comes close', async () => {
  show(section({ x: 0, width: 740, height: 340 }), widget('close', 0, 360), widget('far', 2000, 0))
  await drop('far', 100, 100)
  expect(spot('far')[2]).toBe('s')
  expect(placeOf('s')?.height).toBeGreaterThan(340)
  expect(spot('close')).toEqual([0, 360, null])
})

test('a frame rests where it was dropped, also when a picture of the drag was still due', async () => {
  show(widget('a', 0, 0))
  const element = document.createElement('div')
  const forget = addFrameElement('a', element)
  const pointer = (type: string, clientX: number) => new PointerEvent(type, { pointerId: 1, clientX, clientY: 0 })
  dragFrame(pointer('pointerdown', 0), 'a')
  dispatchEvent(pointer('pointermove', 90))
  dispatchEvent(pointer('pointerup', 103))
  await new Promise(requestAnimationFrame)
  expect([element.style.left, element.style.translate, useWidgetStore.getState().dragOverride]).toEqual(['100px', '', null])

  // Whoever leaves the desk in the middle has not put it anywhere.
  dragFrame(pointer('pointerdown', 0), 'a')
  dispatchEvent(pointer('pointermove', 90))
  useViewStore.getState().goHome()
  dispatchEvent(pointer('pointerup', 300))
  await new Promise(requestAnimationFrame)
  expect([spot('a')[0], useWidgetStore.getState().dragOverride]).toEqual([100, null])
  forget()
})

test('notes put close together stay so when something else is dropped, unless they are in the way', async () => {
  show(widget('a', 0, 0), widget('b', 400, 0), widget('below b', 400, 200), widget('c', 900, 0), widget('over c', 920, 30))
  await drop('a', 0, 1000)
  expect(labels()).toEqual(['Move work widget'])
  await drop('a', 300, 0)
  expect([spot('below b'), spot('over c')]).toEqual([
    [400, 200, null],
    [920, 30, null],
  ])
  expect(spot('b')).toEqual([620, 0, null])
})

test('a widget joins the section it is dropped on, keeps its place there, and leaves it only well outside', async () => {
  show(widget('a', 0, 0), section())
  expect([sectionUnderPoint(1010, 10), sectionUnderPoint(990, 10)]).toEqual(['s', null])
  await drop('a', 1100, 100)
  expect(spot('a')).toEqual([52, 52, 's'])
  expect(placeOf('a')).toMatchObject({ x: 1100, y: 100, as: 'free' })
  await drop('a', 1048 - 20, 100)
  expect(spot('a')).toEqual([0, 52, 's'])
  await drop('a', 700, 100)
  expect(spot('a')).toEqual([700, 100, null])
})

test('in a section that decides the places nothing is written, and freeing its widgets keeps them where they were seen', async () => {
  const layout = section({ layout: 'grid' })
  show(layout, widget('a', 0, 0, { parentSectionId: 's' }), widget('b', 0, 0, { parentSectionId: 's' }))
  await drop('a', 1100, 60)
  expect([spot('a'), labels()]).toEqual([[0, 0, 's'], []])
  const freed = freedChildren(layout, useWidgetStore.getState().widgets)
  expect(freed.map(({ id, patch }) => [id, patch.x, patch.y])).toEqual(['a', 'b'].map((id) => [id, placeOf(id)?.x, placeOf(id)?.y]))
  expect(freed[0]?.patch.x).not.toBe(freed[1]?.patch.x)
})

test('a resized widget snaps, never gets too small, and makes way itself', async () => {
  show(widget('a', 0, 0), widget('b', 400, 0))
  expect(resized({ x: 0, y: 0, width: 200, height: 200 }, 'nw', 150, 10, { w: 180, h: 120 })).toEqual({
    x: 20,
    y: 10,
    width: 180,
    height: 190,
  })
  await finishWidgetResize(widgetById('a') as Widget, { x: 0, y: 0, width: 455, height: 203 })
  expect(widgetById('a')).toMatchObject({ width: 460, height: 200 })
  expect(spot('b')).toEqual([400, 0, null])
  expect(spot('a')).not.toEqual([0, 0, null])
})

test('growing stops at the largest size, shrinking at the least; neither touches what a section lays out', async () => {
  show(
    widget('a', 0, 0, { width: 4000, height: 3000 }),
    widget('b', 9000, 0, { width: 180, height: 120 }),
    section(),
    widget('c', 0, 0, { parentSectionId: 's' }),
  )
  await growWidget('a')
  await shrinkWidget('b')
  await growWidget('c')
  expect(widgetById('a')).toMatchObject({ width: 4800, height: 3200 })
  expect([widgetById('c')?.width, labels()]).toEqual([200, ['Resize work widget']])
})

test('pinned widgets stand in rows from their corner, the oldest in it, without gaps for parked ones', () => {
  const pin = (id: string, createdAt: number, more: Partial<Widget> = {}) =>
    widget(id, 0, 0, { pinned: true, pinnedZone: 'tr', createdAt, ...more })
  const zones = layoutPinZones(
    [pin('young', 3), pin('parked', 2, { archived: true }), pin('old', 1), pin('free', 0, { pinnedZone: null })],
    { width: 1000, height: 800 },
    { left: 0, right: 0, top: 0, bottom: 0 },
  )
  expect(Object.fromEntries(Array.from(zones, ([id, { x, y }]) => [id, [x, y]]))).toEqual({ old: [788, 12], young: [576, 12] })
})

test('a pinned widget that was dropped beyond the window, or pinned in a larger one, can still be taken hold of', () => {
  const layer = { width: 1000, height: 800 }
  const place = (x: number, y: number) => {
    const rect = inReach({ x, y, width: 240, height: 160 }, layer, 260)
    return [rect.x, rect.y]
  }
  expect([place(300, 200), place(-400, -90), place(4000, 3000)]).toEqual([
    [300, 200],
    [100, 0],
    [920, 760],
  ])
})

test('buttons that find no room wait in the menu, in their usual order', () => {
  const all = ['remove', 'expand', 'rename', 'pin'] as const
  expect(splitHeaderActions(all, null).overflow).toEqual([])
  expect(splitHeaderActions(all, 72)).toEqual({ visible: ['pin', 'expand'], overflow: ['rename', 'remove'] })
})

test('a name that was being typed when its desk was left is not open on coming back', () => {
  const left = renderHook(() => useIsRenaming('a'))
  act(() => setRenaming('a'))
  expect(left.result.current).toBe(true)
  const forget = addFrameElement('a', document.createElement('div'))
  left.unmount()
  const alive = renderHook(() => useIsRenaming('a'))
  // The body has only come alive, with another field for the name.
  expect(alive.result.current).toBe(true)
  forget()
  alive.unmount()
  expect(renderHook(() => useIsRenaming('a')).result.current).toBe(false)
})
