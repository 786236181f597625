// A countdown as it is kept: what has run, and since when it runs again. Time is the difference of two clocks, never a count.
import { isObject, parseJson } from '../../../../shared/records/common.ts'

export interface TimerContent {
  targetSec: number
  elapsedSec: number
  state: 'idle' | 'running' | 'paused' | 'done'
  startedAt: number | null
}
const STATES = ['idle', 'running', 'paused', 'done'] as const
export const NEW_TIMER: TimerContent = { targetSec: 1500, elapsedSec: 0, state: 'idle', startedAt: null }

export function readTimer(content: string): TimerContent {
  const read = parseJson(content)
  const { targetSec, elapsedSec, state, startedAt } = isObject(read) ? read : {}
  const known = STATES.find((one) => one === state) ?? 'idle'
  return {
    targetSec: typeof targetSec === 'number' && targetSec >= 1 ? Math.floor(targetSec) : NEW_TIMER.targetSec,
    elapsedSec: typeof elapsedSec === 'number' && elapsedSec > 0 ? elapsedSec : 0,
    state: known,
    startedAt: known === 'running' && typeof startedAt === 'number' ? startedAt : null,
  }
}

export const elapsedOf = ({ elapsedSec, state, startedAt }: TimerContent, now: number): number =>
  state === 'running' && startedAt !== null ? elapsedSec + (now - startedAt) / 1000 : elapsedSec

export const CUES = [60, 30, 10, 5, 4, 3, 2, 1] as const
export function cueTone(seconds: number): { frequency: number; gain: number } {
  return { frequency: seconds <= 5 ? 880 : seconds === 10 ? 760 : 660, gain: 0.12 + (1 - seconds / 60) * 0.08 }
}

/** 1:05:09, 25:00, 0:07 */
export function clockText(seconds: number): string {
  const whole = Math.ceil(Math.max(0, seconds))
  const [hours, minutes, rest] = [Math.floor(whole / 3600), Math.floor(whole / 60) % 60, whole % 60]
  const two = (value: number) => String(value).padStart(2, '0')
  return hours ? `${hours}:${two(minutes)}:${two(rest)}` : `${minutes}:${two(rest)}`
}
