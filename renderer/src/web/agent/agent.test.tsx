import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import type { BrowserAgentEvent } from '../../../../shared/browserAgent/events.ts'
import { answerCalls } from '../../lib/api/fakeApi.ts'
import { useNoticeStore } from '../../lib/notice/notices.ts'
import { useWebPanel } from '../../lib/stores/webPanel.ts'
import { describeAgentStep, describeRefusal } from './describeStep.ts'
import { offerPage } from './pages.ts'

// This document rejects whatever is called off.
Object.assign(Element.prototype, { animate: undefined })
const core = answerCalls({
  browserAgent: { start: () => ({ runId: 'r' }), consent: () => true, steer: () => true, stop: () => true },
})
// The store listens from its first moment on.
const { AgentRunPanel } = await import('./AgentRunPanel.tsx')
const { useBrowserAgentRuns } = await import('./runs.ts')
const { watchQuestions } = await import('./inSight.ts')
watchQuestions()

type Told<Event> = Event extends BrowserAgentEvent ? Omit<Event, 'runId'> : never
const tell = (event: Told<BrowserAgentEvent>) => act(async () => core.tell('browserAgent:event', { ...event, runId: 'r' }))
const cost = { inputTokens: 1, outputTokens: 1, costMicros: 20_000 }
afterEach(cleanup)

test('a task is given, its question answered where the user is, and what it found is kept', async () => {
  expect(await useBrowserAgentRuns.getState().start({ task: 'Nowhere' })).toBeNull()
  let isShown = 0
  const withdraw = offerPage({ id: 4, surface: 'web-panel', show: () => isShown++ })
  const panel = render(<AgentRunPanel wcId={4} askOpen onCloseAsk={() => {}} />)
  fireEvent.change(screen.getByTestId('agent-run-task'), { target: { value: ' Find glazes ' } })
  await act(async () => fireEvent.click(screen.getByTestId('agent-run-start')))
  expect(core.argsOf('browserAgent:start')).toEqual([[{ wcId: 4, task: 'Find glazes' }]])

  await tell({ kind: 'consent_required', host: 'shop.example', rememberable: false, wants: 'press “Buy”' })
  expect(screen.getByRole('alertdialog').textContent).toContain('It wants to press “Buy”.')
  expect(screen.queryByText('Always allow')).toBeNull()
  expect(useNoticeStore.getState().notice).toBeNull()

  // Out of sight, a notice leads back to it.
  panel.unmount()
  await act(() => new Promise((done) => setTimeout(done, 20)))
  useNoticeStore.getState().notice?.action?.run()
  expect(isShown).toBe(1)
  render(<AgentRunPanel wcId={4} askOpen onCloseAsk={() => {}} />)
  await act(async () => fireEvent.click(screen.getByText('Not now')))
  expect(core.argsOf('browserAgent:consent')).toEqual([['r', false, false]])

  const findings = { fields: ['glaze'], records: [{ glaze: 'Blue ash' }], answer: '' }
  await tell({ kind: 'finished', outcome: 'denied', summary: 'You declined.', rounds: 1, cost, findings })
  expect(screen.getByTestId('agent-run-summary').textContent).toContain('Put 1 result on the desk')
  expect(useWebPanel.getState().activeRunId).toBeNull()
  withdraw()
  expect(useWebPanel.getState().wcId).toBeNull()
})

test('the page that is left is meant again', () => {
  const show = () => {}
  const first = offerPage({ id: 1, surface: 'office-browser', show })
  const second = offerPage({ id: 2, surface: 'web-panel', show })
  expect(useWebPanel.getState().wcId).toBe(2)
  second()
  expect(useWebPanel.getState().wcId).toBe(1)
  first()
})

test.each([
  [{ kind: 'click', elementIndex: 1 }, 'Next', 'Clicked “Next”'],
  [{ kind: 'type', elementIndex: 1, text: 'a', replace: false }, '', 'Typed'],
  [{ kind: 'open_url', url: 'https://www.kiln.example/a' }, '', 'Opened kiln.example'],
  [{ kind: 'open_url', url: 'kiln' }, '', 'Opened a page'],
  [{ kind: 'collect', what: 'links' }, '', 'Acted'],
] as const)('the step %j', (action, detail, label) => expect(describeAgentStep({ action, detail })).toBe(label))

test('a refusal is told in words', () => {
  expect(describeRefusal({ refused: 'captcha', detail: 'Tick' })).toBe('A check for people: that part is yours (“Tick”)')
  expect(describeRefusal({ refused: 'constructor', detail: '' })).toBe('Refused (constructor)')
})
