import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { RecordedPart } from '../../../../bridge/families/recordings.ts'
import { PERSONAL_ORG_ID } from '../../../../shared/records/common.ts'
import type { Widget } from '../../../../shared/records/widget.ts'
import { answerCalls, type FakeCore } from '../../lib/api/fakeApi.ts'
import { flushPage } from '../../lib/link/flush.ts'
import { useNoticeStore } from '../../lib/notice/notices.ts'
import { useOrgStore } from '../../lib/stores/organisations.ts'
import { useWidget, useWidgetStore } from '../../lib/stores/widgets.ts'
import { useUndoStore } from '../../lib/undo/undo.ts'
import { useVoiceActivity } from './activity.ts'
import { bringBackRecordings } from './cutOff.start.ts'
import { appended, readNote } from './note.ts'
import { appendToWidget } from './SendDialog.tsx'
import VoiceWidget from './VoiceWidget.tsx'

class Recorder {
  state = 'inactive'
  mimeType = 'audio/webm;codecs=opus'
  ondataavailable: ((event: { data: Blob }) => void) | null = null
  onstop: (() => void) | null = null
  start() {
    this.state = 'recording'
    this.ondataavailable?.({ data: new Blob(['sound']) })
  }
  stop() {
    this.state = 'inactive'
    this.onstop?.()
  }
}
const track = { stop: vi.fn(), addEventListener: vi.fn() }
const stream = { getTracks: () => [track], getAudioTracks: () => [track] }

const widget = { id: 'w', taskId: 't', kind: 'voice-recorder', title: '', content: '', x: 0, y: 0 } as Widget
const heard = { ok: true as const, transcript: 'Call Jo', durationSec: null, language: 'english', segments: null }
let core: FakeCore
let files = 0
beforeEach(() => {
  files = 0
  track.stop.mockClear()
  vi.stubGlobal('MediaRecorder', Recorder)
  Object.defineProperty(navigator, 'mediaDevices', { value: { getUserMedia: async () => stream }, configurable: true })
  useWidgetStore.setState({ widgets: [widget] })
  useVoiceActivity.setState({ byWidget: {} })
  useNoticeStore.getState().clear()
  core = answerCalls({
    media: { micStatus: () => 'granted' },
    files: {
      ingestBuffer: () => ({ id: `f${++files}` }) as never,
      read: () => ({ mimeType: 'audio/webm', buffer: new Uint8Array(1) }),
      delete: () => true,
    },
    widgets: { update: (_, patch) => ({ ...(useWidgetStore.getState().widgets[0] ?? widget), ...patch }) as Widget },
    voiceNote: {
      getProvider: () => 'cloud',
      transcribe: () => heard,
      process: ({ mode }) => ({ ok: true, mode, text: `${mode}!` }),
      extractActions: () => ({ ok: false, error: '', reason: 'api' }),
    },
  })
})
afterEach(() => {
  cleanup()
  vi.unstubAllGlobals()
})

function Shown() {
  return <VoiceWidget widget={useWidget('w') ?? widget} />
}
const press = (name: string | RegExp, role = 'button') => fireEvent.click(screen.getByRole(role, { name }))
const stored = () => readNote(useWidgetStore.getState().widgets[0]?.content ?? '')
const recordOne = async () => {
  press('Voice')
  fireEvent.click(await screen.findByRole('button', { name: 'Stop' }))
}

test('what is said becomes a file, a text and its summary; the whole text needs no model', async () => {
  render(<Shown />)
  await recordOne()
  expect(await screen.findByText('summary!')).toBeTruthy()
  expect(stored()).toMatchObject({ fileId: 'f1', transcript: 'Call Jo', language: 'english', mode: 'summary' })
  expect(track.stop).toHaveBeenCalled()
  press('Full', 'radio')
  expect(await screen.findByText('Call Jo')).toBeTruthy()
  expect(core.argsOf('ai:processTranscript')).toHaveLength(1)
})

test('a recording that could not be transcribed is kept, and tried again from its file', async () => {
  core.answer({ voiceNote: { transcribe: () => ({ ok: false, error: 'No OpenAI key set.', reason: 'no_key' }) } })
  const { unmount } = render(<Shown />)
  await recordOne()
  expect((await screen.findByRole('alert')).textContent).toContain('to add the missing key')
  // As after a new start.
  unmount()
  useVoiceActivity.setState({ byWidget: {} })
  core.answer({ voiceNote: { transcribe: () => heard } })
  render(<Shown />)
  press('Try again')
  expect(await screen.findByText('summary!')).toBeTruthy()
  expect(core.argsOf('files:ingestBuffer')).toHaveLength(1)
})

test('nothing is lost when the widget goes away or the window may close', async () => {
  const { unmount } = render(<Shown />)
  press('Voice')
  await screen.findByRole('button', { name: 'Stop' })
  await act(() => flushPage())
  expect(stored().fileId).toBe('f1')
  unmount()
  await waitFor(() => expect(stored()).toMatchObject({ fileId: 'f2', transcript: 'Call Jo' }))
  expect(core.argsOf('files:delete')).toEqual([['f1']])
})

test('a recording goes on in the full view, and whoever leaves it is told that it has ended', async () => {
  const { rerender, unmount } = render(<Shown key="desk" />)
  press('Voice')
  await screen.findByRole('button', { name: 'Stop' })
  rerender(<Shown key="full view" />)
  await act(async () => {})
  expect([screen.queryByRole('button', { name: 'Stop' }) !== null, useNoticeStore.getState().notice]).toEqual([true, null])
  unmount()
  await waitFor(() => expect(stored()).toMatchObject({ fileId: 'f1', transcript: 'Call Jo' }))
  expect(useNoticeStore.getState().notice?.text).toMatch(/^The recording ended/)
})

test('a recording goes to the disk while it is made, and an end by force leaves it in its widget', async () => {
  const grown: { id: string; at: number; widgetId: string | null }[] = []
  const recordings = {
    grow: (part: RecordedPart) => void grown.push(part),
    forget: () => {},
    takeCutOff: () => [{ fileId: 'cut', widgetId: 'w' }],
  }
  core.answer({ recordings, widgets: { get: () => widget } })
  vi.useFakeTimers({ shouldAdvanceTime: true })
  render(<Shown />)
  press('Voice')
  await screen.findByRole('button', { name: 'Stop' })
  await act(() => vi.advanceTimersByTimeAsync(20_000))
  vi.useRealTimers()
  // Nothing more was said.
  expect(grown).toMatchObject([{ at: 0, widgetId: 'w' }])
  fireEvent.click(screen.getByRole('button', { name: 'Stop' }))
  await waitFor(() => expect(core.argsOf('recordings:forget')).toEqual([[grown[0]?.id]]))

  useWidgetStore.setState({ widgets: [widget] })
  await bringBackRecordings()
  expect(core.argsOf('recordings:takeCutOff')).toEqual([[expect.arrayContaining([grown[0]?.id])]])
  expect(stored()).toMatchObject({ fileId: 'cut', transcript: '' })
})

test('whoever leaves for another organisation while recording leaves the sound behind', async () => {
  const { unmount } = render(<Shown />)
  press('Voice')
  await screen.findByRole('button', { name: 'Stop' })
  await act(() => flushPage())
  useOrgStore.setState({ activeOrgId: 'other' })
  unmount()
  await act(async () => {})
  useOrgStore.setState({ activeOrgId: PERSONAL_ORG_ID })
  expect([stored().fileId, core.argsOf('files:ingestBuffer').length, core.argsOf('files:delete')]).toEqual(['f1', 1, []])
})

test('a refused microphone is explained and stores nothing', async () => {
  core.answer({ media: { micStatus: () => 'denied' } })
  render(<Shown />)
  press('Video')
  expect((await screen.findByRole('alert')).textContent).toMatch(/^Camera \+ microphone access denied or unavailable: /)
  expect(core.argsOf('widgets:update')).toEqual([])
})

test('what was added from a voice note is offered again once Undo has taken it back', async () => {
  const call = { id: 'p', kind: 'create-work-item', title: 'Call Jo' }
  const content = JSON.stringify({ transcript: 'Call Jo', proposals: [call] })
  const item = { ...call, id: 'made', kind: 'work_item' } as never
  core.answer({ workItems: { create: () => item, list: () => [], get: () => item, setState: () => item } })
  useWidgetStore.setState({ widgets: [{ ...widget, content }] })
  render(<Shown />)
  fireEvent.click(await screen.findByRole('button', { name: 'Add' }))
  await waitFor(() => expect(stored().proposals).toEqual([]))
  await act(() => useUndoStore.getState().undo())
  expect(stored().proposals).toMatchObject([call])
})

test('the words of a note that were added elsewhere go with Undo, and what was written since stays', async () => {
  useWidgetStore.setState({ widgets: [{ ...widget, kind: 'note', content: 'Old' }] })
  const content = () => useWidgetStore.getState().widgets[0]?.content ?? ''
  await appendToWidget({ ...widget, kind: 'note', content: 'Old' }, { ...readNote(''), transcript: 'Ring Jo', mode: 'full' })
  expect(content()).toMatch(/^Old\n\n--- .*\nRing Jo$/)
  await useWidgetStore.getState().update(widget.id, { content: `First\n${content()}` })
  await useUndoStore.getState().undo()
  expect(content()).toBe('First\nOld')
})

test('text is added below what is there', () => {
  const now = new Date(2027, 0, 1)
  expect(appended(' ', 'Hi', 'full', now)).toBe(`--- Voice note (full) · ${now.toLocaleString()} ---\nHi`)
  expect(appended('Old', 'Hi', 'full', now)).toMatch(/^Old\n\n--- /)
})
