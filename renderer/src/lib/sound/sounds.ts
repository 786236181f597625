// Small sounds that confirm what the user did, made on the spot. A sound that cannot play is simply not heard.
import { getSoundPrefs, isSoundOn, type SoundPack } from './preferences.ts'
import { type Note, playNoise, playNote } from './synth.ts'

let shared: AudioContext | undefined

function play(make: (context: AudioContext, volume: number) => void): void {
  if (!isSoundOn()) return
  try {
    shared ??= new AudioContext()
    if (shared.state === 'suspended') void shared.resume().catch(() => {})
    make(shared, getSoundPrefs().volume)
  } catch {
    // No sound on this computer.
  }
}

const playOne = (note: Note) => play((context, volume) => playNote(context, { ...note, peak: note.peak * volume }))

/** Hertz, milliseconds, loudness; `offset` milliseconds from now. */
export function playTone(frequency = 660, duration = 120, gain = 0.12, offset = 0): void {
  const start = offset / 1000
  const end = start + duration / 1000
  playOne({ from: frequency, peak: gain, start, attack: start + 0.01, end, stop: end + 0.02 })
}

type Cue = readonly (readonly [frequency: number, duration: number, gain: number, offset: number])[]
const cue = (notes: Cue) => () => {
  for (const note of notes) playTone(...note)
}

export const playSuccessChime = cue([
  [660, 140, 0.16, 0],
  [880, 140, 0.18, 180],
  [1100, 240, 0.2, 360],
])
export const playConfirmCue = cue([
  [660, 70, 0.09, 0],
  [880, 90, 0.11, 70],
])
export const playDismissCue = cue([
  [660, 70, 0.08, 0],
  [440, 90, 0.08, 70],
])
/** A section was added. */
export const playSectionCue = cue([
  [330, 90, 0.07, 0],
  [495, 140, 0.09, 90],
])
/** A desk was marked done. */
export const playCompletionFanfare = cue([
  [523, 90, 0.1, 0],
  [659, 90, 0.11, 90],
  [784, 90, 0.12, 180],
  [1047, 240, 0.14, 270],
])
/** Any other widget was added. */
export const playAddBlip = cue([[880, 50, 0.06, 0]])

export const playSonarPing = () => playOne({ from: 900, to: 560, glide: 0.18, peak: 0.1, attack: 0.008, end: 0.34, stop: 0.36 })
export const playPowerUp = () => playOne({ from: 220, to: 1320, glide: 0.5, peak: 0.14, attack: 0.05, end: 0.55, stop: 0.6 })
export const playPowerDown = () => playOne({ from: 880, to: 220, glide: 0.3, peak: 0.1, attack: 0.04, end: 0.32, stop: 0.34 })

const packs: Record<SoundPack, (context: AudioContext, level: number) => void> = {
  soft: (context, level) => playNote(context, { from: 180, to: 110, glide: 0.04, peak: 0.5 * level, attack: 0.005, end: 0.05, stop: 0.07 }),
  mechanical: (context, level) => playNoise(context, { seconds: 0.012, shape: (n) => Math.exp(-n / 40), gain: level }),
  typewriter: (context, level) => {
    playNoise(context, { seconds: 0.008, shape: (n) => Math.exp(-n / 25), gain: 0.6 * level })
    playNote(context, { type: 'triangle', from: 420, to: 180, glide: 0.08, peak: 0.25 * level, attack: 0.005, end: 0.09, stop: 0.1 })
  },
  bubble: (context, level) =>
    playNote(context, { from: 420, to: 900, glide: 0.05, peak: 0.35 * level, attack: 0.008, end: 0.06, stop: 0.08 }),
  marimba: (context, level) => {
    playNote(context, { from: 520, peak: 0.45 * level, attack: 0.004, end: 0.12, stop: 0.14 })
    playNote(context, { from: 2080, peak: 0.45 * 0.18 * level, attack: 0.004, end: 0.06, stop: 0.08 })
  },
  whisper: (context, level) =>
    playNoise(context, {
      seconds: 0.045,
      shape: (n, count) => (n < 0.2 * count ? n / (0.2 * count) : Math.exp(-(n - 0.2 * count) / (0.35 * count))),
      gain: 0.55 * level,
      filter: { type: 'lowpass', frequency: 1100, q: 0.6 },
    }),
  vapor: (context, level) => {
    const filter = { type: 'bandpass', frequency: 2000, q: 1.4 } as const
    playNoise(context, { seconds: 0.05, shape: (n, count) => Math.exp(-n / (0.25 * count)), gain: 0.35 * level, filter })
    for (const detune of [0, 7]) {
      const times = { start: 0.005, glide: 0.13, attack: 0.035, end: 0.22, stop: 0.24 }
      playNote(context, { from: 523, to: 784, peak: 0.18 * level, detune, ...times })
    }
  },
  stardust: (context, level) => {
    playNote(context, { from: 1400, to: 2400, glide: 0.06, peak: 0.22 * level, attack: 0.005, end: 0.1, stop: 0.12 })
    playNote(context, { from: 3200, start: 0.018, peak: 0.1 * level, attack: 0.025, end: 0.08, stop: 0.1 })
  },
  crystal: (context, level) => {
    playNote(context, { from: 1320, peak: 0.3 * level, attack: 0.003, end: 0.22, stop: 0.24 })
    playNote(context, { from: 2640, peak: 0.3 * 0.32 * level, attack: 0.003, end: 0.14, stop: 0.16 })
  },
  halo: (context, level) =>
    playNote(context, { from: 660, vibrato: { by: 4, rate: 7 }, peak: 0.32 * level, attack: 0.035, end: 0.18, stop: 0.2 }),
}

/** Plays a pack once, also while the typing click is off. */
export const previewSoundPack = (pack: SoundPack) => play((context, volume) => (packs[pack] ?? packs.soft)(context, 0.4 * volume))

export function playTypingClick(): void {
  const { typingClick, typingClickStyle } = getSoundPrefs()
  if (typingClick) previewSoundPack(typingClickStyle)
}
