// Records voice notes and turns them into text. It works by widget id, so that nothing is lost when the widget leaves the screen.
import type { RewriteMode, TranscriptionReason, TranscriptionResult } from '../../../../shared/meetings/transcription.ts'
import { withLength } from '../../../../shared/meetings/webmLength.ts'
import { api } from '../../lib/api/index.ts'
import { quitKeys } from '../../lib/computerWords.ts'
import { onFlush } from '../../lib/link/flush.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { GrowingSound } from '../../lib/sound/growingSound.ts'
import { useOrgStore } from '../../lib/stores/organisations.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { recordUndo } from '../../lib/undo/undo.ts'
import { endStream, openMicrophone, transcribeRecording } from '../../meetings/index.ts'
import { isBusy, setActivity, useVoiceActivity } from './activity.ts'
import { startCaptions } from './captions.ts'
import { type CaptureMode, EMPTY_NOTE, type VoiceNote } from './note.ts'

const messageOf = (fault: unknown) => (fault instanceof Error && fault.message) || String(fault)
const fail = (widgetId: string, error: string, reason: TranscriptionReason | null = null) =>
  setActivity(widgetId, { status: 'error', error, reason })
/** No fault leaves a widget busy for ever. */
const orFail = (widgetId: string, work: Promise<unknown>) =>
  work.catch((fault) => fail(widgetId, `The voice note could not be saved: ${messageOf(fault)}`))
export const keepNote = (widgetId: string, note: VoiceNote) =>
  useWidgetStore.getState().update(widgetId, { content: JSON.stringify(note) }, { record: false })

interface Running {
  recorder: MediaRecorder
  startedAt: number
  /** The recording up to now. */
  soFar(): Blob
  /** One that was saved when the window was hidden. */
  saved: string | null
  note: VoiceNote
  growing: GrowingSound
  orgId: string
}
const running = new Map<string, Running>()

// A film of ten minutes would otherwise be near 200 MB.
const VIDEO_BITS = 600_000

function refusal(captureMode: CaptureMode, fault: unknown): string {
  const reason = messageOf(fault)
  return captureMode === 'video'
    ? `Camera + microphone access denied or unavailable: ${reason}. On macOS: System Settings → Privacy & Security → Camera + Microphone → make sure OmbrixDesk is allowed.`
    : `Microphone access denied or unavailable: ${reason}`
}

export async function startRecording(widgetId: string, before: VoiceNote, captureMode: CaptureMode): Promise<void> {
  if (isBusy(widgetId)) return
  setActivity(widgetId, { status: 'opening' })
  let stream: MediaStream
  try {
    stream = await openMicrophone(captureMode === 'video' && { width: 640, height: 360 })
  } catch (fault) {
    return fail(widgetId, refusal(captureMode, fault))
  }
  // The widget has gone away while the system asked: nobody would see that it records.
  if (useVoiceActivity.getState().byWidget[widgetId]?.status !== 'opening') return endStream(stream)
  const slices: Blob[] = []
  const startedAt = Date.now()
  let endCaptions: (() => void) | null = null
  try {
    const recorder = new MediaRecorder(stream, captureMode === 'video' ? { videoBitsPerSecond: VIDEO_BITS } : {})
    const soFar = () => new Blob(slices, { type: recorder.mimeType || `${captureMode}/webm` })
    const note = { ...before, captureMode }
    recorder.ondataavailable = ({ data }) => data.size > 0 && slices.push(data)
    recorder.onstop = () => {
      const own = running.get(widgetId)
      running.delete(widgetId)
      endCaptions?.()
      endStream(stream)
      own?.growing.stop()
      // Its desk was left for another organisation, in whose Files it must not land: it was saved on the way there.
      if (own?.saved && own.orgId !== useOrgStore.getState().activeOrgId) {
        void own.growing.forget()
        return setActivity(widgetId, null)
      }
      const taking = takeRecording(widgetId, soFar(), Date.now() - startedAt, note, own?.saved ?? null, () => own?.growing.forget())
      void orFail(widgetId, taking)
    }
    // A device that is unplugged ends the recording, not what was said before.
    stream.getAudioTracks()[0]?.addEventListener('ended', () => stopRecording(widgetId))
    recorder.start(250)
    const growing = new GrowingSound(slices, recorder.mimeType || `${captureMode}/webm`, widgetId)
    running.set(widgetId, { recorder, startedAt, soFar, saved: null, note, growing, orgId: useOrgStore.getState().activeOrgId })
  } catch (fault) {
    endStream(stream)
    return fail(widgetId, refusal(captureMode, fault))
  }
  const show = (caption: string) => {
    const now = useVoiceActivity.getState().byWidget[widgetId]
    if (now?.status === 'recording') setActivity(widgetId, { ...now, caption })
  }
  setActivity(widgetId, { status: 'recording', startedAt, captureMode, stream, caption: null })
  void keepNote(widgetId, { ...before, captureMode }).catch(() => {})
  endCaptions = await startCaptions(show).catch(() => null)
  if (!running.has(widgetId)) endCaptions?.()
  else if (endCaptions) show('')
}

export function stopRecording(widgetId: string): void {
  const recorder = running.get(widgetId)?.recorder
  if (recorder && recorder.state !== 'inactive') recorder.stop()
  else if (useVoiceActivity.getState().byWidget[widgetId]?.status === 'opening') setActivity(widgetId, null)
}

const shown = new Set<string>()
/** For the time in which the note is on the screen. Nothing is recorded unseen, and whoever goes on speaking has to know. */
export function whileShown(widgetId: string): () => void {
  shown.add(widgetId)
  return () => {
    shown.delete(widgetId)
    // On its way between the desk and the full view it comes back at once.
    queueMicrotask(() => {
      if (shown.has(widgetId)) return
      const text = 'The recording ended when you left its voice note. What was said until then is kept there.'
      if (running.has(widgetId)) showNotice({ text, icon: 'mic' }, 8000)
      stopRecording(widgetId)
    })
  }
}

const nameFor = (blob: Blob) => `voice-note-${Date.now()}.${blob.type.includes('webm') ? 'webm' : 'm4a'}`
async function keepFile(blob: Blob, ms: number): Promise<{ id: string; bytes: Uint8Array }> {
  const bytes = withLength(new Uint8Array(await blob.arrayBuffer()), ms)
  const { id } = await api.files.ingestBuffer({ buffer: bytes, originalName: nameFor(blob), mimeType: blob.type })
  return { id, bytes }
}

// The window may be about to close. Nobody comes back for what is only in its memory.
onFlush(async () => {
  for (const [widgetId, own] of running) {
    const { id } = await keepFile(own.soFar(), Date.now() - own.startedAt)
    const isOver = running.get(widgetId) !== own
    const outdated = isOver ? id : own.saved
    if (!isOver) own.saved = id
    if (outdated) await api.files.delete(outdated)
    if (isOver) continue
    if (!own.note.transcript) await keepNote(widgetId, { ...own.note, fileId: id })
    await own.growing.forget()
  }
})

async function takeRecording(
  widgetId: string,
  blob: Blob,
  ms: number,
  before: VoiceNote,
  earlier: string | null,
  onKept: () => unknown,
): Promise<void> {
  setActivity(widgetId, { status: 'transcribing' })
  let file: Awaited<ReturnType<typeof keepFile>>
  try {
    file = await keepFile(blob, ms)
  } catch (fault) {
    return fail(widgetId, `Could not save recording: ${messageOf(fault)}`)
  }
  const kept: VoiceNote = { ...EMPTY_NOTE, fileId: file.id, captureMode: before.captureMode, mode: before.mode }
  let latest = kept
  const keep = (note: VoiceNote) => {
    latest = note
    return keepNote(widgetId, note)
  }
  // One that was never transcribed is a recording all the same.
  if (before.transcript || before.fileId) {
    recordUndo({ label: 'Record a voice note again', undo: () => keepNote(widgetId, before), redo: () => keepNote(widgetId, latest) })
  }
  // Kept before the long part, so that it can be tried again whatever happens.
  await keep(kept)
  void onKept()
  if (earlier) void api.files.delete(earlier).catch(() => {})
  await transcribe(widgetId, file.bytes, blob.type, { ...kept, durationSec: Math.round(ms / 1000) }, keep)
}

/** From the file that is kept. */
export async function transcribeAgain(widgetId: string, note: VoiceNote): Promise<void> {
  if (isBusy(widgetId) || !note.fileId) return
  setActivity(widgetId, { status: 'transcribing' })
  const file = await api.files.read(note.fileId).catch(() => 'failed' as const)
  if (file === 'failed') return fail(widgetId, 'The recording could not be read just now. It is kept: try again.')
  if (!file) return fail(widgetId, 'Recording file is missing on disk. Record again.')
  const mimeType = file.mimeType ?? `${note.captureMode}/webm`
  await orFail(
    widgetId,
    transcribe(widgetId, file.buffer, mimeType, note, (next) => keepNote(widgetId, next)),
  )
}

const REOPEN = `If this is the first time you've seen it, quit OmbrixDesk${quitKeys} and reopen — the renderer is running new code that the main process hasn't loaded yet.`

async function transcribe(
  widgetId: string,
  bytes: Uint8Array,
  mimeType: string,
  note: VoiceNote,
  keep: (note: VoiceNote) => Promise<unknown>,
): Promise<void> {
  const heard = await transcribeRecording(bytes, mimeType).catch(
    (fault): TranscriptionResult => ({ ok: false, error: `Transcription unavailable: ${messageOf(fault)}. ${REOPEN}`, reason: 'unknown' }),
  )
  if (!heard.ok) return fail(widgetId, heard.error, heard.reason)
  const { transcript, language } = heard
  const durationSec = heard.durationSec ?? note.durationSec
  if (!transcript) {
    await keep({ ...note, durationSec })
    return fail(widgetId, 'No words were heard in this recording. It is kept, so you can listen to it.')
  }
  setActivity(widgetId, { status: 'processing', mode: note.mode })
  const [rewritten, found] = await Promise.all([
    api.voiceNote.process({ transcript, mode: note.mode }).catch(() => null),
    api.voiceNote.extractActions({ transcript }).catch(() => null),
  ])
  const processedText = rewritten?.ok ? rewritten.text : transcript
  await keep({ ...note, transcript, language, durationSec, processedText, proposals: found?.ok ? found.proposals : [] })
  setActivity(widgetId, null)
}

export async function rewriteAs(widgetId: string, note: VoiceNote, mode: RewriteMode): Promise<void> {
  if (mode === note.mode || isBusy(widgetId)) return
  if (mode === 'full') {
    // Why another way of writing it failed concerns nobody any more.
    setActivity(widgetId, null)
    return void (await orFail(widgetId, keepNote(widgetId, { ...note, mode, processedText: note.transcript })))
  }
  setActivity(widgetId, { status: 'processing', mode })
  const answer = await api.voiceNote
    .process({ transcript: note.transcript, mode })
    .catch((fault) => ({ ok: false as const, error: messageOf(fault), reason: 'api' as const }))
  if (!answer.ok) return fail(widgetId, answer.error, answer.reason)
  await orFail(
    widgetId,
    keepNote(widgetId, { ...note, mode, processedText: answer.text }).then(() => setActivity(widgetId, null)),
  )
}
