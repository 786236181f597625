// The comments that came with the words of a file belong to their step: Undo takes away both, and Redo brings both again.
import type { EditorState, Transaction } from '@tiptap/pm/state'
import { Step, StepMap, StepResult } from '@tiptap/pm/transform'
import type { DocComment } from '../../../../shared/records/document.ts'
import { isFromSteps } from '../steps.ts'

export class FiledStep extends Step {
  readonly comments: readonly DocComment[]
  readonly isThere: boolean
  constructor(comments: readonly DocComment[], isThere: boolean) {
    super()
    this.comments = comments
    this.isThere = isThere
  }
  apply(doc: Parameters<Step['apply']>[0]) {
    return StepResult.ok(doc)
  }
  override getMap() {
    return StepMap.empty
  }
  invert() {
    return new FiledStep(this.comments, !this.isThere)
  }
  map() {
    return this
  }
  toJSON() {
    return { stepType: 'filed', comments: this.comments, isThere: this.isThere }
  }
  static override fromJSON(_schema: unknown, { comments, isThere }: { comments: readonly DocComment[]; isThere: boolean }) {
    return new FiledStep(comments, isThere)
  }
}
Step.jsonID('filed', FiledStep)

/** Goes with the step before it, which has brought the words. It suggests none. */
export function noteFiled({ tr }: EditorState, comments: readonly DocComment[]): Transaction {
  return tr.step(new FiledStep(comments, true)).setMeta('appendedTransaction', tr).setMeta('tracked', true)
}

/** What a step taken back, or done again, says of such comments. */
export const filedBy = (transaction: Transaction): readonly FiledStep[] =>
  isFromSteps(transaction) ? transaction.steps.filter((step) => step instanceof FiledStep) : []
