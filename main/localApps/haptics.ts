// Taps of a Mac's trackpad, through the system's own scripting host. Elsewhere there are none.
import { platform } from '../platform/contract.ts'
import { runProgram } from './script.ts'

/** The system's numbers: generic, alignment, level change. */
const PATTERNS: Readonly<Record<string, number>> = { warning: 1, success: 2 }
const script = (last: string) => `ObjC.import('AppKit')\nconst performer = $.NSHapticFeedbackManager.defaultPerformer\n${last}\n`
const ask = (last: string) => runProgram('/usr/bin/osascript', ['-l', 'JavaScript', '-'], 2000, script(last)).catch(() => '')

let found: Promise<boolean> | null = null

/** Looked for once in a run. */
export function isHapticsAvailable(): Promise<boolean> {
  found ??= platform().host.os === 'darwin' ? ask('!performer.isNil()').then((answer) => answer === 'true') : Promise.resolve(false)
  return found
}

export async function fireHaptic(feel: string): Promise<boolean> {
  if (!(await isHapticsAvailable())) return false
  const pattern = Object.hasOwn(PATTERNS, feel) ? PATTERNS[feel] : 0
  return (await ask(`performer.performFeedbackPatternPerformanceTime(${pattern}, 0)\ntrue`)) === 'true'
}
