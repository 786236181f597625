import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { closeCommandPalette, openCommandPalette } from '../services/commandPalette.ts'
import { followPresses } from '../writingOn.ts'
import { ContextMenuPopup } from './ContextMenuPopup.tsx'
import { type ContextMenuItem, composeMenuGroups, type MenuAction } from './items.ts'
import OpenedMenu from './OpenedMenu.tsx'
import { openMenu, useOpenMenu } from './openMenu.ts'
import { placeMenu, placeSubmenu } from './placeMenu.ts'

const rows = (name: string, count: number): MenuAction[] => Array.from({ length: count }, (_, k) => ({ label: `${name} ${k + 1}` }))
const labels = (items: readonly ContextMenuItem[]) => items.map((item) => (item.separator ? '-' : item.label))

test('long menus fold their last object rows, never the first', () => {
  const long = composeMenuGroups({ object: rows('object', 10), clipboard: rows('clip', 6), destructive: rows('remove', 1) })
  expect(labels(long)).toEqual([...labels(rows('object', 6)), '-', ...labels(rows('clip', 6)), '-', 'More actions', '-', 'remove 1'])
  const more = long.find((item) => !item.separator && item.children) as MenuAction
  expect(labels(more.children ?? [])).toEqual(['object 7', 'object 8', 'object 9', 'object 10'])
  expect(long.at(-1)).toMatchObject({ danger: true })
  expect(labels(composeMenuGroups({ object: rows('object', 2), arrange: rows('arrange', 30) })).slice(0, 2)).toEqual(['object 1', '-'])
  expect(composeMenuGroups({ ombrix: rows('ask', 1), more: [] })).toEqual([{ label: 'ask 1' }])
})

test('a menu stays inside the window and clear of what floats there', () => {
  const room = { width: 1000, height: 700 }
  const size = { width: 200, height: 300 }
  expect(placeMenu({ x: 990, y: 690 }, size, room, [])).toEqual({ left: 792, top: 392 })
  const pill = { left: 150, top: 100, width: 100, height: 40 }
  expect(placeMenu({ x: 200, y: 120 }, size, room, [pill])).toEqual({ left: 200, top: 148 })
  // Nowhere to go: it stays where it was asked for.
  expect(placeMenu({ x: 200, y: 120 }, size, room, [{ left: 0, top: 0, ...room }])).toEqual({ left: 200, top: 120 })
  expect(placeSubmenu({ left: 700, top: 2, width: 210, height: 28 }, { width: 210, height: 90 }, room)).toEqual({ left: 492, top: 8 })
})

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

function open(items: readonly ContextMenuItem[]) {
  const onClose = vi.fn()
  const shown = render(
    <>
      <input aria-label="before" />
      <p>outside</p>
    </>,
  )
  const field = screen.getByLabelText('before')
  field.focus()
  const tree = (menu: boolean) => (
    <>
      <input aria-label="before" />
      <p>outside</p>
      {menu && <ContextMenuPopup x={10} y={10} items={items} onClose={onClose} />}
    </>
  )
  shown.rerender(tree(true))
  onClose.mockImplementation(() => shown.rerender(tree(false)))
  const key = (...keys: string[]) => {
    for (const name of keys) fireEvent.keyDown(document.activeElement ?? document.body, { key: name })
  }
  const active = () => document.getElementById(document.activeElement?.getAttribute('aria-activedescendant') ?? '')?.textContent
  return { onClose, field, key, active }
}

test('the keys reach every row that can be used, and the focus comes back', () => {
  const ran: string[] = []
  const row = (label: string, more: Partial<MenuAction> = {}): MenuAction => ({ label, onClick: () => ran.push(label), ...more })
  const menu = open([
    row('Delete'),
    row('Off', { disabled: true }),
    { separator: true },
    row('More', { children: [row('Inner')] }),
    row('Duplicate'),
  ])
  menu.key('ArrowDown', 'ArrowDown')
  expect(menu.active()).toContain('More')
  menu.key('ArrowDown', 'ArrowDown')
  expect(menu.active()).toContain('Delete')
  menu.key('d', 'u')
  expect(menu.active()).toContain('Duplicate')
  vi.advanceTimersByTime(700)
  menu.key('m', 'ArrowRight')
  menu.key('ArrowDown')
  expect(menu.active()).toContain('Inner')
  menu.key('ArrowLeft')
  expect(menu.active()).toContain('More')
  menu.key('ArrowRight')
  menu.key('End')
  menu.key('Enter')
  expect(ran).toEqual(['Inner'])
  expect(menu.onClose).toHaveBeenCalledOnce()
  expect(document.activeElement).toBe(menu.field)
})

test('a letter beside a row leads there, and more letters to a name', () => {
  const menu = open([{ label: 'Tasks' }, { label: 'Table', shortcut: 'T' }, { label: 'Timer', shortcut: 'I' }])
  menu.key('t')
  expect(menu.active()).toContain('Table')
  menu.key('a')
  expect(menu.active()).toContain('Tasks')
  vi.advanceTimersByTime(700)
  menu.key('i')
  expect(menu.active()).toContain('Timer')
})

test('a press outside closes it, but not the one that opened it, nor one of the right button', () => {
  const menu = open([{ label: 'Off', disabled: true }, { separator: true }])
  const outside = screen.getByText('outside')
  menu.key('ArrowDown')
  expect(menu.active()).toBeUndefined()
  fireEvent.pointerDown(outside, { button: 0 })
  act(() => void vi.advanceTimersByTime(60))
  fireEvent.pointerDown(outside, { button: 2 })
  fireEvent.pointerDown(screen.getByText('Off'), { button: 0 })
  expect(menu.onClose).not.toHaveBeenCalled()
  fireEvent.pointerDown(outside, { button: 0 })
  expect(menu.onClose).toHaveBeenCalledOnce()
})

test.each([
  ['writes', (field: HTMLElement) => fireEvent.keyDown(field, { key: 'r' })],
  // Its field opens by that press, and was not what was pressed.
  ['has pressed something', () => fireEvent.pointerDown(screen.getByText('shape'))],
])('one whose code comes late leaves the keyboard to whoever %s by then', (_what, goOn) => {
  const stop = followPresses()
  render(
    <>
      <p>shape</p>
      <input aria-label="text" />
    </>,
  )
  const field = screen.getByLabelText('text')
  fireEvent.pointerDown(document.body)
  openMenu(document.body, rows('row', 2), { refocus: () => field.blur() })
  field.focus()
  goOn(field)
  render(<OpenedMenu />)
  expect(document.activeElement).toBe(field)
  expect(useOpenMenu.getState().menu).toBeNull()
  stop()
})

test('the palette puts an open menu away', () => {
  const { onClose } = open(rows('row', 2))
  act(openCommandPalette)
  expect(onClose).toHaveBeenCalled()
  act(closeCommandPalette)
})

test('a further menu waits for the pointer to come back', () => {
  open([{ label: 'More', children: [{ label: 'Inner' }] }, { label: 'Other' }])
  const inner = () => screen.queryByText('Inner')
  const row = screen.getByText('More')
  // The menu may have come or scrolled under a resting pointer.
  fireEvent.pointerEnter(row)
  expect(inner()).toBeNull()
  fireEvent.pointerMove(row)
  expect(inner()).not.toBeNull()
  fireEvent.pointerLeave(row)
  act(() => void vi.advanceTimersByTime(100))
  fireEvent.pointerEnter(inner() as Element)
  act(() => void vi.advanceTimersByTime(500))
  expect(inner()).not.toBeNull()
  fireEvent.pointerLeave(inner() as Element)
  act(() => void vi.advanceTimersByTime(150))
  expect(inner()).toBeNull()
})

test('whoever rests in the third menu keeps the ones before it', () => {
  open([{ label: 'More', children: [{ label: 'Inner', children: [{ label: 'Deep' }] }] }])
  const go = (from: string, to: string) => {
    fireEvent.pointerOut(screen.getByText(from), { relatedTarget: screen.getByText(to) })
    fireEvent.pointerMove(screen.getByText(to))
    act(() => void vi.advanceTimersByTime(500))
  }
  go('outside', 'More')
  go('More', 'Inner')
  go('Inner', 'Deep')
  expect(screen.queryByText('Deep')).not.toBeNull()
  go('Deep', 'Inner')
  expect(screen.queryByText('Deep')).not.toBeNull()
  go('Deep', 'outside')
  expect(screen.queryByText('Inner')).toBeNull()
})
