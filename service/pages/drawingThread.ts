// Pages are drawn one after the other beside the thread that serves everybody, and a finished one is kept.
import { once } from 'node:events'
import { Worker } from 'node:worker_threads'
import { Refusal } from '../rights.ts'
import type { ShownShare } from './desks.ts'
import type { Drawing } from './drawing.ts'

const MOST_DRAWING_MS = 3000
const MOST_KEPT_LETTERS = 2 ** 26
const KEPT_MS = 10 * 60_000
const MOST_MEMORY_MB = 512
const MOST_WAITING = 50

export class DrawingThread {
  #thread: Worker | null = null
  #last: Promise<unknown> = Promise.resolve()
  #waiting = 0
  /** By address, as long as the content is the same. */
  #kept = new Map<string, { content: string; drawn: Promise<ShownShare | null>; until: number }>()

  /** Null when it takes too long. */
  draw(drawing: Drawing): Promise<ShownShare | null> {
    const { path, view, content } = drawing
    const address = `${path} ${view ?? ''}`
    const known = this.#kept.get(address)
    if (known?.content === content && known.until > Date.now()) return known.drawn
    if (this.#waiting >= MOST_WAITING) throw new Refusal(503, 'Too many pages are opened just now. Try again in a moment.')
    this.#waiting++
    const drawn = this.#last.then(() => this.#run(drawing)).finally(() => this.#waiting--)
    this.#last = drawn.catch(() => this.#kept.delete(address))
    this.#kept.delete(address)
    this.#kept.set(address, { content, drawn, until: Date.now() + KEPT_MS })
    this.#forgetOldest()
    return drawn
  }
  #forgetOldest() {
    let letters = 0
    for (const [address, { content }] of [...this.#kept].reverse()) {
      letters += address.length + content.length
      if (letters > MOST_KEPT_LETTERS) this.#kept.delete(address)
    }
  }

  async #run(drawing: Drawing): Promise<ShownShare | null> {
    const thread = this.#thread ?? (await this.#start())
    const tooLong = new AbortController()
    const timer = setTimeout(() => tooLong.abort(), MOST_DRAWING_MS)
    try {
      thread.postMessage(drawing)
      const [share] = await once(thread, 'message', { signal: tooLong.signal })
      return share
    } catch (error) {
      this.#thread = null
      // It ends with all that it has called.
      void thread.terminate()
      if (tooLong.signal.aborted) return null
      throw error
    } finally {
      clearTimeout(timer)
    }
  }
  async #start(): Promise<Worker> {
    const { address, IS_DRAWING } = await import('./drawing.ts')
    const thread = new Worker(new URL(address), { workerData: IS_DRAWING, resourceLimits: { maxOldGenerationSizeMb: MOST_MEMORY_MB } })
    // Who waits for a page hears of it too.
    thread.on('error', (error) => console.error('[pages]', error.message))
    await once(thread, 'message')
    thread.unref()
    this.#thread = thread
    return thread
  }
}
