import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { answerCalls } from '../../lib/api/fakeApi.ts'
import { useConnectedAppStore } from '../../lib/stores/connectedApps.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useOrgStore } from '../../lib/stores/organisations.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import type { View } from '../../lib/view/views.ts'
import { type OpenTrayEntry, readEntries, useOpenTrayStore, withVisit } from './openTray.ts'
import { shareRoom, Tray } from './Tray.tsx'
import { rememberVisits } from './tray.early.ts'
import { shownTrayKey, trayKeyOf } from './trayKeys.ts'

beforeEach(() => {
  localStorage.clear()
  useOpenTrayStore.getState().clear()
})
afterEach(cleanup)

test.each<[View, string | null]>([
  [{ kind: 'task', taskId: 'a' }, 'task:a'],
  [{ kind: 'document', documentId: 'd' }, 'document:d'],
  [{ kind: 'office', app: 'docs', doc: 'd' }, 'document:d'],
  [{ kind: 'office', app: 'mail' }, 'mail'],
  [{ kind: 'mail', openUid: '7' }, 'mail'],
  [{ kind: 'office', app: 'calendar' }, 'office:calendar'],
  [{ kind: 'office' }, null],
  [{ kind: 'ombridesk', app: 'home' }, null],
  [{ kind: 'ombridesk', app: 'desk' }, null],
  [{ kind: 'ombridesk', app: 'plans' }, 'ombridesk:plans'],
  [{ kind: 'desks' }, null],
  [{ kind: 'desks', roomId: 'r' }, 'room:r'],
  [{ kind: 'calendar' }, null],
])('%o is remembered as %s', (view, key) => {
  expect(trayKeyOf(view)).toBe(key)
})

test('an application that leads on to a screen of its own keeps its tab marked', () => {
  expect([shownTrayKey({ kind: 'calendar' }), shownTrayKey({ kind: 'mail' }), shownTrayKey({ kind: 'home' })]).toEqual([
    'office:calendar',
    'mail',
    null,
  ])
})

const desk = (id: number): View => ({ kind: 'task', taskId: String(id) })
const visits = (count: number, pinned = 0) =>
  Array.from(
    { length: count },
    (_, id): OpenTrayEntry => ({ key: `task:${id}`, view: desk(id), at: 100 - id, ...(id < pinned && { pinned: true }) }),
  )
const keys = (entries: OpenTrayEntry[]) => entries.map((entry) => entry.key.slice(5)).join(' ')

test.each([
  ['the oldest goes', 0, '0 1 2 3 4 5 6 7 8 9 10 99'],
  ['a pinned one never goes', 11, '0 1 2 3 4 5 6 7 8 9 10 99'],
  ['with all pinned the list grows', 12, '0 1 2 3 4 5 6 7 8 9 10 11 99'],
])('over twelve places: %s', (_name, pinned, left) => {
  expect(keys(withVisit(visits(12, pinned), desk(99), 1))).toBe(left)
})

test.each([
  [12, 'task:2', '0 1 2', ''],
  [2, 'task:0', '0 1', '2'],
  [2, 'task:2', '0 2', '1'],
  [1, null, '0', '1 2'],
])('with room for %d tabs and %s in front', (most, current, shown, behind) => {
  const { fitting, others } = shareRoom(visits(3), most, current)
  expect([keys([...fitting]), keys(others)]).toEqual([shown, behind])
})

test('a place opened again keeps its position, and stored places of an earlier layout move', () => {
  expect(keys(withVisit(visits(3), desk(1), 500))).toBe('0 1 2')
  const old = { key: 'ombridesk:ops', view: { kind: 'ombridesk', app: 'ops' }, at: 1 }
  expect(readEntries({ entries: [old, { ...old, at: 'then' }, null] })).toEqual([
    { key: 'zuderuvoze:ops', view: { kind: 'zuderuvoze', app: 'ops' }, at: 1 },
  ])
})

test('tabs lead back to what was opened; closing one leaves the place itself', async () => {
  answerCalls({ documents: { list: () => [] }, nodes: { get: (id) => (id === 'gone' ? ({ id, title: 'Old plans' } as never) : null) } })
  rememberVisits()
  useNodeStore.setState({ nodes: [{ id: 'a', kind: 'task', title: 'Opening' }] as never, loaded: true })
  render(<Tray />)
  const { goTask, goMail } = useViewStore.getState()
  act(() => [() => goTask('a'), () => goTask('gone'), goMail].forEach((go) => void go()))
  expect(screen.getByTestId('tray-item-mail').querySelector('[aria-current=page]')?.textContent).toMatch(/Mail$/)
  expect((await screen.findByText('Old plans')).closest('button')?.dataset.tip).toBe('Old plans — no longer there')
  act(() => void fireEvent.click(screen.getByText('Opening')))
  expect(useViewStore.getState().view).toEqual({ kind: 'task', taskId: 'a' })
  act(() => void fireEvent.click(screen.getByLabelText('Close Opening')))
  expect(screen.queryByText('Opening')).toBeNull()
  expect(JSON.parse(localStorage.getItem('ombri.openTray.v1') ?? '').entries).toHaveLength(2)
})

test('at the start the tabs are out of sight until all have their names, whose widths would push each other aside', async () => {
  const letter = { id: 'd', docType: 'doc', title: 'Letter' }
  answerCalls({ documents: { list: () => [letter] as never } })
  useNodeStore.setState({ nodes: [], loaded: false, error: null })
  const { goTask, goDocument } = useViewStore.getState()
  rememberVisits()
  act(() => [() => goTask('a'), () => goDocument('d')].forEach((go) => void go()))
  render(<Tray />)
  const isBusy = () => screen.getByTestId('open-tray').getAttribute('aria-busy')
  expect(isBusy()).toBe('true')
  await screen.findByText('Letter')
  expect(isBusy()).toBe('true')
  act(() => useNodeStore.setState({ nodes: [{ id: 'a', kind: 'task', title: 'Opening' }] as never, loaded: true }))
  expect(isBusy()).toBe('false')
})

test('places of another workspace wait with their tabs until it is open again', async () => {
  const plan = { id: 'p', docType: 'doc', title: 'Own plan', orgId: 'personal' }
  answerCalls({
    documents: {
      list: () => [{ id: 'o', docType: 'doc', title: 'Minutes' }] as never,
      about: (id) => (id === 'p' ? plan : null) as never,
      // In the Trash.
      get: () => ({ id: 'gone', title: 'Old budget', orgId: 'studio' }) as never,
    },
    nodes: { get: () => ({ id: 'a', title: 'Garden', orgId: 'personal', trashedAt: null }) as never },
  })
  useOrgStore.setState({ activeOrgId: 'studio' })
  useNodeStore.setState({ nodes: [{ id: 'x', kind: 'task', title: 'Fair' }] as never, loaded: true })
  act(() => useConnectedAppStore.setState({ apps: [], loaded: true }))
  const places: View[] = [
    { kind: 'connected-app', appId: 'own' },
    { kind: 'document', documentId: 'p' },
    { kind: 'document', documentId: 'gone' },
    { kind: 'task', taskId: 'a' },
    { kind: 'document', documentId: 'o' },
  ]
  act(() => useOpenTrayStore.setState({ entries: places.map((view, at) => ({ key: trayKeyOf(view) ?? '', view, at })) }))
  act(() => useViewStore.setState({ view: { kind: 'home' } }))
  render(<Tray />)
  const tabs = () => screen.getAllByLabelText(/^Close /).map((button) => button.getAttribute('aria-label')?.slice('Close '.length))
  await expect.poll(tabs).toEqual(['Old budget', 'Minutes'])
  // The one that is looked at has a tab, and its name.
  act(() => useViewStore.setState({ view: { kind: 'document', documentId: 'p' } }))
  expect(tabs()).toEqual(['Own plan', 'Old budget', 'Minutes'])
  act(() => useOrgStore.setState({ activeOrgId: 'personal' }))
  act(() => useConnectedAppStore.setState({ apps: [{ id: 'own', title: 'Water board' }] as never }))
  expect(tabs()).toEqual(['Water board', 'Own plan', 'Garden', 'Minutes'])
})
