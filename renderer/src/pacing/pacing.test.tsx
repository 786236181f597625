import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { FocusSession } from '../../../shared/records/focus.ts'
import type { Node } from '../../../shared/records/node.ts'
import { answerCalls, type FakeCore } from '../lib/api/fakeApi.ts'
import { useFocusSessionStore } from '../lib/stores/focusSession.ts'
import { useNodeStore } from '../lib/stores/nodes.ts'
import { useViewStore } from '../lib/view/viewStore.ts'
import { desksFor, minutesByDesk, minutesByHour, summariseFocusSessions } from './insights/summary.ts'
import { describeEnd } from './session/describeEnd.ts'
import FocusSessionOverlay from './session/FocusSessionOverlay.tsx'

const session = (minutes: number, more: Partial<FocusSession> = {}): FocusSession => ({
  ...{ id: 's', taskId: 'd', kind: '5min', plannedSeconds: 300, startedAt: new Date(2026, 5, 1, 9).getTime() },
  ...{ completedAt: null, actualSeconds: minutes * 60, outcome: 'done' },
  ...more,
})

test('sessions are summed up as they were', () => {
  const sessions = [
    session(3),
    session(5, { outcome: 'continued' }),
    session(9, { outcome: 'abandoned' }),
    session(0, { outcome: null }),
    session(50, { startedAt: 1 }),
  ]
  expect(summariseFocusSessions(sessions, 2)).toEqual({
    ...{ sessions: 4, completed: 2, abandoned: 1, focusedMinutes: 17, medianMinutes: 5, completionRate: 0.5 },
  })
  expect(minutesByHour(sessions.slice(0, 3))[9]).toBe(17)
  expect(minutesByDesk([session(3), session(4), session(9, { taskId: 'e' }), session(9, { taskId: null })])).toEqual([
    { deskId: 'e', minutes: 9 },
    { deskId: 'd', minutes: 7 },
  ])
})

test('with little energy, what holds the interest fits', () => {
  const node = (id: string, interest: number, importance: number, more: object = {}) =>
    ({ id, kind: 'task', interest, importance, priority: 3, status: 'open', archived: false, ...more }) as Node
  const nodes = [node('a', 5, 1), node('b', 4, 5), node('c', 1, 5), node('d', 5, 5, { status: 'done' })]
  expect(desksFor('low', nodes).map(({ id }) => id)).toEqual(['b', 'a'])
})

test.each([
  [[], 300, 'Five minutes done.'],
  [[300], 300, '2 × five minutes done.'],
  [[300], 1500, '30 minutes done.'],
])('after %j and %i seconds', (earlier, planned, words) =>
  expect(
    describeEnd(
      earlier.map((one) => ({ planned: one })),
      planned,
    ),
  ).toBe(words),
)

let core: FakeCore
beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(document, 'hasFocus').mockReturnValue(true)
  let count = 0
  core = answerCalls({
    focus: { start: (draft) => session(0, { ...draft, id: `s${++count}`, outcome: null }), complete: () => null },
  })
})
afterEach(() => {
  cleanup()
  vi.useRealTimers()
  vi.restoreAllMocks()
})

test('time away does not run down, and the end leaves both ways open', async () => {
  useNodeStore.setState({ nodes: [{ id: 'd', kind: 'task', title: 'Kiln' } as Node] })
  useViewStore.setState({ view: { kind: 'task', taskId: 'd' } })
  const wait = (seconds: number) => act(() => vi.advanceTimersByTimeAsync(seconds * 1000))
  await useFocusSessionStore.getState().start('d', 300)
  render(<FocusSessionOverlay />)
  await wait(100)
  screen.getByText('3:20')
  act(() => useViewStore.setState({ view: { kind: 'home' } }))
  await wait(70)
  screen.getByText('3:20')
  screen.getByText('paused · 1m away')
  act(() => useViewStore.setState({ view: { kind: 'task', taskId: 'd' } }))
  await wait(200)
  screen.getByText('Five minutes done.')
  await act(async () => void fireEvent.click(screen.getByText('15 min')))
  await wait(900)
  screen.getByText('20 minutes done.')
  screen.getByText(/20m on Kiln/)
  await act(async () => void fireEvent.click(screen.getByText('Done for now')))
  expect(core.argsOf('focus:complete').map(([, end]) => end)).toEqual([
    { actualSeconds: 300, outcome: 'continued' },
    { actualSeconds: 900, outcome: 'done' },
  ])
})
