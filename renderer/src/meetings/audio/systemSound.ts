// What this computer plays, as a second track: the other side of a call in another program.
import { api } from '../../lib/api/index.ts'
import { endStream } from './microphone.ts'

/** Under this name the core offers it beside the microphones. */
const LABEL = /OmbrixSystemSound/
const LOOK_MS = 200
const LOOKS = 10

async function openByName(): Promise<MediaStream | null> {
  for (let looks = 0; looks < LOOKS; looks++) {
    const found = (await navigator.mediaDevices.enumerateDevices()).find(({ kind, label }) => kind === 'audioinput' && LABEL.test(label))
    if (found) {
      // It is music and voices as they are: what cleans a microphone would take parts of them away.
      const plain = { echoCancellation: false, noiseSuppression: false, autoGainControl: false }
      return navigator.mediaDevices.getUserMedia({ audio: { deviceId: { exact: found.deviceId }, ...plain } })
    }
    await new Promise((done) => setTimeout(done, LOOK_MS))
  }
  return null
}
async function openByScreen(): Promise<MediaStream | null> {
  const stream = await navigator.mediaDevices.getDisplayMedia({ video: true, audio: true })
  for (const track of stream.getVideoTracks()) track.stop()
  const sound = stream.getAudioTracks()
  return sound.length ? new MediaStream(sound) : null
}

export interface SystemSound {
  stream: MediaStream
  end(): void
}
/** null where it cannot be heard: the recording then has the microphone alone. */
export async function openSystemSound(): Promise<SystemSound | null> {
  const release = () => void api.guestCapture.release().catch(() => {})
  try {
    const isOffered = await api.guestCapture.arm()
    const stream = isOffered ? await openByName() : api.platform === 'linux' ? null : await openByScreen()
    if (!stream) {
      release()
      return null
    }
    return {
      stream,
      end() {
        endStream(stream)
        release()
      },
    }
  } catch (fault) {
    console.warn('[meetings] the sound of this computer cannot be recorded:', fault)
    release()
    return null
  }
}
