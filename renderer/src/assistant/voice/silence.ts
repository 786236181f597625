// Tells when somebody has finished speaking, or never began.
const WINDOW_SAMPLES = 1024
const SPEECH_LEVEL = 0.015
const NO_SPEECH_MS = 10_000

const levelOf = (samples: Float32Array): number => Math.sqrt(samples.reduce((sum, sample) => sum + sample * sample, 0) / samples.length)

/** `onSilence` is called once at most. The answer ends the watching. */
export function watchSilence(stream: MediaStream, silenceMs: number, onSilence: () => void): () => void {
  if (typeof AudioContext === 'undefined') return () => {}
  let context: AudioContext
  let analyser: AnalyserNode
  try {
    context = new AudioContext()
    analyser = context.createAnalyser()
    analyser.fftSize = WINDOW_SAMPLES
    context.createMediaStreamSource(stream).connect(analyser)
  } catch {
    const timer = setTimeout(onSilence, silenceMs + NO_SPEECH_MS)
    return () => clearTimeout(timer)
  }
  void context.resume()
  const samples = new Float32Array(WINDOW_SAMPLES)
  const startedAt = performance.now()
  let hasSpoken = false
  let silentSince: number | null = null
  let frame = 0
  const stop = () => {
    cancelAnimationFrame(frame)
    void context.close().catch(() => {})
  }
  const look = () => {
    analyser.getFloatTimeDomainData(samples)
    const now = performance.now()
    if (levelOf(samples) >= SPEECH_LEVEL) {
      hasSpoken = true
      silentSince = null
    } else silentSince ??= now
    const isDone = hasSpoken ? silentSince !== null && now - silentSince >= silenceMs : now - startedAt >= NO_SPEECH_MS
    if (!isDone) {
      frame = requestAnimationFrame(look)
      return
    }
    stop()
    onSilence()
  }
  frame = requestAnimationFrame(look)
  return stop
}
