import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { AI_FEATURES } from '../../../shared/ai/features.ts'
import type { LocalAiStatus } from '../../../shared/ai/status.ts'
import { answerCalls, type FakeCore } from '../lib/api/fakeApi.ts'
import { useNoticeStore } from '../lib/notice/notices.ts'
import { AiRouteNote } from './AiRouteNote.tsx'
import ConsentCards from './ConsentCards.tsx'
import { useConsentStore } from './consent.ts'
import { useAiStatusStore, useLocalAiStatusStore } from './index.ts'
import { receiveAiNews } from './receiveAiNews.start.ts'

const forAll = <T,>(value: T) => Object.fromEntries(AI_FEATURES.map((feature) => [feature, value]))
const status = {
  cloudProviders: { anthropic: true, openai: false },
  effectiveRoutes: { ...forAll('local'), office: 'anthropic', writing: 'openai' },
  gates: { ...forAll({ gate: 'ok' }), media: { gate: 'cloud-only' } },
} as unknown as LocalAiStatus

let core: FakeCore
let mode: 'local' | 'byok'
const settings = vi.fn()
beforeEach(async () => {
  vi.useFakeTimers()
  mode = 'byok'
  core = answerCalls({
    ai: { getStatus: () => ({ mode }) },
    model: { get: () => 'auto' },
    localAi: { getStatus: () => status, consentReply: () => ({ ok: true }) },
  })
  useLocalAiStatusStore.setState({ status: null })
  window.addEventListener('zv:open-settings', settings)
  await receiveAiNews()
})
afterEach(() => {
  cleanup()
  useConsentStore.setState({ questions: [] })
  window.removeEventListener('zv:open-settings', settings)
  vi.useRealTimers()
  settings.mockReset()
})

const question = (id: string, cloudAvailable = true) => ({
  id,
  feature: 'office',
  featureLabel: `Office ${id}`,
  reason: 'Why.',
  cloudAvailable,
})

test('questions stand side by side, each answered by itself, and go after two minutes', () => {
  render(<ConsentCards />)
  act(() => {
    core.tell('localAi:consentRequest', question('a'))
    core.tell('localAi:consentRequest', question('b', false))
    core.tell('localAi:consentRequest', question('c'))
  })
  fireEvent.click(screen.getAllByText('Use cloud for this request')[0] as HTMLElement)
  fireEvent.click(screen.getByText('Open AI settings'))
  expect(core.argsOf('localAi:consentReply')).toEqual([
    ['a', true],
    ['b', false],
  ])
  expect(settings).toHaveBeenCalledOnce()
  expect(screen.getByText('Office c: Why.')).toBeTruthy()
  act(() => vi.advanceTimersByTime(120_000))
  expect(screen.queryByText('Office c: Why.')).toBeNull()
  expect(core.argsOf('localAi:consentReply')).toHaveLength(2)
})

test('the note says where a feature runs, then who answered and what to check', async () => {
  vi.setSystemTime(5000)
  const shown = render(
    <>
      <AiRouteNote feature="office" since={4000} />
      <AiRouteNote feature="writing" />
      <AiRouteNote feature="media" since={0} />
    </>,
  )
  await act(async () => {})
  const lines = () => [...shown.container.querySelectorAll('p span:not([aria-hidden])')].map((line) => line.textContent)
  expect(lines()).toEqual([
    'Runs at Anthropic with your key.',
    'Needs your own OpenAI key.',
    'Asks you before anything leaves this device.',
  ])

  const answer = { purpose: 'document', model: 'm', at: 4500 }
  const span = (text: string) => ({ span: text, index: 0, kind: 'percent', confidence: 'high', reason: '' })
  act(() => {
    core.tell('localAi:answered', { ...answer, feature: 'office', engine: 'anthropic', label: 'Anthropic (your key)' })
    core.tell('localAi:grounding', { feature: 'office', path: 'cloud', repaired: [], flagged: [span('12%'), span('Anna Bauer')] })
    core.tell('localAi:answered', { ...answer, feature: 'writing', engine: 'openai', label: 'OpenAI (your key)' })
    core.tell('localAi:answered', { ...answer, feature: 'media', engine: 'openai', label: 'OpenAI (your key)' })
  })
  expect(lines().slice(0, 3)).toEqual(['Answered by Anthropic (your key).', 'Please check: 12%, Anna Bauer', 'Needs your own OpenAI key.'])

  act(() => {
    core.tell('localAi:grounding', { feature: 'office', path: 'local', repaired: [span('$4')], flagged: [] })
    core.tell('localAi:answered', { ...answer, feature: 'office', engine: 'local', label: 'Local' })
  })
  expect(lines().slice(0, 2)).toEqual(['Answered by Local.', 'Replaced by a placeholder, because nothing you gave says it: $4'])
})

test('a refused key is told with the way to mend it; the source of AI is read again after a change', async () => {
  core.tell('localAi:notice', { feature: 'office', message: 'Your key was refused.', action: 'keys' })
  const { notice } = useNoticeStore.getState()
  expect(notice).toMatchObject({ text: 'Your key was refused.', icon: 'warning' })
  notice?.action?.run()
  expect(settings).toHaveBeenCalledOnce()
  mode = 'local'
  core.tell('localAi:changed', null)
  await vi.waitFor(() => expect(useAiStatusStore.getState().status).toEqual({ mode: 'local' }))
})
