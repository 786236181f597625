// What lies around a text, such as its page and the looks of its headings, changes in steps among those of its words: Undo takes back
// what was done last, whichever of them it was.
import { closeHistory } from '@tiptap/pm/history'
import type { EditorState, Transaction } from '@tiptap/pm/state'
import { Step, StepMap, StepResult } from '@tiptap/pm/transform'

export type Around = Readonly<Record<string, unknown>>

/** No word moves. All steps are at one place, so that the letters of a header are one step like those of any other text. */
const NO_WORDS = new StepMap([0, 0, 0])

/** `null` stands for what is not there. */
class AroundStep extends Step {
  readonly before: Around
  readonly after: Around
  constructor(before: Around, after: Around) {
    super()
    this.before = before
    this.after = after
  }
  apply(doc: Parameters<Step['apply']>[0]) {
    return StepResult.ok(doc)
  }
  override getMap() {
    return NO_WORDS
  }
  invert() {
    return new AroundStep(this.after, this.before)
  }
  map() {
    return this
  }
  toJSON() {
    return { stepType: 'around', before: this.before, after: this.after }
  }
  static override fromJSON(_schema: unknown, { before, after }: { before: Around; after: Around }) {
    return new AroundStep(before, after)
  }
}
Step.jsonID('around', AroundStep)

/** `isTyped`: goes on with the letter before it. What was chosen is a step of its own. */
export function changeAround({ tr }: EditorState, around: Around | null, patch: Around, isTyped: boolean): Transaction {
  const before = Object.fromEntries(Object.keys(patch).map((key) => [key, around?.[key] ?? null]))
  // It suggests no words either.
  tr.step(new AroundStep(before, patch)).setMeta('tracked', true)
  return isTyped ? tr : closeHistory(tr)
}

/** What the transaction changed there; null for nothing. */
export function aroundAfter(transaction: Transaction, around: Around | null): Around | null {
  const steps = transaction.steps.filter((step) => step instanceof AroundStep)
  if (!steps.length) return null
  const next = Object.assign({}, around, ...steps.map(({ after }) => after)) as Around
  return Object.fromEntries(Object.entries(next).filter(([, value]) => value !== null))
}
