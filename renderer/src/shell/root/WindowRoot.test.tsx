import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { type FunctionComponent, lazy } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { answerCalls, type FakeCore } from '../../lib/api/fakeApi.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import type { ViewKind } from '../../lib/view/views.ts'
import { screens } from './registry.ts'
import { WindowRoot } from './WindowRoot.tsx'

let core: FakeCore
const go = (...steps: (() => void)[]) => act(async () => steps.forEach((step) => void step()))
const show = (kind: ViewKind, component: FunctionComponent<object>) => {
  const load = async () => ({ default: component })
  screens.set(kind, { kind, load, fullBleed: false, warm: false, component: lazy(load) })
}

beforeEach(() => {
  // The window waits for its first screen, and the real one brings half the application along.
  show('home', () => null)
  core = answerCalls({
    nodes: { list: () => [] },
    crash: { report: () => {} },
    session: { getActiveOrg: () => 'personal' },
    connectedApps: { list: () => [] },
  })
})
afterEach(cleanup)
// For good: what starts with the window goes on when a test is over, and has nobody to answer it then.
console.error = () => {}
// What this environment says when the moving mark goes, a browser keeps to itself.
Reflect.deleteProperty(Element.prototype, 'animate')

test('a screen that fails leaves the frame alive, is reported, and can be tried again', async () => {
  let broken = true
  show('calendar', () => {
    if (broken) throw new Error('no such month')
    return <p>June</p>
  })
  show('rooms', () => <p>All rooms</p>)
  render(<WindowRoot />)
  const { goRooms, goCalendar } = useViewStore.getState()
  await go(goRooms)
  await screen.findByText('All rooms')
  await go(goCalendar)
  await screen.findByText(/no such month/)
  expect(core.argsOf('crash:report')[0]?.[0]).toMatchObject({ kind: 'render-error', message: 'no such month' })

  await act(async () => fireEvent.click(screen.getByTestId('history-back')))
  await screen.findByText('All rooms')
  await act(async () => fireEvent.click(screen.getByTestId('history-forward')))
  broken = false
  await act(async () => fireEvent.click(await screen.findByText('Reset UI')))
  await screen.findByText('June')
})

test('the next Tab is meant for the screen that one goes to, however long it takes to load', async () => {
  show('rooms', () => <button type="button">First room</button>)
  render(<WindowRoot />)
  const { goRooms, goCalendar } = useViewStore.getState()
  await go(goRooms)
  const before = await screen.findByText('First room')
  before.focus()
  let loaded = () => {}
  const June = lazy(() => new Promise<{ default: FunctionComponent }>((done) => (loaded = () => done({ default: () => <p>June</p> }))))
  show('calendar', () => <June />)
  await go(goCalendar)
  await new Promise((done) => setTimeout(done, 60))
  expect(document.activeElement).toBe(before)

  const begins = vi.fn()
  screen.getByRole('main').addEventListener('focus', begins)
  await act(async () => loaded())
  await screen.findByText('June')
  await vi.waitFor(() => expect(begins).toHaveBeenCalledOnce())
})

test('a place that this version does not know leads home, a page of a segment to its screen, and a desk on view is the active desk, also after going back', async () => {
  show('home', () => <p>Everything of today</p>)
  show('insights', () => <p>Your week</p>)
  render(<WindowRoot />)
  const { go: goTo, goTask, goZuderUvoze, back } = useViewStore.getState()
  await go(() => goZuderUvoze('insights'))
  await screen.findByText('Your week')
  await go(() => goTo({ kind: 'hologram' } as never))
  await screen.findByText('Everything of today')
  await go(() => goZuderUvoze())
  fireEvent.click(await screen.findByText('Dashboards and reporting', {}, { timeout: 20_000 }))
  await screen.findByText('Your week')
  await go(() => goTask('a'))
  await go(() => goTask('b'))
  expect(useNodeStore.getState().activeTaskId).toBe('b')
  await go(back)
  expect(useNodeStore.getState().activeTaskId).toBe('a')
})
