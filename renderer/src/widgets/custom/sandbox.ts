// The shut-in pages of custom widgets. A page that leaves the screen is kept for a few seconds: its last words still arrive, it is there
// at once when the user comes back, and one that loops without end can be ended by the core, which no longer reaches a removed frame.
import { pageHostOf } from '../../../../shared/customWidgets/pageHost.ts'
import { api } from '../../lib/api/index.ts'
import { onceWritten } from './build.ts'
import { makePageFrame, PageProcess } from './pageProcess.ts'

const KEPT_MS = 12_000
const LAST_WORDS_MS = 600
const ASK_MS = 5000
/** The core ends a loop after ten seconds; who is silent for longer has no process any more. */
const MOST_UNANSWERED = 4

export interface SandboxListener {
  /** Not yet checked: whoever made the page may say anything. */
  message(data: unknown): void
  loaded(): void
  /** Its process has ended. */
  ended(): void
}
type Parent = Element & { moveBefore?(child: Element, before: Element | null): void }

/** How long the browser counts a press. */
const PRESS_MS = 5000
let lastOwnPress = Number.NEGATIVE_INFINITY
/** What this page sees happened in it: of a press inside a frame it hears nothing. */
for (const type of ['pointerdown', 'pointerup', 'keydown'])
  addEventListener(
    type,
    () => {
      lastOwnPress = performance.now()
    },
    { capture: true, passive: true },
  )

let waitingRoom: Parent | undefined
export function roomForWaiting(): Parent {
  if (waitingRoom?.isConnected) return waitingRoom
  waitingRoom = document.createElement('div')
  waitingRoom.setAttribute('aria-hidden', 'true')
  Object.assign((waitingRoom as HTMLElement).style, {
    position: 'fixed',
    width: '0',
    height: '0',
    overflow: 'hidden',
    visibility: 'hidden',
  })
  document.body.append(waitingRoom)
  return waitingRoom
}

/** Unlike inserting, moving leaves the page as it is. */
function moveInto(parent: Parent, element: Element) {
  if (parent.moveBefore && element.isConnected && parent.isConnected) parent.moveBefore(element, null)
  else parent.append(element)
}

const waiting = new Map<string, Sandbox>()

/** By its window. To ask every frame for its own at each message takes longer than all the rest. */
const pages = new Map<unknown, Sandbox>()
/** Still on their way: who asks such a frame for its window has the browser make one for the empty page that stands there until then. */
const coming = new Set<Sandbox>()
addEventListener('message', ({ source, data }) => {
  if (!source || source === window) return
  for (const page of coming) {
    if (page.element.contentWindow !== source) continue
    page.arrive()
    break
  }
  pages.get(source)?.hear(data)
})

interface SandboxPage {
  id: string
  /** Another query is another page. */
  query: string
  /** It may ask the web. */
  net: boolean
}
const keyOf = (id: string, query: string) => `${id}?${query}`

export class Sandbox {
  readonly element: HTMLIFrameElement
  /** The page has begun to work. */
  isReady = false
  /** The state that it has, as JSON. */
  knows: string | undefined
  /** Somebody has typed in it what it does not keep yet. */
  holdsWords = false
  readonly #key: string
  /** For a frame whose page is given to it. */
  #fill: (() => void) | undefined
  readonly #process = PageProcess.take()
  #window: Window | null = null
  /** Each waits for the answer to one `save()`. */
  readonly #savers: (() => void)[] = []
  #listener: SandboxListener | null = null
  #lifeline: MessagePort | undefined
  #hasLoaded = false
  #end: ReturnType<typeof setTimeout> | undefined
  #asking: ReturnType<typeof setInterval> | undefined

  private constructor({ id, query, net }: SandboxPage) {
    this.#key = keyOf(id, query)
    const host = pageHostOf(id)
    // What may ask the web has other rules, which only come with an address.
    const keeper = net ? undefined : this.#process.takeKeeper()
    this.element = keeper ?? makePageFrame()
    this.element.addEventListener('load', this.#onLoad)
    if (keeper) {
      this.#fill = () =>
        onceWritten(id, () => {
          api.customWidget.page(host, query).then(
            (payload) => this.post({ type: 'page', payload }),
            (fault: unknown) => console.warn('[custom widgets] a page could not be read:', fault),
          )
        })
      this.#fill()
    } else {
      // An address before the frame stands in the page spares the browser an empty page first.
      onceWritten(id, () => {
        this.element.src = this.#process.addressOf(`zv-widget://${host}/?${query}`)
      })
    }
  }

  /** The page that waits since it was last shown, unless the widget has been changed. */
  static open(page: SandboxPage): Sandbox {
    const key = keyOf(page.id, page.query)
    // An earlier version says its last words and is not heard any more.
    for (const [other, earlier] of waiting)
      if (other !== key && other.startsWith(keyOf(page.id, '')))
        setTimeout(() => void earlier.save(ASK_MS).then(() => earlier.mute()), LAST_WORDS_MS)
    const known = waiting.get(key)
    waiting.delete(key)
    if (!known) return new Sandbox(page)
    clearTimeout(known.#end)
    return known
  }

  /**
   * Whether somebody has just pressed something in the page. "perhaps": something outside was pressed as well, and a page can
   * take the keyboard by itself to make that look like a press inside.
   */
  wasPressed(): 'yes' | 'no' | 'perhaps' {
    if (navigator.userActivation?.isActive !== true || document.activeElement !== this.element) return 'no'
    return performance.now() - lastOwnPress > PRESS_MS ? 'yes' : 'perhaps'
  }

  show(place: Element, listener: SandboxListener) {
    this.#listener = listener
    this.#moveInto(place)
  }

  #moveInto(place: Element) {
    moveInto(place, this.element)
    // A browser that cannot move a frame gives it another window.
    if (this.#window || this.#fill) this.arrive()
    else coming.add(this)
  }

  /** Its window is known from now on. */
  arrive() {
    coming.delete(this)
    pages.delete(this.#window)
    this.#window = this.element.contentWindow
    pages.set(this.#window, this)
  }

  hear(data: unknown) {
    // The widget has loaded its page anew.
    const type = (data as { type?: unknown } | null)?.type
    if (this.#fill && type === 'empty') this.#fill()
    else if (type === 'saved') this.#savers.shift()?.()
    else this.#listener?.message(data)
  }

  post(message: object) {
    if (coming.has(this)) this.arrive()
    this.#window?.postMessage({ __ombriHost: 1, ...message }, '*')
  }

  /** What the page would tell in a moment, it tells now. One that hangs is not waited for. */
  async save(longest = LAST_WORDS_MS) {
    if (!this.isReady) return
    const { promise, resolve } = Promise.withResolvers<void>()
    this.#savers.push(resolve)
    const late = setTimeout(resolve, longest)
    this.post({ type: 'save' })
    await promise
    clearTimeout(late)
  }

  /** Its messages are still heard. */
  leave() {
    this.element.title = ''
    this.#moveInto(roomForWaiting())
    waiting.get(this.#key)?.remove()
    waiting.set(this.#key, this)
    this.#end = setTimeout(() => this.remove(), KEPT_MS)
  }

  mute() {
    if (waiting.get(this.#key) === this) this.#listener = null
  }

  remove() {
    clearTimeout(this.#end)
    if (waiting.get(this.#key) === this) waiting.delete(this.#key)
    coming.delete(this)
    pages.delete(this.#window)
    this.#listener = null
    this.#cutLifeline()
    void this.#process.leave(roomForWaiting()).then(() => this.element.remove())
  }

  readonly #onLoad = () => {
    if (!this.element.src) return
    this.element.style.opacity = ''
    this.arrive()
    this.#process.entered()
    this.#cutLifeline()
    const { port1, port2 } = new MessageChannel()
    let unanswered = 0
    // A page that has gone to an address of its own is none of ours, and answers nothing.
    let isOurs = !this.#hasLoaded
    this.#hasLoaded = true
    port1.onmessage = ({ data }) => {
      this.holdsWords = data === 1
      unanswered = 0
      isOurs = true
    }
    this.#lifeline = port1
    this.#asking = setInterval(() => {
      if (isOurs && unanswered++ < MOST_UNANSWERED) return port1.postMessage(0)
      this.#cutLifeline()
      this.#listener?.ended()
    }, ASK_MS)
    this.#window?.postMessage({ __ombriHost: 1, type: 'hold' }, '*', [port2])
    port1.postMessage(0)
    this.#listener?.loaded()
  }

  #cutLifeline() {
    this.holdsWords = false
    clearInterval(this.#asking)
    this.#lifeline?.close()
  }
}
