// A shared document has two bodies: the stored one, which desks, searches and exports read, and the shared one. While it is
// open, both are kept the same; what the stored one gained elsewhere or without a connection comes in when it is opened.
import { isObject, PERSONAL_ORG_ID, parseJson } from '../../../shared/records/common.ts'
import type { Document } from '../../../shared/records/document.ts'
import type { LiveDocMeta } from '../../../shared/service/liveDocuments.ts'
import { api } from '../lib/api/index.ts'
import { findOwnRun, settleDocument } from '../lib/documentSaver/documentSaver.ts'
import { sameBody } from '../lib/documentSaver/sameBody.ts'
import { documentOfLive } from '../lib/documents/liveTwins.ts'
import { useRealtimeStore } from '../lib/realtime/socket.ts'
import { scheduleChangeNotice } from '../lib/storeKit/changeNotice.ts'
import { readStored, writeStored } from '../lib/storeKit/stored.ts'
import { useAccountStore } from '../lib/stores/account.ts'
import { useDocumentsStore } from '../lib/stores/documents.ts'
import { useDocCollabStore } from './docCollabStore.ts'
import type { LiveDocument } from './liveDocument.ts'
import { saveLiveBody } from './service.ts'
import { keepUnsentBody } from './unsent.ts'

type Body = Readonly<Record<string, unknown>>
export interface Ancestor {
  body: Body
  title?: string
  /** The stored revision that it was. */
  rev?: number
}

const KEY = 'zv.liveDocuments.ancestors'
/** Together they must leave room for everything else that is remembered so. */
const MOST_REMEMBERED = 1_500_000
const MOST_TRIES = 3
/** Also those that are too long to be remembered beyond this start. */
const known = new Map<string, Ancestor>()

export function rememberAncestor(id: string, ancestor: Ancestor): void {
  known.set(id, ancestor)
  const before = readStored(KEY)
  const others = (Array.isArray(before) ? before : []).filter((one) => isObject(one) && one.id !== id)
  const list = [{ id, ...ancestor }, ...others]
  while (list.length && JSON.stringify(list).length > MOST_REMEMBERED) list.pop()
  writeStored(KEY, list)
}
function ancestorOf(id: string): Ancestor | null {
  const recent = known.get(id)
  if (recent) return recent
  const stored = readStored(KEY)
  const found: unknown = (Array.isArray(stored) ? stored : []).find((one) => isObject(one) && one.id === id)
  if (!isObject(found) || !isObject(found.body)) return null
  const { body, title, rev } = found
  return { body, ...(typeof title === 'string' && { title }), ...(typeof rev === 'number' && { rev }) }
}

const inOrder = (_key: string, value: unknown) =>
  isObject(value) && !Array.isArray(value) ? Object.fromEntries(Object.entries(value).sort(([a], [b]) => (a < b ? -1 : 1))) : value
async function markOf(body: unknown): Promise<string> {
  const digest = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(JSON.stringify(body, inOrder)))
  return [...new Uint8Array(digest, 0, 8)].map((byte) => byte.toString(16).padStart(2, '0')).join('')
}

export class RowOfDocument {
  /** Of the stored document; the live one mostly has the same. */
  readonly id: string
  readonly #isTwin: boolean
  readonly #meta: LiveDocMeta
  #rev = 0
  #isThere = false
  /** As the others see it. */
  #title: string
  #hasReadTitle = false
  #written: Body | null = null
  #opened: Ancestor | null
  #turn: Promise<void> = Promise.resolve()

  /** `opened`: as it was stored when somebody began to write in it here. */
  constructor(meta: LiveDocMeta, opened: Ancestor | null = null) {
    this.#opened = opened
    this.#meta = meta
    this.#title = meta.title
    const twin = documentOfLive(meta.id)
    this.#isTwin = twin !== null
    this.id = twin ?? meta.id
  }

  /** Of the stored body that is known here. */
  get revision(): number {
    return this.#rev
  }

  /** `isFollowed`: by an open editor, some time after the stored one has changed. */
  takeIn(live: LiveDocument, isFollowed = false): Promise<void> {
    return this.#inTurn(async () => {
      // What was typed last belongs to it.
      await settleDocument(this.id)
      const found = await api.documents.get(this.id)
      // Somebody else's may have the id of a private one: neither gets anything of the other.
      const row = found && (this.#isTwin || (found.orgId ?? PERSONAL_ORG_ID) === (this.#meta.orgId ?? '')) ? found : null
      this.#isThere = row !== null && (await this.#isKnown(live))
      if (!row || !this.#isThere) return
      await this.#takeTitle(row)
      await this.#take(live, row)
      if (isFollowed) await this.#bringUpToDate(live, row)
    })
  }

  /** Somebody has renamed it, here or elsewhere. */
  takeName(title: string): Promise<void> {
    return this.#inTurn(async () => {
      if (this.#isThere) await this.#takeTitle({ title })
    })
  }

  /** Whether it can be told what is new in it. Otherwise it is left to those who have the live one open. */
  async #isKnown(live: LiveDocument): Promise<boolean> {
    const opened = this.#opened
    if (!opened) return true
    if (live.isCopy(await markOf(opened.body)) || sameBody(opened.body, parseJson(this.#meta.body))) rememberAncestor(this.id, opened)
    else if (!ancestorOf(this.id)) return false
    this.#opened = null
    return true
  }

  /** A moment after a change. `isOwn`: made in this window, so that nobody else stores it. */
  keep(live: LiveDocument, body: Body, isOwn: boolean): void {
    const { sessionToken, account } = useAccountStore.getState()
    const { id, orgId, role } = this.#meta
    if (isOwn && sessionToken) void saveLiveBody(sessionToken, id, { body: JSON.stringify(body) })
    const isOffline = useRealtimeStore.getState().state !== 'open'
    if (account && isOffline && !this.#isThere && live.connection.hasNews)
      keepUnsentBody(id, { docType: live.docType, title: this.#title, body, accountId: account.id })
    // The stored document of an organisation is everybody's: who wrote the words writes them there too.
    if ((isOwn || !orgId) && this.#isThere && role !== 'viewer') void this.#inTurn(() => this.#write(live, body))
  }

  /** One at a time: a second write would meet the revision of the first as somebody else's. */
  #inTurn(run: () => Promise<void>): Promise<void> {
    this.#turn = this.#turn.then(run).catch((error) => console.error('[live documents] the stored document is behind:', error))
    return this.#turn
  }

  async #write(live: LiveDocument, given: Body): Promise<void> {
    if (this.#written && sameBody(given, this.#written)) return
    let body = given
    for (let attempt = 0; attempt < MOST_TRIES; attempt++) {
      // Whoever gets the row knows it by then, also when this window is gone.
      live.noteCopy(await markOf(body))
      const answer = await api.documents.keepLiveCopy(this.id, body, this.#rev)
      if (answer.ok) {
        const { bodyRev, body: stored, title } = answer.doc
        this.#rev = bodyRev
        this.#written = body
        live.noteCopy(await markOf(stored))
        rememberAncestor(this.id, { body, title, rev: bodyRev })
        scheduleChangeNotice()
        return
      }
      if (answer.reason !== 'stale') return
      await this.#take(live, answer.current)
      body = await live.stored()
    }
  }

  /**
   * A body that some window copied out of the shared document has nothing new for it, and may come late. One that somebody here has written
   * since is no such copy, also where it is again what it was, as after Undo. Where such a copy came unseen just before, only what was written
   * upon it is new: what it lacks is nothing that anybody has deleted.
   */
  async #take(live: LiveDocument, row: Document): Promise<void> {
    const { role } = this.#meta
    const body = row.body as Body
    this.#rev = row.bodyRev
    if (role === 'viewer') return
    const ancestor = ancestorOf(this.id)
    const rev = ancestor?.rev ?? row.bodyRev
    const run = rev < row.bodyRev ? findOwnRun(this.id, row.bodyRev) : null
    const isNew = run !== null && run.from <= rev
    const base = run && !isNew ? run.readBase() : null
    const copy = isObject(base) && (await this.#isCopy(live, base)) ? base : null
    if (!isNew && !copy && (await this.#isCopy(live, body))) return rememberAncestor(this.id, { body, title: row.title, rev: row.bodyRev })
    if (ancestor) await live.takeIn(copy ?? ancestor.body, body)
    // Nobody can tell what in it is new: it stays as a version of the document, once.
    else {
      const kept = await api.documents.updateBody(this.id, body, row.bodyRev, 'Before sync')
      if (!kept.ok) return
      this.#rev = kept.doc.bodyRev
    }
    rememberAncestor(this.id, { body, title: row.title, rev: this.#rev })
  }

  /** Out of the trash comes the copy that went there, without what was written in the shared one meanwhile. */
  async #bringUpToDate(live: LiveDocument, { body }: Document): Promise<void> {
    if (!this.#written || sameBody(body, this.#written) || !live.isCopy(await markOf(body))) return
    const now = await live.stored()
    if (sameBody(now, body)) return
    this.#written = null
    await this.#write(live, now)
  }

  async #isCopy(live: LiveDocument, body: Body): Promise<boolean> {
    return live.isCopy(await markOf(body)) || sameBody(body, parseJson(this.#meta.body))
  }

  /** The name that was changed since both were the same holds. */
  async #takeTitle({ title }: Pick<Document, 'title'>): Promise<void> {
    const { id, role } = this.#meta
    const shared = this.#title
    const before = this.#hasReadTitle ? shared : ancestorOf(this.id)?.title
    this.#hasReadTitle = true
    if (title === shared || role === 'viewer') return
    const { sessionToken } = useAccountStore.getState()
    if (before === title && shared) await useDocumentsStore.getState().renameById(this.id, shared)
    else if (sessionToken && (await saveLiveBody(sessionToken, id, { title }))) {
      this.#title = title
      await useDocCollabStore.getState().refresh()
    }
  }
}
