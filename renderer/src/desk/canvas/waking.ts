// Brings the bodies of mounted widgets to life: first those in sight that show little without it, and when the window has nothing else
// to do the others, one at a time.
import { flushSync } from 'react-dom'
import { widgetById } from '../../lib/stores/widgets.ts'
import { bodyOfKind } from '../../lib/widgetBodies.ts'
import { enliven, isLive } from '../frame/liveFrames.ts'

/** At first, and whenever the user does something. */
const WAKE_BUDGET_MS = 6
/** More than the time of one picture, as long as nothing moves. */
const QUIET_WAKE_BUDGET_MS = 24
/** For those that load apart. Each picture in between would hold up the pages as well. */
const APART_WAKE_BUDGET_MS = 120

const { scheduling } = navigator as { scheduling?: { isInputPending(options: { includeContinuous: boolean }): boolean } }
const isInputPending = () => !!scheduling?.isInputPending({ includeContinuous: true })

const loadsApart = (id: string): boolean => !!bodyOfKind(widgetById(id)?.kind ?? '')?.loadsApart

function isWholeAtRest(id: string): boolean {
  const widget = widgetById(id)
  return !!widget && !!bodyOfKind(widget.kind)?.isWholeAtRest?.(widget)
}

interface Surroundings {
  mounted: () => readonly string[]
  /** Nothing moves, nothing is about to be mounted, and the widgets are near enough to be used. */
  isQuiet: () => boolean
  /** Tells for one widget after another whether it is in sight. */
  isSeen: () => (id: string) => boolean
}

export class Waking {
  readonly #desk: Surroundings
  readonly #awaited = new WeakSet<object>()
  #frame = 0
  #idle = 0

  constructor(desk: Surroundings) {
    this.#desk = desk
  }

  start = (): void => {
    if (this.#frame || !this.#desk.isQuiet()) return
    this.#frame = requestAnimationFrame(() => {
      // What has just been mounted is seen first.
      this.#frame = requestAnimationFrame(() => this.#wakeSeen(WAKE_BUDGET_MS))
    })
  }

  #asleep(): string[] {
    return this.#desk.mounted().filter((id) => !isLive(id) && this.#hasCode(id))
  }

  #wakeSeen(budget: number): void {
    this.#frame = 0
    if (!this.#desk.isQuiet()) return
    const isSeen = this.#desk.isSeen()
    const due = this.#asleep().filter((id) => isSeen(id) && !isWholeAtRest(id))
    if (!due.length) {
      this.#wakeOthersLater()
      return
    }
    const start = performance.now()
    const apart = due.filter(loadsApart)
    for (const id of apart.length ? apart : due) {
      // At once, so that the time it takes is known before the next one begins.
      flushSync(() => enliven(id))
      if (performance.now() - start > (isInputPending() ? WAKE_BUDGET_MS : apart.length ? APART_WAKE_BUDGET_MS : budget)) break
    }
    this.#frame = requestAnimationFrame(() => this.#wakeSeen(QUIET_WAKE_BUDGET_MS))
  }

  #wakeOthersLater(): void {
    this.#idle ||= requestIdleCallback(() => {
      this.#idle = 0
      if (this.#frame || !this.#desk.isQuiet()) return
      const isSeen = this.#desk.isSeen()
      const asleep = this.#asleep()
      // One out of sight that is whole as it is can wait until somebody comes by.
      const next = asleep.find(isSeen) ?? asleep.find((id) => !isWholeAtRest(id))
      if (!next) return
      flushSync(() => enliven(next))
      this.#wakeOthersLater()
    })
  }

  /** Whether the body can come alive at once. Otherwise it is looked at again when its code has come. */
  #hasCode(id: string): boolean {
    const body = bodyOfKind(widgetById(id)?.kind ?? '')
    if (!body || body.isSettled) return true
    if (!this.#awaited.has(body)) {
      this.#awaited.add(body)
      void body
        .load()
        .catch(() => {})
        .then(this.start)
    }
    return false
  }
}
