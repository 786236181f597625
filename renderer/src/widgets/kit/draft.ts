// What is typed into a widget: on the screen at once, in the database after a pause or as soon as somebody asks for it.
import { mergeTexts } from '../../../../shared/mergeTexts.ts'
import { noteWriting } from '../../lib/drafts.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { SavePause } from '../../lib/savePause.ts'
import { useWidgetStore, widgetById } from '../../lib/stores/widgets.ts'
import { widgetName } from '../../lib/widgetKinds.ts'
import { DraftSteps } from './draftSteps.ts'

export interface DraftForm<T> {
  read(content: string): T
  /** Null: there is nothing sound to save, and what is stored stays. */
  write(value: T): string | null
  /** Milliseconds after the last change. */
  delay?: number
  /** What becomes of text typed here when other content arrives before it was saved. */
  merge?(base: string, mine: string, theirs: string): string
  /** Writes the content, which was written from `began`; the widget store unless given. */
  save?(text: string, began: string): Promise<unknown>
  /** What is changed here can be undone on the desk. Other bodies record steps of their own. */
  hasSteps?: boolean
  /** Takes the change from `from` to `to` to a text that others have changed since; `merge` unless given. */
  mergeStep?(from: string, to: string, now: string): string
}

const RETRY_DELAY = 3000

/** A text on its way to the core, and what it was written from. */
interface Sent {
  text: string
  before: string
}

export class WidgetDraft<T> {
  readonly widgetId: string
  /** False: changes are not taken, and nothing is ever written. */
  isEditable = true
  #form: DraftForm<T>
  #value: T
  /** The content that the value here began from. */
  #saved: string
  #isChanged = false
  readonly #pause = new SavePause(() => this.#write())
  /** Texts on their way to the core. Its answer to an older one arrives after newer text was written, and must not wipe it. */
  #own = new Map<string, number>()
  #underWay = new Set<Promise<void>>()
  /** What the core has, and what it gets on top of that. */
  #kept: string
  #sent: Sent[] = []
  #watchers = new Set<() => void>()
  readonly #steps: DraftSteps | null

  constructor(widgetId: string, content: string, form: DraftForm<T>) {
    this.widgetId = widgetId
    this.#form = form
    this.#saved = content
    this.#kept = content
    this.#value = form.read(content)
    const { hasSteps, merge = mergeTexts, mergeStep = merge } = form
    const save = (text: string, began: string) => {
      // What is brought back may be a text that was sent a moment ago.
      this.#own.clear()
      return this.#save(text, began)
    }
    this.#steps = hasSteps ? new DraftSteps({ widgetId, merge: mergeStep, save }) : null
  }

  get value(): T {
    return this.#value
  }

  readonly watch = (run: () => void) => {
    this.#watchers.add(run)
    return () => void this.#watchers.delete(run)
  }

  readonly set = (next: T | ((before: T) => T)): void => {
    if (!this.isEditable) return
    const value = typeof next === 'function' ? (next as (before: T) => T)(this.#value) : next
    if (Object.is(value, this.#value)) return
    this.#steps?.begin(() => {
      // Of the change before this one, which is a step of its own.
      void this.#write()
      return this.#saved
    })
    this.#show(value)
    this.#noteChange()
  }

  /** For editors that keep the text themselves: something changed, to be read when it is saved. */
  readonly touch = (): void => {
    if (!this.isEditable) return
    this.#steps?.begin(() => this.#saved)
    this.#noteChange()
  }
  #noteChange() {
    noteWriting(this.widgetId)
    this.#isChanged = true
    this.#pause.touch(this.#form.delay)
  }

  /** The record's content, whenever it is seen. True when it came from elsewhere and changed the value. */
  take(content: string): boolean {
    if (content === this.#saved || this.#own.has(content) || this.#isExpected(content)) return false
    const base = this.#saved
    this.#saved = content
    this.#kept = content
    this.#sent = []
    const mine = this.#isChanged ? this.#form.write(this.#value) : null
    this.#steps?.end(mine)
    if (mine === null) {
      this.#isChanged = false
      this.#pause.clear()
      this.#show(this.#form.read(content))
      return true
    }
    this.#show(this.#form.read(this.#merge(base, mine, content)))
    return true
  }
  #merge(base: string, mine: string, theirs: string): string {
    return (this.#form.merge ?? mergeTexts)(base, mine, theirs)
  }

  /** Saves at once; settles when everything written so far has reached the core. */
  readonly flush = async (): Promise<void> => {
    this.#pause.clear()
    this.#write()
    await Promise.all(this.#underWay)
  }

  #show(value: T) {
    this.#value = value
    for (const run of [...this.#watchers]) run()
  }

  #write(): Promise<void> | undefined {
    if (!this.#isChanged) return undefined
    this.#isChanged = false
    const text = this.#form.write(this.#value)
    if (text !== null) this.#steps?.keep(text)
    if (text === null || text === this.#saved) return undefined
    const before = this.#saved
    this.#saved = text
    this.#own.set(text, (this.#own.get(text) ?? 0) + 1)
    const sent = { text, before }
    this.#sent.push(sent)
    const done = this.#save(text, before)
      .then(
        () => this.#noteKept(sent),
        () => this.#retry(sent),
      )
      .then(() => {
        this.#underWay.delete(done)
        // The record with this answer reaches the body a moment after the answer itself.
        setTimeout(() => this.#forget(text), 100)
      })
    this.#underWay.add(done)
    return done
  }

  #save(content: string, began: string): Promise<unknown> {
    return this.#form.save?.(content, began) ?? useWidgetStore.getState().update(this.widgetId, { content }, { began })
  }

  #forget(text: string) {
    const count = this.#own.get(text) ?? 0
    if (count > 1) this.#own.set(text, count - 1)
    else this.#own.delete(text)
  }

  /** As the core does it: a text that was written from another one than it has brings only what is new in it. */
  #put({ text, before }: Sent, onto: string): string {
    return onto === before ? text : this.#merge(before, text, onto)
  }
  /** The core has taken the next text, perhaps without an earlier one. */
  #isExpected(content: string): boolean {
    const [next] = this.#sent
    return next !== undefined && content === this.#put(next, this.#kept)
  }
  #noteKept(sent: Sent) {
    if (!this.#sent.includes(sent)) return
    this.#sent = this.#sent.filter((other) => other !== sent)
    this.#kept = this.#put(sent, this.#kept)
  }

  /**
   * The text stays on the screen and is tried again, unless something newer has taken its place. Newer texts that are on their way went on
   * from it, and arrive without its words.
   */
  #retry(sent: Sent) {
    if (!this.#sent.includes(sent)) return
    this.#sent = this.#sent.filter((other) => other !== sent)
    const widget = widgetById(this.widgetId)
    if (widget && widget.content !== sent.before && !this.#own.has(widget.content)) return
    this.#saved = this.#sent.reduce((content, next) => this.#put(next, content), this.#kept)
    this.#isChanged = true
    this.#pause.retry(RETRY_DELAY)
    const name = widget ? `“${widgetName(widget)}”` : 'A work widget'
    showNotice({ text: `${name} could not be saved yet. Your text is still here and is tried again.`, icon: 'warning' }, 8000)
  }
}
