import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { FocusSession } from '../../../../shared/records/focus.ts'
import type { Node } from '../../../../shared/records/node.ts'
import type { Widget } from '../../../../shared/records/widget.ts'
import { answerCalls, type FakeCore } from '../../lib/api/fakeApi.ts'
import { useSaveTemplateStore } from '../../lib/deskTemplates/saveTemplate.ts'
import { useFocusSessionStore } from '../../lib/stores/focusSession.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import TimesUp from './TimesUpDialog.tsx'

const desk = { id: 'd', kind: 'task', title: 'Kiln', status: 'open', estimateMinutes: 30, extensionsMinutes: 0 } as Node
let core: FakeCore
beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(document, 'hasFocus').mockReturnValue(true)
  // Null actualSeconds marks the session still running; the finished one below brings 1200 s, so
  // the desk starts with 20 of its 30 minutes used.
  const session = { id: 's', taskId: 'd', kind: '50min', plannedSeconds: 3000, actualSeconds: null } as FocusSession
  core = answerCalls({
    focus: { start: () => session, complete: () => session, recent: () => [session, { ...session, id: 'old', actualSeconds: 1200 }] },
    nodes: { update: (_, patch) => ({ ...useNodeStore.getState().nodes[0], ...patch }) as Node },
    trail: { record: () => true },
  })
  useNodeStore.setState({ nodes: [desk], activeTaskId: 'd' })
  useViewStore.setState({ view: { kind: 'task', taskId: 'd' } })
  useWidgetStore.setState({ deskId: 'd', widgets: [{ id: 'w', taskId: 'd', kind: 'note' } as Widget] })
})
afterEach(async () => {
  cleanup()
  // Ends a session the test left running while the fake clock is still in place, before real
  // timers return.
  await useFocusSessionStore.getState().abandon()
  vi.useRealTimers()
  vi.restoreAllMocks()
})
/**
 * The async variant lets promises settle between timers, and act applies the resulting React
 * updates before the next expectation.
 */
const wait = (minutes: number) => act(() => vi.advanceTimersByTimeAsync(minutes * 60_000))
test('a desk that has had its time is asked about at the beginning of the next five minutes', async () => {
  // 1800 s is already the full 30-minute estimate, so the question is due at once.
  core.answer({ focus: { recent: () => [{ actualSeconds: 1800 } as FocusSession] } })
  await useFocusSessionStore.getState().start('d', 300)
  render(<TimesUp />)
  await wait(0.1)
  await press('Snooze 5 min')
  await wait(4)
  expect(screen.queryByRole('dialog')).toBeNull()
})

const press = (name: string) => act(async () => void fireEvent.click(screen.getByText(name)))

test('sessions that outlast the estimate ask once, then again after what was added', async () => {
  await useFocusSessionStore.getState().start('d', 3000)
  render(<TimesUp />)
  // 20 + 9.5 = 29.5 minutes, just short of the estimate; one more minute crosses it.
  await wait(9.5)
  expect(screen.queryByRole('dialog')).toBeNull()
  await wait(1)
  screen.getByText('Kiln has been running for 30 min against an estimate of 30 min.')
  await press('Snooze 5 min')
  await wait(4)
  expect(screen.queryByRole('dialog')).toBeNull()
  await wait(2)
  await press('+15 min')
  expect(core.argsOf('nodes:update').at(-1)).toMatchObject(['d', { extensionsMinutes: 15 }])
  // Now 44.5 minutes against 30 + 15 = 45; two more make 46.5, shown as 46.
  await wait(8)
  expect(screen.queryByRole('dialog')).toBeNull()
  await wait(2)
  screen.getByText('Kiln has been running for 46 min against an estimate of 45 min.')
  await press('Mark done')
  expect(core.argsOf('nodes:update').at(-1)).toMatchObject(['d', { status: 'done' }])
  expect(useFocusSessionStore.getState().active).toBeNull()
  expect(useSaveTemplateStore.getState().request).toEqual({ deskId: 'd', context: 'task-done' })
})
