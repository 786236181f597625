// Each custom widget's page runs in a process of its own, so that one which loops without end stops no other. To start a process takes
// several times as long as the page: those that a page has left are kept for the next one, each by an empty page of a few megabytes.
import { EMPTY_PAGE_HOST } from '../../../../shared/customWidgets/pageHost.ts'
import { newId } from '../../../../shared/newId.ts'
import { pageAddress } from '../../lib/link/pageAddress.ts'

export const MOST_FREE_PROCESSES = 10
/** One that does not load an empty page by then hangs. */
const LONGEST_LOAD_MS = 5000

const free: PageProcess[] = []
let inUse = 0

/** Without these a page could reach the window, or would show nothing. */
export function makePageFrame(): HTMLIFrameElement {
  const frame = document.createElement('iframe')
  frame.setAttribute('sandbox', 'allow-scripts')
  frame.setAttribute('credentialless', '')
  return frame
}

export class PageProcess {
  /** Pages under one name share a process. It is never used again, or a page could come to one that hangs. */
  readonly #name = newId()
  #keeper: HTMLIFrameElement | undefined

  static take(): PageProcess {
    inUse++
    return free.pop() ?? new PageProcess()
  }

  addressOf(page: string): string {
    return pageAddress(page).replace(/^https:\/\/[^.]+/, `https://${this.#name}`)
  }

  /** The frame that has kept the process ready, if there is one. Its page waits for a document. */
  takeKeeper(): HTMLIFrameElement | undefined {
    const keeper = this.#keeper
    this.#keeper = undefined
    keeper?.removeAttribute('width')
    keeper?.removeAttribute('height')
    return keeper
  }

  /** A page in a frame of its own is there and holds the process from now on. */
  entered() {
    this.takeKeeper()?.remove()
  }

  /** Its page may go as soon as this is done. */
  async leave(room: Element) {
    inUse--
    if (free.length < MOST_FREE_PROCESSES && (await this.#loadKeeper(room))) free.push(this)
    else this.entered()
  }

  #loadKeeper(room: Element): Promise<boolean> {
    const keeper = makePageFrame()
    // Its page can tell that it has not come to its place yet.
    keeper.width = '0'
    keeper.height = '0'
    // An empty page is white on a dark desk. Whoever has given it another shows it.
    keeper.style.opacity = '0'
    this.#keeper?.remove()
    this.#keeper = keeper
    return new Promise((done) => {
      const late = setTimeout(() => done(false), LONGEST_LOAD_MS)
      keeper.addEventListener('load', () => {
        clearTimeout(late)
        done(true)
      })
      keeper.src = this.addressOf(`zv-widget://${EMPTY_PAGE_HOST}/`)
      room.append(keeper)
    })
  }
}

/** Starts processes ahead of their pages until there are this many, one after another. */
export async function startProcesses(room: Element, wanted: number): Promise<void> {
  while (free.length + inUse < Math.min(wanted, MOST_FREE_PROCESSES)) {
    const before = free.length
    inUse++
    await new PageProcess().leave(room)
    // It could not be started: no use in trying on.
    if (free.length <= before) return
  }
}
