// Records a message and sends it through team chat. The recording is kept until it has been sent or thrown away.
import { withLength } from '../../../../shared/meetings/webmLength.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { isTalking } from '../../lib/peers/talking.ts'
import { GrowingSound } from '../../lib/sound/growingSound.ts'
import { uploadChatAttachment, useMessagingStore } from '../../messages/index.ts'
import { endStream, openMicrophone } from '../audio/microphone.ts'
import { useMeetingCaptureStore } from '../recording.ts'
import { NO_MESSAGE, type Teammate, useMessageRecorder } from './recorderStore.ts'

interface Recorded {
  bytes: Uint8Array
  mime: string
  durationMs: number
}
interface Running {
  recorder: MediaRecorder
  stream: MediaStream
  slices: Blob[]
  text: string
  recorded: Recorded | null
  growing: GrowingSound
}
let running: Running | null = null
const set = useMessageRecorder.setState

async function openStream(video: boolean): Promise<{ stream: MediaStream; kind: 'voice' | 'video' } | null> {
  if (video) {
    const stream = await openMicrophone({ width: { ideal: 640 }, height: { ideal: 360 } }).catch(() => null)
    if (stream) return { stream, kind: 'video' }
  }
  const stream = await openMicrophone().catch(() => null)
  return stream && { stream, kind: 'voice' }
}

/** Answers with a sentence when nothing was begun. */
export async function recordMessage(teammate: Teammate | null, { text, video }: { text: string; video: boolean }): Promise<string | null> {
  if (!teammate) return 'Pick a teammate to send it to.'
  if (!useMessagingStore.getState().token) return 'Sign in to send a message.'
  if (isTalking() || useMeetingCaptureStore.getState().status !== 'idle') return 'Your microphone is in use by a call or a recording.'
  const opened = await openStream(video)
  if (!opened) return `Could not access your ${video ? 'camera or microphone' : 'microphone'}. Check your system permissions.`
  const { stream, kind } = opened
  // The user may have closed the question while the system asked.
  if (useMessageRecorder.getState().status !== 'choosing') {
    endStream(stream)
    return null
  }
  const slices: Blob[] = []
  const recorder = new MediaRecorder(stream)
  recorder.ondataavailable = ({ data }) => data.size > 0 && slices.push(data)
  recorder.start(250)
  const growing = new GrowingSound(slices, recorder.mimeType || (kind === 'video' ? 'video/webm' : 'audio/webm'))
  running = { recorder, stream, slices, text: text.trim(), recorded: null, growing }
  set({ status: 'recording', teammate, kind, startedAt: Date.now(), preview: kind === 'video' ? stream : null, error: null })
  return null
}

async function stopRecorder(own: Running): Promise<Recorded> {
  const durationMs = Date.now() - useMessageRecorder.getState().startedAt
  if (own.recorder.state !== 'inactive') {
    const stopped = new Promise((done) => own.recorder.addEventListener('stop', done, { once: true }))
    own.recorder.stop()
    await stopped
  }
  endStream(own.stream)
  own.growing.stop()
  const { kind } = useMessageRecorder.getState()
  const bytes = withLength(new Uint8Array(await new Blob(own.slices).arrayBuffer()), durationMs)
  return { bytes, durationMs, mime: own.recorder.mimeType || (kind === 'video' ? 'video/webm' : 'audio/webm') }
}

async function deliver({ text, recorded }: Running, { handle, name }: Teammate): Promise<string | null> {
  const { token, startDm, sendToConversation } = useMessagingStore.getState()
  if (!token || !recorded) return 'Sign in to send a message.'
  const { kind } = useMessageRecorder.getState()
  const started = await startDm(handle)
  if (!started.ok) return `Could not open a conversation with ${name}.`
  const { bytes, mime, durationMs } = recorded
  const fileName = kind === 'video' ? 'message-video.webm' : 'message.webm'
  const stored = await uploadChatAttachment(token, started.id, { kind, name: fileName, mime, ext: '.webm', bytes })
  if (!stored?.id) return 'Could not upload the message.'
  const attachment = { kind, id: stored.id, name: fileName, mimeType: mime, sizeBytes: stored.sizeBytes ?? bytes.length, durationMs }
  return sendToConversation(started.id, text, attachment) ? null : 'Could not send the message.'
}

export async function sendMessage(): Promise<void> {
  const own = running
  const { teammate, status } = useMessageRecorder.getState()
  if (!own || !teammate || (status !== 'recording' && status !== 'kept')) return
  set({ status: 'sending', preview: null, error: null })
  own.recorded ??= await stopRecorder(own)
  const error = await deliver(own, teammate)
  if (running !== own) return
  if (error) return set({ status: 'kept', error })
  running = null
  void own.growing.forget()
  set(NO_MESSAGE)
  showNotice({ text: `Sent to ${teammate.name}.` }, 5000)
}

export function discardMessage(): void {
  const own = running
  running = null
  if (own) {
    if (own.recorder.state !== 'inactive') own.recorder.stop()
    endStream(own.stream)
    own.growing.stop()
    void own.growing.forget()
  }
  set(NO_MESSAGE)
}
