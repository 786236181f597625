import { act, cleanup, fireEvent, render } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { answerCalls } from '../../lib/api/fakeApi.ts'
import Launcher from '../overlay/Launcher.tsx'
import { useAssistantPanelStore } from '../store/panelStore.ts'
import { dropVoiceCapture, finishVoiceCapture, isCapturing, startVoiceCapture } from './capture.ts'
import { insertDictation, isDictationTarget } from './dictation.ts'
import { useVoiceInputStore } from './voiceStore.ts'

let transcript: string
let staged: string[]
// Its animation is more than this page can play.
vi.mock('../../lib/brand/BrandLogo.tsx', () => ({ BrandLogo: () => null }))
const stopTrack = vi.fn()
const noteStaged = (event: CustomEvent<string>) => staged.push(event.detail)

class Recorder {
  state = 'inactive'
  ondataavailable: ((event: { data: Blob }) => void) | null = null
  onstop: (() => void) | null = null
  start() {
    this.state = 'recording'
  }
  stop() {
    this.state = 'inactive'
    this.ondataavailable?.({ data: new Blob(['sound']) })
    this.onstop?.()
  }
}

beforeEach(() => {
  answerCalls({
    media: { micStatus: () => 'granted' },
    voiceNote: { getProvider: () => 'cloud', transcribe: () => ({ ok: true, transcript, durationSec: 1, language: null, segments: null }) },
    voiceCommand: { getPrefs: () => ({ commandMode: 'press-hold', autoStopSilenceMs: 5000, voiceback: true }) },
  })
  vi.stubGlobal('MediaRecorder', Recorder)
  vi.stubGlobal('navigator', { mediaDevices: { getUserMedia: async () => ({ getTracks: () => [{ stop: stopTrack }] }) } })
  staged = []
  addEventListener('zv:composer-stage', noteStaged)
  document.body.innerHTML = '<input id="field" value="Dear all, bye"><input id="fixed" readonly><input id="box" type="checkbox">'
})
afterEach(() => {
  cleanup()
  removeEventListener('zv:composer-stage', noteStaged)
  vi.unstubAllGlobals()
  vi.clearAllMocks()
})
const field = () => document.querySelector<HTMLInputElement>('#field') as HTMLInputElement

test.each([
  ['words for the field with the caret', ' see you on Friday ', 'Dear all, see you on Friday bye', []],
  ['words for the assistant, though a field has the caret', 'Hey Ombrix, what is next?', 'Dear all, bye', ['what is next?']],
  ['only its name', 'Ombrix!', 'Dear all, bye', ['Ombrix!']],
])('%s', async (_, said, value, forAssistant) => {
  transcript = said
  field().focus()
  field().setSelectionRange(10, 10)
  await startVoiceCapture()
  expect(useVoiceInputStore.getState().phase).toBe('listening')
  await finishVoiceCapture()
  expect([field().value, staged, useVoiceInputStore.getState().phase, isCapturing()]).toEqual([value, forAssistant, 'idle', false])
  expect(stopTrack).toHaveBeenCalled()
})

test('words never land in another text that one writes in by the time they come', async () => {
  transcript = 'Call Jo'
  const other = document.body.appendChild(document.createElement('input'))
  const sayInto = async (leave: () => void) => {
    field().focus()
    await startVoiceCapture()
    leave()
    other.focus()
    await finishVoiceCapture()
    return [document.activeElement === other, other.value, staged]
  }
  field().value = ''
  expect(await sayInto(() => {})).toEqual([true, '', []])
  expect(field().value).toBe('Call Jo ')
  expect(await sayInto(() => field().remove())).toEqual([true, '', ['Call Jo']])
})

test('what was called off is gone, and what went wrong stands until the next try', async () => {
  transcript = 'secret'
  await startVoiceCapture()
  dropVoiceCapture()
  expect([staged, isCapturing(), useVoiceInputStore.getState()]).toMatchObject([[], false, { phase: 'idle', error: null }])
  // Let go before the microphone was open.
  const start = startVoiceCapture()
  await finishVoiceCapture()
  await start
  expect([isCapturing(), useVoiceInputStore.getState().error]).toEqual([false, null])

  transcript = ' '
  await startVoiceCapture()
  await finishVoiceCapture()
  expect(useVoiceInputStore.getState().error).toBe('Nothing heard — try again a little closer to the mic.')
})

test('only fields that can be typed in take dictation', () => {
  const of = (selector: string) => isDictationTarget(document.querySelector(selector))
  expect([of('#field'), of('#fixed'), of('#box'), of('body')]).toEqual([true, false, false, false])
  expect(insertDictation(field(), '  ')).toBe(false)
})

test('the assistant’s button opens it when clicked, and listens while it is held', async () => {
  vi.useFakeTimers()
  try {
    transcript = 'What is next?'
    useAssistantPanelStore.setState({ open: false })
    const { getByTestId } = render(<Launcher />)
    const button = getByTestId('assistant-launcher')
    fireEvent.pointerDown(button, { button: 0 })
    await act(() => vi.advanceTimersByTimeAsync(300))
    expect(useVoiceInputStore.getState().phase).toBe('listening')
    fireEvent.pointerUp(button)
    fireEvent.click(button)
    await act(() => vi.advanceTimersByTimeAsync(1000))
    expect([staged, useAssistantPanelStore.getState().open]).toEqual([['What is next?'], false])
    fireEvent.pointerDown(button, { button: 0 })
    fireEvent.pointerUp(button)
    fireEvent.click(button)
    expect(useAssistantPanelStore.getState().open).toBe(true)
  } finally {
    vi.useRealTimers()
  }
})
