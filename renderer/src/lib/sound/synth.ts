// The parts that every sound is made of: notes with an envelope, and short bursts of noise.

/** An exponential ramp cannot start or end at 0. */
const SILENCE = 0.0001

export interface Note {
  /** Hertz; with `to` it glides there within `glide` seconds. */
  from: number
  to?: number
  glide?: number
  type?: OscillatorType
  /** Loudness at its peak. */
  peak: number
  /** All in seconds after the sound begins. */
  start?: number
  attack: number
  end: number
  stop: number
  /** Cents. */
  detune?: number
  /** Trembles by so many hertz, so many times a second. */
  vibrato?: { by: number; rate: number }
}

export function playNote(context: AudioContext, note: Note): void {
  const now = context.currentTime
  const start = now + (note.start ?? 0)
  const oscillator = context.createOscillator()
  const gain = context.createGain()
  oscillator.type = note.type ?? 'sine'
  oscillator.frequency.setValueAtTime(note.from, start)
  if (note.to && note.glide) oscillator.frequency.exponentialRampToValueAtTime(note.to, start + note.glide)
  if (note.detune) oscillator.detune.value = note.detune
  gain.gain.setValueAtTime(SILENCE, start)
  gain.gain.exponentialRampToValueAtTime(Math.max(SILENCE, note.peak), now + note.attack)
  gain.gain.exponentialRampToValueAtTime(SILENCE, now + note.end)
  oscillator.connect(gain).connect(context.destination)
  if (note.vibrato) {
    const tremble = context.createOscillator()
    const depth = context.createGain()
    tremble.frequency.value = note.vibrato.rate
    depth.gain.value = note.vibrato.by
    tremble.connect(depth).connect(oscillator.frequency)
    tremble.start(start)
    tremble.stop(now + note.stop)
  }
  oscillator.start(start)
  oscillator.stop(now + note.stop)
}

export interface Noise {
  seconds: number
  /** The loudness of sample `n` of `count`. */
  shape: (n: number, count: number) => number
  gain: number
  filter?: { type: BiquadFilterType; frequency: number; q: number }
}

export function playNoise(context: AudioContext, { seconds, shape, gain, filter }: Noise): void {
  const count = Math.max(1, Math.floor(context.sampleRate * seconds))
  const buffer = context.createBuffer(1, count, context.sampleRate)
  const samples = buffer.getChannelData(0)
  for (let n = 0; n < count; n++) samples[n] = (Math.random() * 2 - 1) * shape(n, count)
  const source = context.createBufferSource()
  source.buffer = buffer
  const level = context.createGain()
  level.gain.value = gain
  let last: AudioNode = source
  if (filter) {
    const node = context.createBiquadFilter()
    node.type = filter.type
    node.frequency.value = filter.frequency
    node.Q.value = filter.q
    last = last.connect(node)
  }
  last.connect(level).connect(context.destination)
  source.start()
}
