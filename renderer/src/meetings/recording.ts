// A meeting recorded with the microphone. What was said is on disk before anything else is tried with it.

import type { AudioTake } from '../../../shared/meetings/records.ts'
import type { TimeBlock } from '../../../shared/records/timeBlock.ts'
import { api } from '../lib/api/index.ts'
import { formatFullMoment } from '../lib/dates.ts'
import { onFlush } from '../lib/link/flush.ts'
import { showNotice } from '../lib/notice/notices.ts'
import { createWindowStore } from '../lib/storeKit/createWindowStore.ts'
import { endStream, isWithheld, openMicrophone } from './audio/microphone.ts'
import { MeetingAudioRecorder, type RecordedTrack } from './audio/recorder.ts'
import { meetingAt, placeOf } from './bookedMeetings.ts'
import { openMeetingRecord, useMeetingsStore } from './meetingsStore.ts'
import { transcribeTakes } from './record/transcribeTakes.ts'

interface RecordingState {
  status: 'idle' | 'opening' | 'recording' | 'saving'
  title: string
  startedAt: number
}
export const useRecording = createWindowStore<RecordingState>(() => ({ status: 'idle', title: '', startedAt: 0 }))

const YOU = 'You'
interface Running {
  recorder: MeetingAudioRecorder
  stream: MediaStream
  meetingId: string | null
  /** What the calendar says is going on. */
  booked: Promise<TimeBlock | null>
}
let running: Running | null = null

const messageOf = (fault: unknown) => (fault instanceof Error && fault.message) || String(fault)
const tell = (text: string) => showNotice({ text, icon: 'error' }, 12_000)

export async function startQuickRecording(): Promise<void> {
  if (useRecording.getState().status !== 'idle') return
  useRecording.setState({ status: 'opening' })
  let stream: MediaStream | null = null
  try {
    stream = await openMicrophone()
    if (await isWithheld(stream))
      throw new Error('no sound comes from it. Allow OmbrixDesk to use it in the privacy settings of your system')
    const recorder = new MeetingAudioRecorder()
    const booked = meetingAt(recorder.startedAt)
    running = { recorder, stream, meetingId: null, booked }
    recorder.tap(YOU, stream)
    void booked.then((block) => block?.title && running?.booked === booked && useRecording.setState({ title: block.title }))
    useRecording.setState({
      status: 'recording',
      startedAt: recorder.startedAt,
      title: `Meeting · ${formatFullMoment(Date.now())}`,
    })
  } catch (fault) {
    if (stream) endStream(stream)
    running = null
    useRecording.setState({ status: 'idle' })
    tell(`The microphone could not be used: ${messageOf(fault)}.`)
  }
}

/** The meeting is made with the first tracks; later ones replace them. */
async function keep(tracks: readonly RecordedTrack[], { meetingId: known, booked }: Running): Promise<string> {
  const place = placeOf(await booked)
  const { title, startedAt } = useRecording.getState()
  const durationSec = Math.round((Date.now() - startedAt) / 1000)
  const { create, update } = useMeetingsStore.getState()
  const id = known ?? (await create({ title, durationSec, ...place })).id
  if (known) await update(known, { durationSec })
  const takes: AudioTake[] = tracks.map(({ speaker, offsetMs, mimeType, bytes }) => ({ speaker, offsetMs, mimeType, bytes }))
  await api.meetings.saveAudioTakes(id, takes)
  return id
}

/** One save at a time, or two of them would make two meetings. */
let saving: Promise<unknown> = Promise.resolve()
async function keepSoFar(): Promise<void> {
  const own = running
  if (!own || useRecording.getState().status !== 'recording') return
  const tracks = await own.recorder.soFar()
  if (tracks.length) own.meetingId = await keep(tracks, own)
}
// The window may be about to close.
onFlush(() => {
  saving = saving.then(keepSoFar).catch((fault) => console.warn('[meetings] the recording so far could not be saved:', fault))
  return saving
})

export async function stopQuickRecording(): Promise<void> {
  const own = running
  if (!own || useRecording.getState().status !== 'recording') return
  useRecording.setState({ status: 'saving' })
  try {
    const tracks = await own.recorder.stop()
    await saving
    if (!tracks.length) return tell('Nothing was recorded — the recorder could not start on this machine.')
    const id = await keep(tracks, own)
    openMeetingRecord(id)
    void transcribe(id)
  } catch (fault) {
    tell(`The recording could not be saved: ${messageOf(fault)}`)
  } finally {
    endStream(own.stream)
    running = null
    useRecording.setState({ status: 'idle' })
  }
}

async function transcribe(id: string): Promise<void> {
  const meeting = await api.meetings.get(id)
  if (!meeting) return
  const answer = await transcribeTakes(meeting, () => {}).catch((fault) => ({ ok: false as const, error: messageOf(fault) }))
  if (!answer.ok) return tell(`The recording is kept, but not transcribed. ${answer.error}`)
  await useMeetingsStore.getState().update(id, { transcript: answer.transcript, summary: answer.summary })
}
