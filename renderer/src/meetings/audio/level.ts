// How loud a microphone is right now, and for how long it has given nothing but zeros.
const READ_EVERY_MS = 150

/** Ends with the returned function. */
export function watchLevel(stream: MediaStream, tell: (peak: number, silentMs: number) => void): () => void {
  const context = new AudioContext()
  const analyser = context.createAnalyser()
  context.createMediaStreamSource(stream).connect(analyser)
  void context.resume()
  const samples = new Float32Array(analyser.fftSize)
  let silentSince = Date.now()
  const clock = setInterval(() => {
    analyser.getFloatTimeDomainData(samples)
    const peak = samples.reduce((most, sample) => Math.max(most, Math.abs(sample)), 0)
    const now = Date.now()
    if (peak > 0) silentSince = now
    tell(peak, now - silentSince)
  }, READ_EVERY_MS)
  return () => {
    clearInterval(clock)
    void context.close().catch(() => {})
  }
}

const BARS = 5
/** 0.001 lights one bar of five, 0.32 and more all. */
export const litBars = (peak: number): number => (peak <= 0 ? 0 : Math.min(BARS, Math.max(1, Math.ceil(2 * Math.log10(peak * 1000)))))
