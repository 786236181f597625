import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { AI_FEATURES } from '../../../shared/ai/features.ts'
import type { LocalAiStatus } from '../../../shared/ai/status.ts'
import { useAiStatusStore, useLocalAiStatusStore } from '../aiRuntime/index.ts'
import { answerCalls, type FakeCore } from '../lib/api/fakeApi.ts'
import { usePromptStore } from '../lib/prompt/prompts.ts'
import { ApiKeyRow } from './ai/ApiKeyRow.tsx'
import { KEY_SERVICES } from './ai/keys.ts'
import { block as onDevice } from './ai/onDevice.block.tsx'
import { listed, tokenCount } from './ai/words.ts'
import { glide, launch, restingDot } from './canvas/glidingDot.ts'
import { exported, imported } from './data/outcome.ts'
import { relativeAge } from './panel/format.ts'
import { openSettingsOnRequest } from './panel/openSettings.early.ts'
import { closeSettings, useSettingsPanel } from './panel/panelStore.ts'
import { describeUpdateState } from './privacy/updateWords.ts'

let core: FakeCore
beforeEach(() => {
  core = answerCalls()
})
afterEach(cleanup)
const press = (name: string | RegExp) => act(async () => void fireEvent.click(screen.getByRole('button', { name })))

test('the event and the key open the settings on the wanted section, else on the last one', () => {
  const end = openSettingsOnRequest()
  const shown = () => {
    const { open, section } = useSettingsPanel.getState()
    return open ? section : null
  }
  const ask = (detail: unknown) => dispatchEvent(new CustomEvent('zv:open-settings', { detail }))
  const seen: unknown[] = []
  for (const detail of [{ tab: 'organisation' }, { tab: 'nowhere' }, null, { tab: 'ai' }]) {
    ask(detail)
    seen.push(shown())
    closeSettings()
  }
  expect(seen).toEqual(['organisation', 'organisation', 'organisation', 'ai'])
  const key = () => dispatchEvent(new KeyboardEvent('keydown', { key: ',', ctrlKey: true }))
  key()
  expect(shown()).toBe('ai')
  key()
  expect(shown()).toBeNull()
  end()
})

test('ages, counts and outcomes read as sentences', () => {
  const minute = 60_000
  const ages = [59_000, minute, 90 * minute, 23.6 * 60 * minute, 36 * 60 * minute].map((past) => relativeAge(1e12 - past, 1e12))
  expect([relativeAge(null), ...ages]).toEqual(['none yet', 'just now', '1 min ago', '2h ago', '1d ago', '2d ago'])
  expect([999, 1500, 2_000_000].map(tokenCount)).toEqual(['999', '1.5k', '2.0M'])
  expect([[], ['a'], ['a', 'b'], ['a', 'b', 'c']].map(listed)).toEqual(['', 'a', 'a and b', 'a, b and c'])
  expect(exported({ ok: true, path: 'C:\\out\\work.json', bytes: 1_250_000, counts: { nodes: 2, widgets: 3 } }).text).toMatch(
    /^Exported 5 records to work\.json \(1\.3 MB\)/,
  )
  expect(imported({ ok: true, imported: 0, skipped: 4 }).text).toBe(
    'Imported 0 records, skipped 4 already here. Nothing existing was overwritten.',
  )
  expect(imported({ ok: false, reason: 'No export.' })).toEqual({ tone: 'bad', text: 'No export.' })
  const states = [{ kind: 'ready', version: '5.0' }, { kind: 'available' }, { kind: 'idle' }, null]
  expect(states.map(describeUpdateState)).toEqual(['Version 5.0 is available.', 'An update is available.', '', ''])
})

test('a key is typed, saved, shown by its end only and removed after a question', async () => {
  const [service] = KEY_SERVICES
  if (!service) throw new Error('There is no key to test.')
  core.answer({
    settings: {
      hintAnthropic: () => ({ hasKey: false, last4: null }),
      saveAnthropicKey: () => ({ ok: true, hasKey: true, last4: 'wxyz' }),
      testAnthropicKey: () => ({ ok: false, error: 'No credit left.' }),
      clearAnthropicKey: () => ({ ok: true }),
    },
  })
  await act(async () => void render(<ApiKeyRow service={service} canStore />))
  const save = () => screen.getByRole<HTMLButtonElement>('button', { name: 'Save key' })
  const type = (value: string) => fireEvent.change(screen.getByLabelText(service.label), { target: { value } })
  type('   ')
  expect(save().disabled).toBe(true)
  type(' sk-ant-wxyz')
  await press('Save key')
  expect(core.argsOf('settings:saveAnthropicKey')).toEqual([[' sk-ant-wxyz']])
  expect(document.body.textContent).toContain('••••••••wxyz')
  await press('Test')
  expect(screen.getByRole('alert').textContent).toBe('No credit left.')
  await press('Remove')
  await act(async () => usePromptStore.getState().settle(null))
  expect(core.argsOf('settings:clearAnthropicKey')).toEqual([])
  await press('Remove')
  await act(async () => usePromptStore.getState().settle(''))
  expect(screen.getByRole('status').textContent).toBe('Key removed.')
  expect(save().disabled).toBe(true)
})

const forAll = <T,>(value: T) => Object.fromEntries(AI_FEATURES.map((feature) => [feature, value]))
const tier = {
  id: 'compact',
  name: 'Small model',
  file: 'm',
  sizeBytes: 2_497_281_120,
  minRamGB: 8,
  recommendedRamGB: 8,
  license: 'MIT',
  licenseUrl: '',
}
const status = {
  provider: 'local',
  featureRoutes: { summaries: 'openai' },
  cloudProviders: { anthropic: true, openai: false },
  effectiveRoutes: { ...forAll('local'), writing: 'anthropic' },
  gates: forAll({ gate: 'ok', localPassRate: 0.794, cloudPassRate: null }),
  contentWriting: 'cloud-if-key',
  ramGB: 16,
  freeDiskBytes: 3e9,
  tiers: [{ ...tier, installed: false, source: null, offered: true }],
  activeTier: 'compact',
  download: null,
  embeddings: { installed: false, name: 'search', sizeBytes: 146_146_432 },
  policy: 'local-first',
} as unknown as LocalAiStatus

test('a model that does not fit is not offered, one on its way can be stopped, and features say where they run', async () => {
  let now = status
  core.answer({
    localAi: {
      getStatus: () => now,
      setFeatureRoute: () => ({ ok: false, error: 'Unknown route.' }),
      cancelDownload: () => ({ ok: true }),
    },
  })
  useAiStatusStore.setState({ status: { mode: 'local' } })
  useLocalAiStatusStore.setState({ status })
  const { component: OnDevice } = onDevice
  await act(async () => void render(<OnDevice />))
  const button = (name: string) => screen.getByRole<HTMLButtonElement>('button', { name })
  expect(screen.getByText('Not enough free disk space (3.0 GB free).')).toBeTruthy()
  expect(button('Download').disabled).toBe(true)

  now = { ...status, freeDiskBytes: 9e9 }
  act(() => useLocalAiStatusStore.setState({ status: now }))
  expect(button('Download').disabled).toBe(false)
  const part = { tierId: 'compact', file: 'm', state: 'downloading', receivedBytes: 1e9, totalBytes: 2_497_281_120, error: null }
  act(() => core.tell('localAi:progress', part))
  expect(screen.getByText('1.0 GB of 2.5 GB')).toBeTruthy()
  await press('Cancel')
  expect(core.argsOf('localAi:cancelDownload')).toHaveLength(1)

  const summaries = screen.getByTestId('ai-feature-summaries')
  const options = [...summaries.querySelectorAll('option')].map((option) => [option.textContent, option.disabled])
  expect(options).toEqual([
    ['Default (on this device)', false],
    ['On this device', false],
    ['Cloud AI (account default)', false],
    ['Your Anthropic key', false],
    ['Your OpenAI key (no key saved)', false],
  ])
  expect(summaries.textContent).toContain('On this device: 79% · cloud: not measured')
  const local = screen.getByTestId('ai-feature-writing').querySelector('button')
  await act(async () => void (local && fireEvent.click(local)))
  await waitFor(() => expect(core.argsOf('localAi:setFeatureRoute')).toEqual([['writing', 'local']]))
  expect(screen.getByRole('alert').textContent).toBe('Unknown route.')
})

test('the dot is never flung out of its pad, rests, and then shows by itself how it moves', () => {
  const room = { width: 240, height: 120 }
  const dot = restingDot()
  launch(dot, { x: 900, y: -900 }, { momentumEnabled: true, slingshot: 6, dragSensitivity: 2 })
  expect([dot.vx, dot.vy]).toEqual([40, -40])
  for (let frame = 0; frame < 400; frame++) {
    glide(dot, room, 0.9, frame * 16, 2, false)
    expect(dot.x >= 9 && dot.x <= 231 && dot.y >= 9 && dot.y <= 111).toBe(true)
  }
  expect(Math.hypot(dot.vx, dot.vy)).toBeLessThan(0.25)
  glide(dot, room, 0.9, 400 * 16, 2, true)
  expect(Math.hypot(dot.vx, dot.vy)).toBeGreaterThan(1)
})
