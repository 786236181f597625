import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { answerCalls } from '../../lib/api/fakeApi.ts'
import { useFilesPanelStore } from '../../lib/stores/filesPanel.ts'
import { defineScreen } from '../../lib/view/screen.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { findWidgetKind } from '../../lib/widgetKinds.ts'
import { unreadTip } from './NavTile.tsx'
import { SidebarDock } from './SidebarDock.tsx'
import { menuEntries, resolveWidgetMenuLists, widgetKindMenuHint } from './widgetMenu.ts'

const press = (name: string) => act(async () => void fireEvent.click(screen.getByRole('button', { name })))
const isOpen = (name: string) =>
  screen.getByRole('button', { name: new RegExp(`(Collapse|Expand) ${name}`) }).getAttribute('aria-expanded') === 'true'

// An area shows only when the window has a screen for it.
defineScreen('connected-app', async () => ({ default: () => null }))

beforeEach(async () => {
  localStorage.clear()
  answerCalls({ session: { getActiveOrg: () => 'personal' }, connectedApps: { list: () => [] } })
  await act(async () => void render(<SidebarDock collapsed={false} onToggle={() => {}} />))
})
afterEach(cleanup)

test('the head of an area leads somewhere and never closes it; a head that leads nowhere folds', async () => {
  await press('Desk')
  await press('Desk')
  expect([isOpen('Desk'), useViewStore.getState().view.kind]).toEqual([true, 'home'])
  await press('Collapse Desk')
  expect(isOpen('Desk')).toBe(false)
  await press('Connected apps')
  expect(isOpen('Connected apps')).toBe(true)
  await press('Connected apps')
  expect(isOpen('Connected apps')).toBe(false)
})

test('the Files tile is marked while the panel is open beside the work', async () => {
  useViewStore.getState().goHome()
  act(() => useFilesPanelStore.getState().openBeside())
  expect(screen.getByRole('button', { name: 'Files' }).getAttribute('aria-current')).toBe('page')
})

test('the place one comes to from elsewhere is brought into sight', async () => {
  const shown: string[] = []
  Element.prototype.scrollIntoView = function (this: Element) {
    shown.push(this.getAttribute('aria-label') ?? this.textContent ?? '')
  }
  act(() => useViewStore.getState().goCalendar())
  await expect.poll(() => shown.at(-1)).toBe('Calendar')
  act(() => useViewStore.getState().goFiles())
  await expect.poll(() => shown.at(-1)).toBe('Files')
  Reflect.deleteProperty(Element.prototype, 'scrollIntoView')
})

test('the edge moves by keys within its limits, and by hand without writing until it is let go', () => {
  const edge = screen.getByRole('separator', { name: 'Resize the workspace panel' })
  const width = () => edge.getAttribute('aria-valuenow')
  fireEvent.keyDown(edge, { key: 'ArrowLeft' })
  expect([width(), localStorage.getItem('zv.sidebar.width')]).toEqual(['244', '244'])
  fireEvent.pointerDown(edge, { button: 0, clientX: 244 })
  fireEvent.pointerMove(window, { clientX: 300 })
  expect([width(), localStorage.getItem('zv.sidebar.width')]).toEqual(['300', '244'])
  fireEvent.pointerMove(window, { clientX: 900 })
  fireEvent.pointerUp(window)
  expect([width(), localStorage.getItem('zv.sidebar.width')]).toEqual(['360', '360'])
})

test('a kind saved in both lists stays in the first, and new kinds come last', () => {
  const kinds = (list: { kind: string }[]) => list.map((entry) => entry.kind)
  const { main, other } = resolveWidgetMenuLists({ main: ['timer', 'gone', 'note'], other: ['note', 'sticky'] }, menuEntries)
  expect([kinds(main), kinds(other)[0], main.length + other.length]).toEqual([['timer', 'note'], 'sticky', menuEntries.length])
})

test.each([
  [1, 'messages', 'live', '1 unread message — signed in, checked just now'],
  [2, 'conversations', 'asleep', '2 conversations with unread when last seen — not being checked right now'],
  [3, 'unknown', 'signed-out', '3 unread when last seen — signed out, so this is not current'],
] as const)('%i %s while %s reads “%s”', (count, unit, liveness, text) => {
  expect(unreadTip(count, unit, liveness)).toBe(text)
})

test('each kind says what a press on it does', () => {
  const hint = (kind: string) => widgetKindMenuHint(findWidgetKind(kind) ?? { kind, hint: '' })
  expect(hint('timer')).toMatch(/\w\. Click for a new one in Files, or drag it onto a desk\.$/)
  expect(hint('agent')).toMatch(/\w\. Only works on a desk\.$/)
})
