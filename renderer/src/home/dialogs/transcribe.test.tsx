import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { answerCalls, type FakeCore } from '../../lib/api/fakeApi.ts'
import { usePromptStore } from '../../lib/prompt/prompts.ts'
import { TranscribeOverlay } from './TranscribeOverlay.tsx'

const heard = vi.hoisted(() => vi.fn())
const track = { stop: vi.fn(), addEventListener() {} }
vi.mock('../../meetings/index.ts', () => ({
  openMicrophone: async () => ({ getAudioTracks: () => [track] }),
  endStream: () => track.stop(),
  transcribeRecording: heard,
  saveMeetingTranscriptDoc: async () => 'doc',
}))

class Recorder {
  state = 'inactive'
  mimeType = 'audio/webm'
  ondataavailable = (_: { data: Blob }) => {}
  onstop = () => {}
  start() {
    this.state = 'recording'
  }
  stop() {
    this.state = 'inactive'
    this.ondataavailable({ data: new Blob(['sound']) })
    this.onstop()
  }
}

let core: FakeCore
let isFull = false
beforeEach(() => {
  vi.stubGlobal('MediaRecorder', Recorder)
  isFull = false
  core = answerCalls({
    files: {
      ingestBuffer: () => {
        if (isFull) throw new Error('the disk is full')
        return { id: 'sound' } as never
      },
    },
  })
})
afterEach(() => {
  cleanup()
  vi.unstubAllGlobals()
})
const kept = () => core.argsOf('files:ingestBuffer').length
const stop = async () => {
  await waitFor(() => expect((screen.getByTestId('home-transcribe-stop') as HTMLButtonElement).disabled).toBe(false))
  fireEvent.click(screen.getByTestId('home-transcribe-stop'))
}

test('a recording is tried again until it is stored and heard, and is stored once', async () => {
  isFull = true
  heard.mockResolvedValueOnce({ ok: false, error: 'no model' }).mockResolvedValueOnce({ ok: true, transcript: '', language: null })
  render(<TranscribeOverlay onClose={() => {}} />)
  await stop()
  await screen.findByText(/Could not save the recording: .*the disk is full/)
  isFull = false
  fireEvent.click(screen.getByText('Try again'))
  await screen.findByText('The recording is safe in Files, but transcription failed: no model')
  const before = kept()
  fireEvent.click(screen.getByText('Try again'))
  await screen.findByText('Silence. Nothing was heard.')
  expect(kept()).toBe(before)
})

test('closing while it records keeps what was said, gives the microphone back and transcribes nothing', async () => {
  heard.mockClear()
  const { unmount } = render(<TranscribeOverlay onClose={() => {}} />)
  await screen.findByTestId('home-transcribe-timer')
  track.stop.mockClear()
  unmount()
  await waitFor(() => expect(kept()).toBe(1))
  expect(track.stop).toHaveBeenCalled()
  expect(heard).not.toHaveBeenCalled()
})

test('a transcript that nobody has put anywhere is not thrown away unasked', async () => {
  heard.mockResolvedValueOnce({ ok: true, transcript: 'The last crane falls.', language: null })
  const onClose = vi.fn()
  render(<TranscribeOverlay onClose={onClose} />)
  await stop()
  await screen.findByText('The last crane falls.')
  fireEvent.click(screen.getByRole('button', { name: 'Close' }))
  expect(usePromptStore.getState().req).toMatchObject({ title: 'Discard this transcript?' })
  usePromptStore.getState().settle(null)
  await Promise.resolve()
  expect(onClose).not.toHaveBeenCalled()

  // Closed with the window, it is there again until it has its place.
  cleanup()
  render(<TranscribeOverlay onClose={onClose} />)
  expect([screen.getByText('The last crane falls.'), screen.queryByTestId('home-transcribe-stop')]).toMatchObject([{}, null])
  fireEvent.click(screen.getByTestId('home-transcribe-to-documents'))
  await waitFor(() => expect(onClose).toHaveBeenCalled())
  cleanup()
  render(<TranscribeOverlay onClose={onClose} />)
  expect(screen.getByTestId('home-transcribe-recording')).toBeTruthy()
})

test('closed while the words are still being heard, they are there next time', async () => {
  let hear = (_: object) => {}
  heard.mockReturnValueOnce(new Promise((done) => (hear = done)))
  const onClose = vi.fn(cleanup)
  render(<TranscribeOverlay onClose={onClose} />)
  await stop()
  await screen.findByTestId('home-transcribe-busy')
  await waitFor(() => expect(heard).toHaveBeenCalled())
  fireEvent.click(screen.getByRole('button', { name: 'Close' }))
  await waitFor(() => expect(onClose).toHaveBeenCalled())
  hear({ ok: true, transcript: 'Call Jo about the crane.', language: null })
  await new Promise((done) => setTimeout(done))
  render(<TranscribeOverlay onClose={onClose} />)
  expect(screen.getByText('Call Jo about the crane.')).toBeTruthy()
})
