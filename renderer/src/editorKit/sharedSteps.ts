// The steps of a body that several people write in. The shared document keeps them; here they look like those of any other editor.
import type { LiveEditing } from '../lib/documents/liveEditing.ts'
import { EditHistory, endOfRun } from './history.ts'

const PAUSE_MS = 1000

export class SharedSteps<Step> extends EditHistory<Step> {
  readonly #live: LiveEditing
  readonly #withBody: (step: Step, body: LiveEditing['body']) => Step
  #run: { id: string; until: number } | null = null
  #begun: Step | undefined

  /** `withBody`: the step with the shared body as this editor reads it. */
  constructor(live: LiveEditing, withBody: (step: Step, body: LiveEditing['body']) => Step) {
    super()
    this.#live = live
    this.#withBody = withBody
  }

  override get canUndo(): boolean {
    return this.#live.undo.canUndo
  }
  override get canRedo(): boolean {
    return this.#live.undo.canRedo
  }
  override record(step: Step, run?: string, now = Date.now()): void {
    const goesOn = run !== undefined && this.#run?.id === run && now < this.#run.until
    if (!goesOn) this.#live.undo.checkpoint()
    this.#run = run === undefined ? null : { id: run, until: endOfRun(run, now, PAUSE_MS) }
    this.#begun = step
  }
  /** Nothing of it has reached the others yet. */
  override drop(): Step | undefined {
    this.#run = null
    return this.#begun && this.#withBody(this.#begun, this.#live.body)
  }
  override endRun(): void {
    this.#run = null
  }
  override undo(current: Step): Step | undefined {
    return this.#travel(current, this.canUndo, () => this.#live.undo.undo())
  }
  override redo(current: Step): Step | undefined {
    return this.#travel(current, this.canRedo, () => this.#live.undo.redo())
  }
  #travel(current: Step, isPossible: boolean, run: () => void): Step | undefined {
    this.#run = null
    if (!isPossible) return undefined
    run()
    return this.#withBody(current, this.#live.body)
  }
}
