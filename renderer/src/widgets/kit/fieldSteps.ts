// The undo of a text field into which others write. The browser's own counts letters: once theirs have come it takes back nothing, and its
// redo puts one's own words in again, in pieces.
import { mergeTexts } from '../../../../shared/mergeTexts.ts'
import { undoKeyIntent } from '../../lib/undo/undoKeys.ts'
import { hasNothingToUndo } from '../../lib/undo/untouched.ts'

/** What is typed without such a pause is one step. */
const PAUSE_MS = 1000
const MOST_STEPS = 100

/** What stood there before and after the user's own words, and nobody else's. */
interface Step {
  from: string
  to: string
}

export class FieldSteps {
  /** From then on the browser's undo is not to be had. */
  #isNeeded = false
  #past: Step[] = []
  #future: Step[] = []
  #until = 0

  note(from: string, to: string, now = Date.now()): void {
    const last = this.#past.at(-1)
    if (last && now < this.#until) last.to = to
    else this.#past = [...this.#past, { from, to }].slice(-MOST_STEPS)
    this.#until = now + PAUSE_MS
    this.#future = []
  }
  /** The browser has taken something back by itself. */
  forget(): void {
    this.#past = []
    this.#future = []
  }
  /** Others have written in it: what is typed from here on is another step. */
  takeIn(): void {
    this.#isNeeded = true
    this.#until = 0
  }

  /** What a key means here. Where nothing was typed it is left to the steps around the field. */
  intentOf(event: KeyboardEvent): 'undo' | 'redo' | null {
    const isLeft = !this.#isNeeded || (!this.#past.length && !this.#future.length && hasNothingToUndo(event.target))
    return isLeft ? null : undoKeyIntent(event)
  }

  /** Undo takes back only what was typed here. */
  travel(intent: 'undo' | 'redo', text: string): string | undefined {
    const [past, future] = intent === 'undo' ? [this.#past, this.#future] : [this.#future, this.#past]
    const step = past.pop()
    if (!step) return undefined
    const wanted = step.to === text ? step.from : mergeTexts(step.to, step.from, text)
    future.push({ from: text, to: wanted })
    this.#until = 0
    return wanted
  }
}
