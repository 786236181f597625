// Where a single letter is a command, a word may be typed by mistake. None of its letters is a command then, but for the first.
import { isLetter } from '../earlyKeys.ts'

/** Whoever writes a word is faster. */
const PAUSE_MS = 700
let wordAt = Number.NEGATIVE_INFINITY

/** For every key that comes. `isCommand`: a letter that is none begins a word, and others go on with it. */
export function isInWord(event: KeyboardEvent, isCommand: boolean): boolean {
  const goesOn = isLetter(event) && event.timeStamp - wordAt < PAUSE_MS
  if (goesOn || (!isCommand && /^\p{L}$/u.test(event.key))) wordAt = event.timeStamp
  return goesOn
}
