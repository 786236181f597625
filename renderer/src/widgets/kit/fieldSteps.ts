// The undo of a text field into which others write. The browser's own counts letters: once theirs have come it takes back nothing, and its
// redo puts one's own words in again, in pieces.
import { mergeTexts } from '../../../../shared/mergeTexts.ts'

/** What is typed without such a pause is one step. */
const PAUSE_MS = 1000
const MOST_STEPS = 100

export class FieldSteps {
  /** From then on the browser's undo is not to be had. */
  isNeeded = false
  #past: string[] = []
  #future: string[] = []
  #until = 0

  /** `before` is what stood there until now. */
  note(before: string, now = Date.now()): void {
    if (now >= this.#until || !this.#past.length) this.#past = [...this.#past, before].slice(-MOST_STEPS)
    this.#until = now + PAUSE_MS
    this.#future = []
  }
  /** The browser has taken something back by itself. */
  forget(): void {
    this.#past = []
    this.#future = []
  }
  /** Undo takes back only what was typed here. */
  takeIn(before: string, text: string): void {
    this.isNeeded = true
    this.#until = 0
    const follow = (step: string) => mergeTexts(before, step, text)
    this.#past = this.#past.map(follow)
    this.#future = this.#future.map(follow)
  }

  travel(intent: 'undo' | 'redo', text: string): string | undefined {
    const [from, to] = intent === 'undo' ? [this.#past, this.#future] : [this.#future, this.#past]
    const step = from.pop()
    if (step === undefined) return undefined
    to.push(text)
    this.#until = 0
    return step
  }
}
