// The pictures of a shared document: their bytes go to the service when they are put in, and come from there.
import { counted } from '../../../shared/counted.ts'
import type { LiveDocMeta } from '../../../shared/service/liveDocuments.ts'
import { api } from '../lib/api/index.ts'
import { documentOfLive } from '../lib/documents/liveTwins.ts'
import { showNotice } from '../lib/notice/notices.ts'
import { useAccountStore } from '../lib/stores/account.ts'

const NAMED = /zv-file:\/\/([\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12})/g
const SOON_MS = 500
const LONGEST_WAIT_MS = 60_000

export const filesIn = (text: string): string[] => [...new Set([...text.matchAll(NAMED)].map(([, id]) => id as string))]

/** An edit holds what was written as plain letters. */
const letters = new TextDecoder('latin1')

type Carried = { isDone: boolean; onlyHere: readonly { id: string; name: string }[] }
export async function carryDocumentFiles(files: Parameters<typeof api.workspaceSync.carryDocumentFiles>[0]): Promise<Carried> {
  const { sessionToken } = useAccountStore.getState()
  if (!sessionToken) return { isDone: false, onlyHere: [] }
  const headers = { authorization: `Bearer ${sessionToken}` }
  const { status, waiting, isUnfinished, onlyHere } = await api.workspaceSync.carryDocumentFiles(files, headers)
  return { isDone: status === 200 && !waiting && !isUnfinished, onlyHere }
}

export class DocumentFiles {
  readonly #meta: LiveDocMeta
  readonly #named = new Set<string>()
  /** Put in here. What others name is theirs to send, or an id written into the text would fetch a private file. */
  readonly #own = new Set<string>()
  readonly #agreed = new Set<string>()
  /** Once, and only where the pictures can be seen. */
  #asks: boolean
  #timer: ReturnType<typeof setTimeout> | undefined
  #wait = SOON_MS
  #isEnded = false

  constructor(meta: LiveDocMeta, isShown: boolean) {
    this.#meta = meta
    this.#asks = isShown && meta.role !== 'viewer' && meta.members.length > 1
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
    const { id, role, createdAt, inherited } = this.#meta
    const { isDone, onlyHere } = await carryDocumentFiles({
      id,
      named: [...this.#named],
      own: [...this.#own],
      agreed: [...this.#agreed],
      ...(role === 'owner' && !inherited && createdAt && { before: { documentId: documentOfLive(id) ?? id, at: createdAt } }),
    }).catch((error: unknown) => {
      console.error('[live documents] the pictures could not be sent or fetched:', error)
      return { isDone: false, onlyHere: [] }
    })
    if (this.#isEnded) return
    if (onlyHere.length && this.#asks) this.#ask(onlyHere)
    if (isDone) return
    this.#wait = Math.min(this.#wait * 2, LONGEST_WAIT_MS)
    this.#carrySoon()
  }
  #ask(files: readonly { id: string; name: string }[]): void {
    this.#asks = false
    const [first] = files
    const name = `“${first?.name || 'A picture'}”`
    const text =
      files.length === 1
        ? `The others can't see ${name}: it is only on this computer.`
        : `The others can't see ${name} and ${counted(files.length - 1, 'more picture')}: they are only on this computer.`
    const send = () => {
      for (const { id } of files) this.#agreed.add(id)
      void this.#carry()
    }
    showNotice({ text, icon: 'image', action: { label: files.length === 1 ? 'Send it' : 'Send them', run: send } })
  }
}
