// An organisation's document has two bodies: the stored one, which desks, searches and exports read, and the shared one. While it is
// open, both are kept the same; what the stored one gained elsewhere or without a connection comes in when it is opened.
import { isObject, parseJson } from '../../../../shared/records/common.ts'
import type { Document } from '../../../../shared/records/document.ts'
import type { LiveDocMeta } from '../../../../shared/service/liveDocuments.ts'
import { api } from '../../lib/api/index.ts'
import { sameBody } from '../../lib/documentSaver/sameBody.ts'
import { scheduleChangeNotice } from '../../lib/storeKit/changeNotice.ts'
import { readStored, writeStored } from '../../lib/storeKit/stored.ts'
import type { LiveDocument } from '../../liveDocuments/index.ts'

type Body = Readonly<Record<string, unknown>>
export interface RowOfDocument {
  takeIn(live: LiveDocument): Promise<void>
  write(live: LiveDocument, body: Body): Promise<void>
}

const KEY = 'zv.liveDocuments.ancestors'
/** Together they must leave room for everything else that is remembered so. */
const MOST_REMEMBERED = 1_500_000

function remember(id: string, body: Body): void {
  const before = readStored(KEY)
  const known = (Array.isArray(before) ? before : []).filter((one) => isObject(one) && one.id !== id)
  const list = [{ id, body }, ...known]
  while (list.length && JSON.stringify(list).length > MOST_REMEMBERED) list.pop()
  writeStored(KEY, list)
}
function ancestorOf(id: string): Body | null {
  const known = readStored(KEY)
  const found: unknown = (Array.isArray(known) ? known : []).find((one) => isObject(one) && one.id === id)
  return isObject(found) && isObject(found.body) ? found.body : null
}

const inOrder = (_key: string, value: unknown) =>
  isObject(value) && !Array.isArray(value) ? Object.fromEntries(Object.entries(value).sort(([a], [b]) => (a < b ? -1 : 1))) : value
async function markOf(body: unknown): Promise<string> {
  const digest = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(JSON.stringify(body, inOrder)))
  return [...new Uint8Array(digest, 0, 8)].map((byte) => byte.toString(16).padStart(2, '0')).join('')
}

class Row implements RowOfDocument {
  readonly #meta: LiveDocMeta
  #rev = 0

  constructor(meta: LiveDocMeta) {
    this.#meta = meta
  }

  async takeIn(live: LiveDocument): Promise<void> {
    try {
      const row = await api.documents.get(this.#meta.id)
      if (row) await this.#take(live, row)
    } catch (error) {
      console.error('[live documents] the stored document could not be read:', error)
    }
  }

  async write(live: LiveDocument, body: Body): Promise<void> {
    const { id, role } = this.#meta
    if (role === 'viewer') return
    try {
      const answer = await api.documents.updateBody(id, body, this.#rev)
      if (answer.ok) {
        this.#rev = answer.doc.bodyRev
        live.noteCopy(await markOf(answer.doc.body))
        remember(id, body)
        scheduleChangeNotice()
      } else if (answer.reason === 'stale') {
        await this.#take(live, answer.current)
        const merged = await live.stored()
        const again = await api.documents.updateBody(id, merged, this.#rev)
        if (again.ok) this.#rev = again.doc.bodyRev
      }
    } catch (error) {
      console.error('[live documents] the copy could not be stored:', error)
    }
  }

  /** A body that some window copied out of the shared document has nothing new for it. */
  async #take(live: LiveDocument, row: Document): Promise<void> {
    const { id, role, body: first } = this.#meta
    this.#rev = row.bodyRev
    if (role === 'viewer' || live.isCopy(await markOf(row.body)) || sameBody(row.body, parseJson(first))) return
    const ancestor = ancestorOf(id)
    if (ancestor) await live.takeIn(ancestor, row.body as Body)
    // Nobody can tell what in it is new: it stays as a version of the document.
    else {
      const kept = await api.documents.updateBody(id, row.body, row.bodyRev, 'Before sync')
      if (kept.ok) this.#rev = kept.doc.bodyRev
    }
  }
}

const NONE: RowOfDocument = { takeIn: async () => {}, write: async () => {} }
export const joinRow = (meta: LiveDocMeta): RowOfDocument => (meta.orgId ? new Row(meta) : NONE)
