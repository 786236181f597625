// Records somebody speaking, and keeps the recording in Files.
import { withLength } from '../../../../shared/meetings/webmLength.ts'
import { api } from '../../lib/api/index.ts'
import { onFlush } from '../../lib/link/flush.ts'
import { GrowingSound } from '../../lib/sound/growingSound.ts'
import { endStream, openMicrophone } from '../../meetings/index.ts'
import { startCaptions } from '../../widgets/index.ts'

export interface Sound {
  bytes: Uint8Array
  mimeType: string
  ms: number
  /** In Files, once it is kept there. */
  fileId: string | null
  /** Its first part, kept when the window was about to go. */
  earlier: string | null
  /** On the disk until it is in Files, or thrown away. */
  growing: GrowingSound
}
export interface SpeechRecording {
  startedAt: number
  stop(): void
  /** Comes when it was stopped, or when the microphone has gone. */
  ended: Promise<Sound>
}

const SLICE_MS = 250

export async function recordSpeech(onCaption: (caption: string) => void): Promise<SpeechRecording> {
  const stream = await openMicrophone()
  try {
    const recorder = new MediaRecorder(stream)
    const startedAt = Date.now()
    const slices: Blob[] = []
    let earlier: string | null = null
    let endCaptions: (() => void) | null = null
    const growing = new GrowingSound(slices, recorder.mimeType || 'audio/webm')
    const soFar = async (): Promise<Sound> => {
      const blob = new Blob(slices, { type: recorder.mimeType || 'audio/webm' })
      const ms = Date.now() - startedAt
      return { bytes: withLength(new Uint8Array(await blob.arrayBuffer()), ms), mimeType: blob.type, ms, fileId: null, earlier, growing }
    }
    // The window may be about to close, or is only hidden.
    const forget = onFlush(async () => {
      earlier = await keepSound(await soFar())
    })
    const ended = new Promise<Sound>((done, fail) => {
      recorder.ondataavailable = ({ data }) => data.size > 0 && slices.push(data)
      recorder.onstop = () => {
        forget()
        growing.stop()
        endCaptions?.()
        endStream(stream)
        soFar().then(done, fail)
      }
    })
    const stop = () => {
      if (recorder.state !== 'inactive') recorder.stop()
    }
    stream.getAudioTracks()[0]?.addEventListener('ended', stop)
    recorder.start(SLICE_MS)
    startCaptions(onCaption).then(
      (end) => {
        if (recorder.state === 'inactive') end?.()
        else endCaptions = end
      },
      () => {},
    )
    return { startedAt, stop, ended }
  } catch (fault) {
    endStream(stream)
    throw fault
  }
}

/** Once, however often it is asked for. */
export async function keepSound(sound: Sound): Promise<string> {
  if (!sound.fileId) {
    const file = { buffer: sound.bytes, originalName: `transcription-${Date.now()}.webm`, mimeType: sound.mimeType }
    sound.fileId = (await api.files.ingestBuffer(file)).id
    void sound.growing.forget()
    if (sound.earlier) void api.files.delete(sound.earlier).catch(() => {})
  }
  return sound.fileId
}
