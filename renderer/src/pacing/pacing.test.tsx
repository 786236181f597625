import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { DEFAULT_PLANNER_SETTINGS } from '../../../shared/planner/settings.ts'
import type { FocusSession } from '../../../shared/records/focus.ts'
import type { Node } from '../../../shared/records/node.ts'
import type { TimeBlock } from '../../../shared/records/timeBlock.ts'
import type { Widget } from '../../../shared/records/widget.ts'
import { answerCalls, type FakeCore } from '../lib/api/fakeApi.ts'
import { useFocusSessionStore } from '../lib/stores/focusSession.ts'
import { useNodeStore } from '../lib/stores/nodes.ts'
import { useWidgetStore } from '../lib/stores/widgets.ts'
import { useUndoStore } from '../lib/undo/undo.ts'
import { useViewStore } from '../lib/view/viewStore.ts'
import { desksFor, minutesByDesk, minutesByHour, summariseFocusSessions } from './insights/summary.ts'
import { CognitiveLoadMeter } from './load/CognitiveLoadMeter.tsx'
import { findRescheduleSlot, finishMissedBlock, rescheduleMissedBlock } from './missed/reschedule.ts'
import { overlays } from './overlays.tsx'
import { describeEnd } from './session/describeEnd.ts'
import FocusSessionOverlay from './session/FocusSessionOverlay.tsx'
import { isHardToStart } from './starting/PreTaskBridge.tsx'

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

test('missed time finds a free place, and keeps its hour where a day is full', async () => {
  vi.setSystemTime(new Date(2026, 5, 10, 8))
  const day = new Date(2026, 5, 10).getTime()
  const block = (id: string, from: number, minutes: number, more: object = {}) =>
    ({
      id,
      title: id,
      taskId: null,
      meeting: null,
      status: 'planned',
      startMs: day + from * 3_600_000,
      durationMin: minutes,
      ...more,
    }) as TimeBlock
  const settings = { ...DEFAULT_PLANNER_SETTINGS, dayStartMin: 9 * 60, dayEndMin: 12 * 60, gapMin: 0, meetingBufferMin: 0 }
  const busy = [block('a', 9, 60), block('b', 10.5, 60)]
  const at = (slot: { startMs: number; durationMin: number } | null) => slot && [(slot.startMs - day) / 3_600_000, slot.durationMin]
  expect(at(findRescheduleSlot(busy, [], day, 45, settings, 0))).toEqual([10, 30])
  expect(at(findRescheduleSlot(busy, [{ startMs: day + 10 * 3_600_000, durationMin: 30 }], day, 45, settings, 0))).toEqual([11.5, 30])
  expect(findRescheduleSlot([block('c', 9, 180)], [], day, 10, settings, 0)).toBeNull()

  const written: unknown[] = []
  core.answer({
    timeBlocks: {
      list: () => [block('full', 0, 24 * 60)],
      create: (draft) => {
        written.push(['create', draft.startMs, draft.title])
        return block('new', 0, 1)
      },
      update: (id, patch) => {
        written.push(['update', id, patch.status])
        return null
      },
    },
  })
  const old = block('Pottery', 14 - 48, 60)
  await rescheduleMissedBlock(old, day)
  expect(written).toEqual([
    ['create', day + 14 * 3_600_000, 'Pottery'],
    ['update', 'Pottery', 'missed'],
  ])
  vi.setSystemTime(new Date(2026, 5, 10, 20, 7))
  await rescheduleMissedBlock(old, day)
  expect(written.at(-2)).toEqual(['create', day + 20.25 * 3_600_000, 'Pottery'])
  // One step takes back both, so that the old time is offered again.
  core.answer({ timeBlocks: { delete: () => true } })
  await useUndoStore.getState().undo()
  expect(written.at(-1)).toEqual(['update', 'Pottery', 'planned'])

  expect(await finishMissedBlock(old, 'Pottery', undefined)).toBe(true)
  expect(written.at(-1)).toEqual(['update', 'Pottery', 'done'])
  await useUndoStore.getState().undo()
  expect(written.at(-1)).toEqual(['update', 'Pottery', 'planned'])
})

test('only what is dull, important and not begun asks for help', () => {
  const desk = { status: 'open', interest: 2, importance: 4 } as const
  expect([desk, { ...desk, interest: 3 }, { ...desk, importance: 3 }, { ...desk, status: 'done' as const }].map(isHardToStart)).toEqual([
    ...[true, false, false, false],
  ])
})

test('what comes by itself takes no key while it loads: all but what one opens oneself is a floating card', () => {
  const opened = ['add-document', 'save-as-template']
  expect(overlays.filter(({ name, layer }) => !opened.includes(name) && layer !== 'floating-card')).toEqual([])
})

test('what is brought back from the parked ones is shown where it stands', async () => {
  const parked = ['Far away', 'Further'].map(
    (title) => ({ id: title, taskId: 'd', kind: 'note', title, content: '', archived: true }) as Widget,
  )
  core.answer({ widgets: { update: () => null } })
  useViewStore.setState({ view: { kind: 'task', taskId: 'd' } })
  useNodeStore.setState({ activeTaskId: 'd' })
  useWidgetStore.setState({ widgets: parked, layoutHydratedFor: 'd', centerToken: 0 })
  render(<CognitiveLoadMeter />)
  fireEvent.click(screen.getByRole('button', { name: /Cognitive load/ }))
  fireEvent.click(screen.getByRole('button', { name: /Further/ }))
  await act(() => vi.advanceTimersByTimeAsync(100))
  expect(useWidgetStore.getState()).toMatchObject({ activeWidgetId: 'Further', centerToken: 1 })
})
