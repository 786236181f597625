// What is typed or set in a widget, as steps of the desk: there its field has gone, and with it the undo of the browser.
import { widgetById } from '../../lib/stores/widgets.ts'
import { forgetUndo, type UndoEntry, useUndoStore } from '../../lib/undo/undo.ts'
import { undoKeyIntent } from '../../lib/undo/undoKeys.ts'
import { hasWords, isWritten } from '../../lib/widgetFrame/bodyHelpers.ts'
import { widgetName } from '../../lib/widgetKinds.ts'
import { type ContentStep, recordContentStep } from './contentStep.ts'

/** Whoever stops to think for longer begins another step, and so does whoever lets go of a slider. */
const PAUSE_MS = { words: 5000, choice: 1000 }

interface Step {
  content: ContentStep
  entry: UndoEntry
  /** The field that it is typed in; null when that was left, and for a button. */
  field: Element | null
  at: number
}

const isTakenBack = ({ event }: { event?: Event | undefined }) =>
  (event instanceof KeyboardEvent && undoKeyIntent(event) !== null) ||
  (event instanceof InputEvent && event.inputType.startsWith('history'))

export class DraftSteps {
  readonly #form: Pick<ContentStep, 'widgetId' | 'merge' | 'save'>
  #steps: Step[] = []

  constructor(form: Pick<ContentStep, 'widgetId' | 'merge' | 'save'>) {
    this.#form = form
  }

  /** The newest one, as long as nothing else was done since. */
  #open(): Step | undefined {
    const { past, future } = useUndoStore.getState()
    const step = this.#steps.at(-1)
    return step && !future.length && past.at(-1) === step.entry ? step : undefined
  }

  /** Something is about to change, or has just been; `contentBefore` is asked where a new step begins. */
  begin(contentBefore: () => string): void {
    const { activeElement } = document
    const field = isWritten(activeElement) ? activeElement : null
    const now = Date.now()
    const open = this.#open()
    const pause = hasWords(field) ? PAUSE_MS.words : PAUSE_MS.choice
    // What the field itself takes back is no new step.
    if (open && (isTakenBack(window) || (field && open.field === field && now - open.at < pause))) {
      open.at = now
      return
    }
    const before = contentBefore()
    const widget = widgetById(this.#form.widgetId)
    const content = { ...this.#form, label: `Edit ${widget ? `“${widgetName(widget)}”` : 'a work widget'}`, before, after: before }
    const step = { content, entry: recordContentStep(content), field, at: now }
    field?.addEventListener('blur', () => (step.field = null), { once: true })
    this.#steps = [...this.#steps, step].slice(-100)
  }

  /** What it has become. Where that is what was there before, nothing is left to take back. */
  keep(content: string): void {
    const step = this.#steps.at(-1)
    if (!step) return
    step.content.after = content
    if (content !== step.content.before || !this.#open()) return
    this.#steps.pop()
    forgetUndo(step.entry)
  }

  /** For whoever has both contents at hand. What came from others between two changes is in neither step. */
  change(before: string, after: string): void {
    if (this.#steps.at(-1)?.content.after !== before) this.#steps = []
    this.begin(() => before)
    this.keep(after)
  }

  /** Other content came: what is typed from here on is another step, and theirs is in none. `mine` is what was typed until now. */
  end(mine: string | null): void {
    if (mine !== null && this.#steps.length) this.keep(mine)
    this.#steps = []
  }
}
