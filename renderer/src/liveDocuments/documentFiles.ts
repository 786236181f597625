// The pictures of a shared document: their bytes go to the service when they are put in, and come from there.
import { api } from '../lib/api/index.ts'
import { useAccountStore } from '../lib/stores/account.ts'

const NAMED = /zv-file:\/\/([\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12})/g
const SOON_MS = 500
const LONGEST_WAIT_MS = 60_000

export const filesIn = (text: string): string[] => [...new Set([...text.matchAll(NAMED)].map(([, id]) => id as string))]

/** An edit holds what was written as plain letters. */
const letters = new TextDecoder('latin1')

interface Names {
  named: Iterable<string>
  own: Iterable<string>
}
export async function carryDocumentFiles(docId: string, { named, own }: Names): Promise<{ isDone: boolean }> {
  const { sessionToken } = useAccountStore.getState()
  if (!sessionToken) return { isDone: false }
  const headers = { authorization: `Bearer ${sessionToken}` }
  const { status, waiting, isUnfinished } = await api.workspaceSync.carryDocumentFiles(
    { id: docId, named: [...named], own: [...own] },
    headers,
  )
  return { isDone: status === 200 && !waiting && !isUnfinished }
}

export class DocumentFiles {
  readonly #docId: string
  readonly #named = new Set<string>()
  /** Put in here. What others name is theirs to send, or an id written into the text would fetch a private file. */
  readonly #own = new Set<string>()
  #timer: ReturnType<typeof setTimeout> | undefined
  #wait = SOON_MS
  #isEnded = false

  constructor(docId: string) {
    this.#docId = docId
  }

  noteEdit(update: Uint8Array, isForeign: boolean): void {
    const found = filesIn(letters.decode(update)).filter((id) => !this.#named.has(id))
    if (!found.length) return
    for (const id of found) {
      this.#named.add(id)
      if (!isForeign) this.#own.add(id)
    }
    this.#wait = SOON_MS
    this.#carrySoon()
  }
  end(): void {
    this.#isEnded = true
    clearTimeout(this.#timer)
    if (this.#own.size) void this.#carry()
  }

  #carrySoon(): void {
    clearTimeout(this.#timer)
    this.#timer = setTimeout(() => void this.#carry(), this.#wait)
  }
  /** Those of others may not be with the service yet. */
  async #carry(): Promise<void> {
    const { isDone } = await carryDocumentFiles(this.#docId, { named: this.#named, own: this.#own }).catch((error: unknown) => {
      console.error('[live documents] the pictures could not be sent or fetched:', error)
      return { isDone: false }
    })
    if (isDone || this.#isEnded) return
    this.#wait = Math.min(this.#wait * 2, LONGEST_WAIT_MS)
    this.#carrySoon()
  }
}
