import { beforeEach, expect, test } from 'vitest'
import { useUndoStore } from '../../lib/undo/undo.ts'
import type { HomeSize, HomeWidgetSlot } from '../types.ts'
import { HOME_WIDGETS, homeWidgetDef } from './catalogue.ts'
import { addSlot, commitMoved, homeSlots, openLayout, removeSlot, setSlotConfig, setSlotSize, showLayout, swapSlot } from './layoutStore.ts'
import { homeCellAt, homeInsertIndex, packHomeGrid } from './packing.ts'
import { loadHomeLayout } from './storedLayout.ts'

beforeEach(() => localStorage.clear())
const slots = (sizes: string) => sizes.split(' ').map((size, index) => ({ key: String(index), size: size as HomeSize }))

test.each<[string, number, string]>([
  ['lg sm sm sm', 4, '0,0 0,4 2,4 0,6'],
  ['icon icon icon icon icon', 4, '0,0 0,1 1,0 1,1 2,0'],
  ['md sm', 2, '0,0 0,2'],
  ['md lg sm', 6, '0,0 0,2 4,0'],
])('%s in %i columns', (sizes, cols, cells) => {
  const places = packHomeGrid(slots(sizes), cols)
  expect([...places.values()].map(({ col, row }) => `${col},${row}`).join(' ')).toBe(cells)
})

test('no two cards overlap, whatever their order', () => {
  const sizes = ['icon', 'lg', 'sm', 'stack', 'md'] as const
  for (let seed = 1; seed < 40; seed++) {
    const list = Array.from({ length: 30 }, (_, index) => ({ key: String(index), size: sizes[(index * seed + (index >> 1)) % 5] ?? 'sm' }))
    const taken = new Set<string>()
    for (const [key, { col, row }] of packHomeGrid(list, 12)) {
      const size = list[Number(key)]?.size ?? 'sm'
      const [w, h] = { icon: [1, 1], sm: [2, 2], md: [4, 2], lg: [4, 4], stack: [2, 4] }[size] as [number, number]
      for (let x = col; x < col + w; x++)
        for (let y = row; y < row + h; y++) {
          expect(x < 12 && !taken.has(`${x},${y}`)).toBe(true)
          taken.add(`${x},${y}`)
        }
    }
  }
})

test('a point of the window leads to a cell and to a place in the list', () => {
  const geometry = { originX: 100, originY: 50, cellW: 76, cellH: 76, gap: 12, cols: 12 }
  expect([homeCellAt(0, 0, geometry), homeCellAt(5000, 240, geometry)]).toEqual([
    { col: 0, row: 0 },
    { col: 11, row: 2 },
  ])
  const others = slots('md md md')
  const at = (x: number) => homeInsertIndex(others, { key: 'held', size: 'md' }, x, 120, geometry)
  expect([at(150), at(600), at(1100)]).toEqual([0, 1, 2])
})

const ids = (list: readonly HomeWidgetSlot[]) => list.map(({ widget, size }) => `${widget}:${size}`).join(' ')
test.each<[string, Record<string, unknown>, string]>([
  [
    'keeps what it knows and drops the rest',
    {
      'ombrix.home.home': {
        widgets: [
          { key: 'a', widget: 'pulse', size: 'icon' },
          { key: 'a', widget: 'agenda', size: 'lg' },
          { key: 'b', widget: 'no-such-card', size: 'lg' },
          null,
          { key: 'c', widget: 'shortcuts', size: 'lg' },
        ],
      },
    },
    'pulse:md shortcuts:lg',
  ],
  [
    'takes over the columns',
    {
      'ombrix.home.columns': {
        main: [{ key: 'a', widget: 'agenda' }],
        rail: [
          { key: 'a', widget: 'pulse' },
          { key: 'b', widget: 'focus-timer' },
        ],
      },
    },
    'agenda:lg focus-timer:sm',
  ],
  ['takes over the ids', { 'ombrix.home.ids': { main: ['agenda', 'agenda'], rail: ['new-desk'] } }, 'agenda:lg new-desk:icon'],
  ['an emptied one with older columns', { 'ombrix.home.home': { widgets: [] }, 'ombrix.home.ids': { rail: ['pulse'] } }, 'pulse:md'],
])('a stored dashboard: %s', (_, stored, expected) => {
  for (const [key, value] of Object.entries(stored)) localStorage.setItem(key, JSON.stringify(value))
  expect(ids(loadHomeLayout('home'))).toBe(expected)
})

test('a damaged dashboard begins anew, also beside an older one', () => {
  const fresh = ids(loadHomeLayout('home'))
  localStorage.setItem('ombrix.home.ids', JSON.stringify({ main: ['pulse'] }))
  for (const text of ['null', '{"wid']) {
    localStorage.setItem('ombrix.home.home', text)
    expect(ids(loadHomeLayout('home'))).toBe(fresh)
  }
})

test('every card has its default among its sizes, and an unknown one is the first', () => {
  expect(HOME_WIDGETS.filter(({ sizes, defaultSize }) => !sizes.includes(defaultSize))).toEqual([])
  expect(homeWidgetDef('gone')).toBe(HOME_WIDGETS[0])
})

test('what the user sets up is stored at once, and a removed card comes back whole', async () => {
  openLayout('home')
  const key = addSlot('home', 'shortcuts', 'lg', { title: 'Daily' })
  const find = () => loadHomeLayout('home').find((slot) => slot.key === key)
  setSlotConfig('home', key, { title: 'Every day' })
  expect(find()).toMatchObject({ size: 'lg', config: { title: 'Every day' } })
  removeSlot('home', key)
  setSlotConfig('home', key, { title: 'late answer' })
  expect(find()).toBeUndefined()
  await useUndoStore.getState().undo()
  expect(find()).toMatchObject({ config: { title: 'Every day' } })
  swapSlot('home', key, 'focus-timer')
  expect(find()).toEqual({ key, widget: 'focus-timer', size: 'sm' })
})

test('each change of the cards is a step of its own, and takes back nothing that was set meanwhile', async () => {
  openLayout('home')
  const { undo, redo } = useUndoStore.getState()
  const [first] = homeSlots('home')
  removeSlot('home', first?.key ?? '')
  const key = addSlot('home', 'shortcuts', 'lg')
  setSlotSize('home', key, 'md')
  setSlotConfig('home', key, { title: 'Daily' })
  const slot = () => homeSlots('home').find((one) => one.key === key)
  await undo()
  expect(slot()).toMatchObject({ size: 'lg', config: { title: 'Daily' } })
  await undo()
  expect([slot(), homeSlots('home').includes(first as never)]).toEqual([undefined, false])
  await redo()
  expect(slot()).toMatchObject({ size: 'lg', config: { title: 'Daily' } })
})

test('a moved card can be moved back', async () => {
  openLayout('home')
  const before = homeSlots('home')
  showLayout('home', before.toReversed())
  expect(loadHomeLayout('home')).toEqual(before)
  commitMoved('home', before)
  expect(loadHomeLayout('home')).toEqual(before.toReversed())
  await useUndoStore.getState().undo()
  expect(homeSlots('home')).toEqual(before)
})
