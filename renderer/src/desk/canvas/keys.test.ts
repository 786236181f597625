import { fireEvent } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Widget } from '../../../../shared/records/widget.ts'
import { answerCalls, type FakeCore } from '../../lib/api/fakeApi.ts'
import { viewportCentre } from '../../lib/deskGeometry/view.ts'
import { forgetKeys, keepKeys } from '../../lib/earlyKeys.ts'
import { showOnDesk } from '../../lib/services/showOnDesk.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { recordUndo } from '../../lib/undo/undo.ts'
import { undoByKey } from '../../lib/undo/undoByKey.start.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { findWidgetKind, type WidgetKindEntry } from '../../lib/widgetKinds.ts'
import { addFrameElement } from '../frame/frameElements.ts'
import { addToShownDesk } from '../index.ts'
import { useDeskViewModeStore } from '../stores/viewMode.ts'
import { listenToKeys } from './keys.ts'
import { viewport, watchSurface } from './surface.ts'

let core: FakeCore
let stop = () => {}
beforeEach(() => {
  core = answerCalls({ widgets: { create: (draft) => ({ id: 'new', createdAt: 0, ...draft }) as Widget } })
  useNodeStore.setState({ activeTaskId: 'desk' })
  document.body.innerHTML =
    '<button>Tab</button><div data-widget-id="w"><div data-widget-body><textarea></textarea><input type="checkbox" /></div></div>'
  stop = listenToKeys()
})
afterEach(async () => {
  // No key of the next test is for a widget of this one.
  fireEvent.pointerDown(document.body)
  vi.useRealTimers()
  // The last of them are given on with the next pictures.
  for (let pictures = 0; pictures < 3; pictures++) await new Promise(requestAnimationFrame)
  stop()
  useNodeStore.setState({ activeTaskId: null })
  useWidgetStore.setState({ activeWidgetId: null })
})
const find = (selector: string) => document.querySelector(selector) as HTMLElement
const type = (...keys: string[]) => {
  for (const key of keys) fireEvent.keyDown(document.activeElement ?? document.body, { key })
}
const added = () => core.argsOf('widgets:create').map(([draft]) => (draft as Widget).kind)

test('the rest of a sentence whose field has gone adds nothing; a letter after a pause or a press does', async () => {
  find('textarea').focus()
  type('b', 'o', 'x')
  find('textarea').remove()
  type('o', 'n', ' ', 't', 'w', 'o', 's', 'Delete')
  expect(added()).toEqual([])
  fireEvent.pointerDown(document.body)
  type('s')
  await expect.poll(added).toEqual(['sticky'])
})

test('a sentence that was left for another desk by the palette goes on nowhere', async () => {
  find('textarea').focus()
  type('b', 'o')
  document.body.insertAdjacentHTML('beforeend', '<div role="dialog"><input id="palette" /></div>')
  find('#palette').focus()
  type('n', 'e', 'w', 'Enter')
  find('[role=dialog]').remove()
  type('s')
  expect(added()).toEqual([])
  useNodeStore.setState({ activeTaskId: 'other' })
  type('s')
  await expect.poll(added).toEqual(['sticky'])
})

test('at a button that the Tab key has led to a letter is none for the desk; at one that was pressed it is', async () => {
  type('Tab')
  find('button').focus()
  type('n')
  expect(added()).toEqual([])
  fireEvent.pointerDown(find('button'))
  type('n')
  await expect.poll(added).toEqual(['note'])
})

test('a menu or a box to tick leaves the keyboard in the text of its own widget, and takes it from any other', () => {
  find('[data-widget-id]').insertAdjacentHTML('beforeend', '<button id="more" aria-haspopup="menu">More</button>')
  const pressTakesFocus = () => fireEvent.mouseDown(find('#more'))
  expect(pressTakesFocus()).toBe(true)
  find('textarea').focus()
  expect(pressTakesFocus()).toBe(false)
  expect(fireEvent.mouseDown(find('[type=checkbox]'))).toBe(false)
  document.body.insertAdjacentHTML('beforeend', '<input id="other" />')
  find('#other').focus()
  expect(pressTakesFocus()).toBe(true)
})

test.each(['textarea', '[type=checkbox]'])(
  'Escape comes out of a widget (%s), which stays the active one, and then turns away from it',
  (field) => {
    useWidgetStore.setState({ activeWidgetId: 'w' })
    find(field).focus()
    type('Escape')
    expect([document.activeElement, useWidgetStore.getState().activeWidgetId]).toEqual([document.body, 'w'])
    type('Escape')
    expect(useWidgetStore.getState().activeWidgetId).toBeNull()
  },
)

test('while one widget covers the desk, the arrow keys bring the next one in its place', async () => {
  const place = { kind: 'sticky', title: '', content: '', width: 100, height: 100, createdAt: 0 }
  const widgets = ['a', 'b', 'c'].map((id, at) => ({ id, x: at * 200, y: 0, ...place })) as Widget[]
  useWidgetStore.setState({ widgets, focusedWidgetId: 'a' })
  const shown = (key: string) => {
    type(key)
    return useWidgetStore.getState().focusedWidgetId
  }
  expect([shown('ArrowRight'), shown('ArrowLeft'), shown('ArrowLeft')]).toEqual(['b', 'a', 'c'])
  // Behind it nothing is added, and nothing removed.
  type('n', 'Delete')
  await new Promise((done) => setTimeout(done, 50))
  expect([added(), core.argsOf('widgets:delete')]).toEqual([[], []])
  useWidgetStore.setState({ widgets: [], focusedWidgetId: null })
})

test('each widget is one stop of the Tab key, in reading order, and behind the last one the window goes on', async () => {
  const user = userEvent.setup()
  const place = { kind: 'sticky', title: '', content: '', width: 100, height: 100, createdAt: 0 }
  const widgets = [
    { id: 'below', x: 0, y: 500, ...place },
    { id: 'right', x: 300, y: 0, ...place },
    { id: 'left', x: 0, y: 0, ...place },
  ] as Widget[]
  useWidgetStore.setState({ widgets })
  const frames = widgets.map(({ id }) => `<div data-widget-id="${id}"><button>Red</button><button>Blue</button></div>`)
  document.body.innerHTML = `<button>before</button><div data-canvas-world>${frames.join('')}</div><button>after</button>`
  const forget = widgets.map(({ id }) => addFrameElement(id, find(`[data-widget-id=${id}]`)))
  const seen: (string | null | undefined)[] = []
  for (let count = 0; count < 5; count++) {
    await user.tab()
    seen.push((document.activeElement as HTMLElement).dataset.widgetId ?? document.activeElement?.textContent)
  }
  await user.tab({ shift: true })
  seen.push((document.activeElement as HTMLElement).dataset.widgetId)
  for (const end of forget) end()
  expect(seen).toEqual(['before', 'left', 'right', 'below', 'after', 'below'])
})

test('the Tab key between two cells that are typed before their sheet is there leads to no other widget', () => {
  const place = { kind: 'sheet', title: '', content: '', y: 0, width: 100, height: 100, createdAt: 0 }
  const widgets = [
    { id: 'new', x: 0, ...place },
    { id: 'next', x: 300, ...place },
  ] as Widget[]
  useWidgetStore.setState({ widgets, activeWidgetId: 'new' })
  document.body.innerHTML = '<div data-canvas-world></div>'
  find('[data-canvas-world]').checkVisibility = () => true
  const early = keepKeys()
  type('a', 'Tab', 'b')
  expect([early.keys.map(({ key }) => key), useWidgetStore.getState().activeWidgetId]).toEqual([['a', 'Tab', 'b'], 'new'])
  forgetKeys(early)
  type('Tab')
  expect(useWidgetStore.getState().activeWidgetId).toBe('next')
  useWidgetStore.setState({ widgets: [] })
})

test('a list that the Tab key closes gives the keyboard back to its widget, and no other widget takes it', () => {
  document.body.innerHTML =
    '<div data-canvas-world><p data-widget-id="w"></p><div data-widget-id="table"><input /></div></div><button>Row of a list</button>'
  useWidgetStore.setState({ widgets: ['w', 'table'].map((id, y) => ({ id, x: 0, y, width: 9, height: 9 }) as Widget) })
  find('button').addEventListener('keydown', () => find('input').focus())
  find('button').focus()
  type('Tab')
  expect(document.activeElement).toBe(find('input'))
  expect(useWidgetStore.getState().activeWidgetId).toBeNull()
  useWidgetStore.setState({ widgets: [] })
})

test('what is typed after adding something without a text does not go into the widget written in before', async () => {
  core.answer({ snapshots: { create: () => null as never } })
  useViewStore.getState().goTask('desk')
  find('textarea').focus()
  await addToShownDesk(findWidgetKind('field') as WidgetKindEntry)
  expect([added(), document.activeElement]).toEqual([['field'], document.body])
})

test.each(['canvas', 'list'] as const)(
  'what is typed right after adding goes into the new widget, whatever had the keyboard (%s)',
  async (mode) => {
    core = answerCalls({
      widgets: { create: (draft) => ({ id: mode, createdAt: 0, ...draft }) as Widget },
      snapshots: { create: () => null as never },
    })
    useDeskViewModeStore.getState().set('desk', mode)
    useViewStore.getState().goTask('desk')
    document.execCommand = (_command, _ui, text = '') => {
      ;(document.activeElement as HTMLTextAreaElement).value += text
      return true
    }
    find('textarea').focus()
    const adding = addToShownDesk(findWidgetKind('sticky') as WidgetKindEntry)
    type('s', 'i')
    await adding
    type('g', 'n')
    expect(useWidgetStore.getState().focusedWidgetId).toBe(mode === 'list' ? mode : null)
    document.body.insertAdjacentHTML('beforeend', `<div data-widget-id="${mode}"><textarea id="new"></textarea></div>`)
    await expect.poll(() => (find('#new') as HTMLTextAreaElement).value).toBe('sign')
    expect([added(), (find('textarea') as HTMLTextAreaElement).value]).toEqual([['sticky'], ''])
    useWidgetStore.setState({ focusedWidgetId: null })
  },
)

test('after adding a shape a word is its label, and a letter alone is a command', async () => {
  core = answerCalls({ widgets: { create: (draft) => ({ id: 'shape', createdAt: 0, ...draft }) as Widget } })
  useDeskViewModeStore.getState().set('desk', 'canvas')
  document.execCommand = (_command, _ui, text = '') => {
    ;(document.activeElement as HTMLTextAreaElement).value += text
    return true
  }
  document.body.innerHTML = '<div data-widget-id="shape"><div data-widget-body><button data-opens-text>+ label</button></div></div>'
  const frame = find('[data-widget-id]')
  const forget = addFrameElement('shape', frame)
  find('button').onclick = () => {
    frame.insertAdjacentHTML('beforeend', '<input type="text" />')
    find('input').focus()
  }
  type('g')
  await expect.poll(added).toEqual(['shape'])
  type('s', 'o', 'r', 't')
  await expect.poll(() => frame.querySelector('input')?.value).toBe('sort')
  find('input').blur()
  fireEvent.pointerDown(document.body)
  type('g')
  await expect.poll(added).toEqual(['shape', 'shape'])
  type('s')
  await expect.poll(added).toEqual(['shape', 'shape', 'sticky'])
  forget()
})

test('Undo in a new field that nothing was typed in takes back the step before', async () => {
  const undone: string[] = []
  const stopTyping = undoByKey()
  const record = (label: string) =>
    recordUndo({ label, undo: async () => undone.push(label), redo: async () => undone.push(`${label} again`) })
  record('one')
  record('two')
  const undo = () => fireEvent.keyDown(find('textarea'), { key: 'z', ctrlKey: true })
  find('textarea').focus()
  undo()
  await expect.poll(() => undone).toEqual(['two'])
  fireEvent.input(find('textarea'), { target: { value: 'Clay' } })
  undo()
  expect(undone).toEqual(['two'])
  // A message that was sent is no step; a line of a list is.
  Object.assign(find('textarea'), { value: '' })
  undo()
  expect(undone).toEqual(['two'])
  record('line')
  undo()
  await expect.poll(() => undone).toEqual(['two', 'line'])
  // A first name that nobody typed.
  find('textarea').outerHTML = '<input type="text" value="New idea" />'
  fireEvent.keyDown(find('input[type=text]'), { key: 'z', ctrlKey: true, shiftKey: true })
  await expect.poll(() => undone).toEqual(['two', 'line', 'line again'])
  stopTyping()
})

test('a smaller desk is drawn together around the middle of what is seen', () => {
  const canvas = document.createElement('div')
  canvas.getBoundingClientRect = () => new DOMRect(100, 0, 1000, 600)
  const forget = watchSurface(canvas, () => {})
  useWidgetStore.setState({ zoom: 1, panX: -1500, panY: -700, dockInset: 0 })
  const middle = () => viewportCentre(useWidgetStore.getState(), viewport())
  const before = middle()
  for (let step = 0; step < 5; step++) fireEvent.keyDown(document.body, { key: '[', ctrlKey: true })
  expect(useWidgetStore.getState().zoom).toBe(0.5)
  expect(middle().x).toBeCloseTo(before.x)
  expect(middle().y).toBeCloseTo(before.y)
  forget()
  useWidgetStore.getState().resetView()
})

test('whoever was led to a text, also while writing in another, and types a word goes on in it; a letter alone adds a widget', async () => {
  const frame = find('[data-widget-id]')
  frame.dataset.widgetKind = 'note'
  const forget = addFrameElement('w', frame)
  useWidgetStore.setState({ layoutHydratedFor: 'desk', widgets: [{ id: 'w', kind: 'note' } as Widget] })
  const field = find('textarea') as HTMLTextAreaElement
  document.execCommand = (_command, _ui, text = '') => {
    field.value += text
    return true
  }
  field.value = 'Call Ann'
  const lead = async () => {
    showOnDesk('desk', 'w')
    await expect.poll(() => useWidgetStore.getState().activeWidgetId).toBe('w')
  }
  document.body.insertAdjacentHTML('beforeend', '<div data-widget-id="other"><textarea id="other"></textarea></div>')
  find('#other').focus()
  type('b', 'o')
  await lead()
  type(' ', 'Shift', 'S', 'o')
  await expect.poll(() => field.value).toBe('Call Ann So')
  expect(added()).toEqual([])
  field.blur()
  fireEvent.pointerDown(document.body)
  await lead()
  type('s')
  await expect.poll(added).toEqual(['sticky'])
  forget()
})

test('a word whose first letter means nothing adds no widget with the next ones', async () => {
  type('z', 'e', 'b', 'r', 'a')
  expect(added()).toEqual([])
  await new Promise((done) => setTimeout(done, 750))
  type('s')
  await expect.poll(added).toEqual(['sticky'])
})

test('words marked in one widget do not keep the keys from another that is chosen', () => {
  find('[data-widget-id]').insertAdjacentHTML('beforeend', '<p>Glazing</p>')
  getSelection()?.selectAllChildren(find('p'))
  const widgets = ['w', 'other'].map((id) => ({ id, kind: 'note', title: '', content: '' }) as Widget)
  useWidgetStore.setState({ widgets })
  const isTaken = (id: string) => {
    useWidgetStore.setState({ activeWidgetId: id })
    return !fireEvent.keyDown(document.body, { key: 'c', ctrlKey: true })
  }
  expect([isTaken('w'), isTaken('other')]).toEqual([false, true])
  // Those of a panel beside the desk always do.
  document.body.insertAdjacentHTML('beforeend', '<aside>Answer</aside>')
  getSelection()?.selectAllChildren(find('aside'))
  useWidgetStore.setState({ selectedIds: ['w', 'other'] })
  expect(isTaken('other')).toBe(false)
  find('aside').remove()
  getSelection()?.removeAllRanges()
})
