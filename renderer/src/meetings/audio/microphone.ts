// The way to the microphone: the system is asked first, so that its own question comes up where there is one.
import { api } from '../../lib/api/index.ts'

/** Rejects when the user or the system says no, or when there is no device. */
export async function openMicrophone(video: false | MediaTrackConstraints = false): Promise<MediaStream> {
  const status = await api.media.micStatus().catch(() => 'unknown')
  if (status === 'denied' || (status === 'unknown' && !(await api.media.askMicrophone().catch(() => true)))) {
    throw new Error('the system does not allow it')
  }
  return navigator.mediaDevices.getUserMedia({ audio: true, video })
}

export const endStream = (stream: MediaStream): void => {
  for (const track of stream.getTracks()) track.stop()
}

const PROBE_MS = 1200
const READ_EVERY_MS = 50

/** Nothing but zeros: a quiet room is never that quiet, so the system withholds the microphone. */
export async function isWithheld(stream: MediaStream): Promise<boolean> {
  const context = new AudioContext()
  try {
    await context.resume()
    const analyser = context.createAnalyser()
    context.createMediaStreamSource(stream).connect(analyser)
    const samples = new Float32Array(analyser.fftSize)
    for (let left = PROBE_MS; left > 0; left -= READ_EVERY_MS) {
      await new Promise((done) => setTimeout(done, READ_EVERY_MS))
      analyser.getFloatTimeDomainData(samples)
      if (samples.some((sample) => sample !== 0)) return false
    }
    return true
  } catch {
    // Without a way to listen the recording goes ahead.
    return false
  } finally {
    await context.close().catch(() => {})
  }
}
