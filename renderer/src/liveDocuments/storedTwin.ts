// Follows a shared document while only its stored body is shown, as on a desk: what is written there reaches the others, and theirs
// comes in.
import type { LiveDocMeta } from '../../../shared/service/liveDocuments.ts'
import { LiveDocument } from './liveDocument.ts'
import { giveWay } from './openDocuments.ts'
import { type Ancestor, RowOfDocument } from './rowOfDocument.ts'

const READ_AFTER_MS = 300

export class StoredTwin {
  readonly #row: RowOfDocument
  readonly #live: LiveDocument
  readonly #forget: () => void
  readonly #onEnd: () => void
  #timer: ReturnType<typeof setTimeout> | undefined
  #isKept = true
  #isEnded = false

  constructor(meta: LiveDocMeta, onEnd: () => void, opened: Ancestor | null) {
    this.#onEnd = onEnd
    this.#row = new RowOfDocument(meta, opened)
    const live: LiveDocument = new LiveDocument(meta, null, {
      onReady: () => void this.#row.takeIn(live),
      onKept: (isKept) => {
        this.#isKept = isKept
      },
      onCopy: (body, isOwn) => this.#row.keep(live, body, isOwn),
    })
    this.#live = live
    this.#forget = giveWay(meta.id, () => this.end())
  }

  /** Everything written here has arrived. */
  get isAtRest(): boolean {
    return this.#live.isReady && this.#isKept && !this.#timer
  }
  /** The stored body has changed. */
  read(): void {
    clearTimeout(this.#timer)
    this.#timer = setTimeout(() => {
      this.#timer = undefined
      if (this.#live.isReady && !this.#isEnded) void this.#row.takeIn(this.#live)
    }, READ_AFTER_MS)
  }
  end(): void {
    if (this.#isEnded) return
    this.#isEnded = true
    clearTimeout(this.#timer)
    this.#forget()
    this.#live.end()
    this.#onEnd()
  }
}
