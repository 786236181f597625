// A short thump to hear and, where the trackpad can do it, one to feel.
import { api } from '../api/index.ts'
import { getSoundPrefs } from './preferences.ts'
import { playNote } from './synth.ts'

export type HapticKind = 'light' | 'medium' | 'rigid' | 'success' | 'warning'

const thumps: Record<HapticKind, readonly (readonly [frequency: number, duration: number, weight: number, offset: number])[]> = {
  light: [[140, 22, 0.7, 0]],
  medium: [[110, 32, 1, 0]],
  rigid: [[90, 18, 1.2, 0]],
  success: [
    [140, 22, 0.9, 0],
    [220, 30, 1, 55],
  ],
  warning: [
    [100, 18, 1, 0],
    [100, 18, 1, 60],
    [100, 24, 1, 120],
  ],
}

let context: AudioContext | undefined
let device: Promise<boolean> | undefined

export function playHapticCue(kind: HapticKind = 'light'): void {
  const { enabled, volume } = getSoundPrefs()
  if (enabled) {
    try {
      context ??= new AudioContext()
      if (context.state === 'suspended') void context.resume().catch(() => {})
      for (const [from, duration, weight, offset] of thumps[kind]) {
        const start = offset / 1000
        const end = start + duration / 1000
        playNote(context, { from, peak: 0.45 * volume * weight, start, attack: start + 0.003, end, stop: end + 0.02 })
      }
    } catch {
      // No sound on this computer.
    }
  }
  // Asked once; everyone who asks meanwhile waits for the same answer.
  device ??= Promise.resolve(api.haptics.available()).then(
    (answer) => answer === true,
    () => false,
  )
  void device.then(async (there) => there && (await api.haptics.fire(kind))).catch(() => {})
}

export const hapticMedium = () => playHapticCue('medium')
export const hapticSuccess = () => playHapticCue('success')
export const hapticWarning = () => playHapticCue('warning')
