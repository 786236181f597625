import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { FocusCluster, PaneSource } from '../../../../../shared/records/focus.ts'
import type { Widget } from '../../../../../shared/records/widget.ts'
import { answerCalls } from '../../../lib/api/fakeApi.ts'
import { useWidgetStore } from '../../../lib/stores/widgets.ts'
import { FocusDock, type FocusDockProps } from './FocusDock.tsx'
import { addPane, closePane, dockTiles, openFocus, showWidget, useFocusStore } from './focusStore.ts'
import { PaneDragProvider, usePaneDrag } from './paneDrag.tsx'

const widget = (id: string, title = id) => ({ id, taskId: 'desk', kind: 'note', title, content: '', color: null }) as Widget
const source = (widgetId: string): PaneSource => ({ type: 'widget', widgetId })
const widgets = ['a', 'b', 'c', 'd', 'e'].map((id) => widget(id, id.toUpperCase()))

let stored: FocusCluster[] = []
beforeEach(() => {
  stored = []
  let count = 0
  answerCalls({
    clusters: {
      list: () => stored,
      save(cluster) {
        const old = stored.find(({ id }) => id === cluster.id)
        count += old ? 0 : 1
        const next = { ...cluster, id: old?.id ?? `stored-${count}`, createdAt: 0, updatedAt: 0 }
        stored = old ? stored.map((one) => (one === old ? next : one)) : [...stored, next]
        return next
      },
      delete(id) {
        stored = stored.filter((one) => one.id !== id)
        return true
      },
    },
  })
  useWidgetStore.setState({ deskId: 'desk', widgets, activeWidgetId: 'a', focusedWidgetId: null })
})
afterEach(cleanup)

const names = () => stored.map(({ panes }) => panes.map((pane) => pane.source.type === 'widget' && pane.source.widgetId).join(''))

test('panes side by side are one stored group, found again at the next opening, and gone with its second last pane', async () => {
  await openFocus('desk', widgets)
  expect(useFocusStore.getState()).toMatchObject({ groupId: null, layout: { shape: 'single' } })
  addPane(source('b'))
  // Before the core has told the group's own id.
  addPane(source('c'))
  addPane(source('b'))
  await vi.waitFor(() => expect(names()).toEqual(['abc']))
  showWidget('e')
  expect(useFocusStore.getState().groupId).toBeNull()
  expect(useWidgetStore.getState().activeWidgetId).toBe('e')

  useWidgetStore.setState({ activeWidgetId: 'c' })
  await openFocus('desk', widgets)
  const { groups, groupId, layout } = useFocusStore.getState()
  expect([groupId, layout.shape, dockTiles(widgets, groups).loose.map(({ id }) => id)]).toEqual(['stored-1', 'left-2stack', ['d', 'e']])
  addPane(source('d'))
  // A fifth one takes the place of the pane it is dropped on.
  addPane(source('e'), 'Q1')
  await vi.waitFor(() => expect(names()).toEqual(['ebdc']))
  for (const { id } of useFocusStore.getState().layout.panes.slice(1)) closePane(id)
  await vi.waitFor(() => expect(names()).toEqual([]))
  expect(useFocusStore.getState()).toMatchObject({ groupId: null, groups: [], layout: { panes: [{ source: source('e') }] } })
})

const dropped = vi.fn()
function Ground() {
  const { active, label, setDropResolver } = usePaneDrag()
  setDropResolver((x, y, held) => dropped(held, x, y))
  return <output>{active ? label : 'none'}</output>
}
function show(more: Partial<FocusDockProps> = {}) {
  const calls = { onPick: vi.fn(), onPickChrome: vi.fn(), onOpenCluster: vi.fn(), onAddBeside: vi.fn() }
  const pane = (id: string) => ({ id, cell: id, source: source(id) })
  const group = { id: 'g', shape: 'left-2stack', panes: ['a', 'b', 'c'].map(pane), ratios: {}, activePaneId: 'a' } as const
  render(
    <PaneDragProvider>
      <FocusDock
        widgets={widgets}
        activeWidgetId="e"
        activeChromeTab={null}
        groups={[{ ...group, panes: [...group.panes] }]}
        activeGroupId={null}
        {...calls}
        {...more}
      />
      <Ground />
    </PaneDragProvider>,
  )
  return calls
}

test('the dock counts the widgets outside its groups and leads to each', () => {
  const { onPick, onOpenCluster, onPickChrome, onAddBeside } = show()
  expect(screen.getAllByRole('button').map((tile) => tile.getAttribute('aria-label'))).toEqual([
    'Open group of 3 — A + B +1',
    'D',
    'E',
    'Add',
    'AI Chat',
  ])
  expect(screen.getByText('2 / 2')).toBeTruthy()
  const tile = screen.getByRole('button', { name: 'D' })
  fireEvent.click(tile)
  fireEvent.click(tile, { shiftKey: true })
  fireEvent.click(screen.getByRole('button', { name: /^Open group/ }))
  fireEvent.click(screen.getByRole('button', { name: 'Add' }))
  expect([onPick.mock.calls, onAddBeside.mock.calls, onOpenCluster.mock.calls.length, onPickChrome.mock.calls]).toEqual([
    [['d']],
    [[source('d')]],
    1,
    [['add']],
  ])
})

test('a press that hardly moves is a click; one that moves is a drag and no click', () => {
  const { onPick } = show()
  const tile = screen.getByRole('button', { name: 'D' })
  const move = (type: 'pointerMove' | 'pointerUp', clientX: number) => fireEvent[type](window, { pointerId: 1, clientX, clientY: 0 })
  const press = () => fireEvent.pointerDown(tile, { pointerId: 1, button: 0, clientX: 0, clientY: 0 })
  press()
  move('pointerMove', 3)
  move('pointerUp', 3)
  fireEvent.click(tile)
  expect([onPick.mock.calls.length, dropped.mock.calls.length]).toEqual([1, 0])
  press()
  move('pointerMove', 40)
  expect(screen.getByText('D', { selector: 'output' })).toBeTruthy()
  act(() => void move('pointerUp', 60))
  fireEvent.click(tile)
  expect([onPick.mock.calls.length, dropped.mock.calls]).toEqual([1, [[source('d'), 60, 0]]])
  const below = screen.getByText('none')
  // A quick hand lets go before a move is heard, over something that keeps the pointer's events to itself.
  below.addEventListener('pointerup', (event) => event.stopPropagation())
  press()
  act(() => void fireEvent.pointerUp(below, { pointerId: 1, clientX: 80, clientY: 0 }))
  expect(dropped).toHaveBeenLastCalledWith(source('d'), 80, 0)
  expect(dropped).toHaveBeenCalledTimes(2)
})
