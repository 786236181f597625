// One live document that is open here: the shared document with its line to the service, its first content, and its copy as plain JSON.
import * as Y from 'yjs'
import { mergeStored } from '../../../shared/liveDocuments/mergeStored.ts'
import { isObject, parseJson } from '../../../shared/records/common.ts'
import type { DocType } from '../../../shared/records/document.ts'
import type { LiveDocMeta } from '../../../shared/service/liveDocuments.ts'
import type { LiveEditing } from '../lib/documents/liveEditing.ts'
import { onFlush } from '../lib/link/flush.ts'
import { onRealtime } from '../lib/realtime/handlers.ts'
import { sendRealtimeFrame } from '../lib/realtime/socket.ts'
import { emptyTree, treeOfBody } from '../lib/richText/body.ts'
import { DocumentFiles } from './documentFiles.ts'
import { LiveBody, seedLiveBody } from './liveBody.ts'
import { encodeBytes, LiveConnection } from './liveConnection.ts'
import { type LiveUser, PeopleHere } from './livePeople.ts'
import { isDocumentOpen, noteOpen } from './openDocuments.ts'
import { forgetUnsent, keepUnsent, unsentEdits } from './unsent.ts'

export const LIVE_OFFICE_KINDS = ['sheet', 'slides', 'map', 'design', 'draw'] as const
export const isLiveOfficeKind = (docType: string): boolean => (LIVE_OFFICE_KINDS as readonly string[]).includes(docType)

const COPY_AFTER_MS = 1000
/** What others write is copied less often: they store it as well. */
const FOREIGN_COPY_AFTER_MS = 2500
const COPY = 'copy'
/** Three windows store one each second, and a row may be on its way for minutes. */
const MOST_COPIES = 400

type Body = Readonly<Record<string, unknown>>
const NOBODY: LiveUser = { name: '', color: '' }
const treeOf = (body: Body) => treeOfBody(body) ?? emptyTree()

/** The first content of a shared document; equal for everybody who makes it of the same body. */
export async function firstContent(docType: string, body: string): Promise<Uint8Array> {
  if (docType !== 'doc') return seedLiveBody(docType as DocType, isObject(parseJson(body)) ? body : '{}')
  const [{ seedLiveText }, { liveSchema }] = await Promise.all([import('./liveText.ts'), import('./liveSchema.ts')])
  return seedLiveText(body, liveSchema())
}
export const firstUpdate = async (docType: string, body: string): Promise<string> => encodeBytes(await firstContent(docType, body))

export interface LiveDocumentEvents {
  /** Its content is here. */
  onReady: () => void
  /** Whether everything written here has reached the service. */
  onKept: (isKept: boolean) => void
  /** A moment after a change, and at the end: the whole body, to be stored where others read it. `isOwn`: something was written here. */
  onCopy: (body: Readonly<Record<string, unknown>>, isOwn: boolean) => void
}

export class LiveDocument {
  readonly id: string
  readonly docType: DocType
  readonly doc = new Y.Doc()
  readonly connection: LiveConnection
  readonly people: PeopleHere
  /** The whole body, or what lies around a text. */
  readonly body: LiveBody
  readonly user: LiveUser
  /** Before something of the others is taken in. */
  beforeFrame: (() => void) | null = null
  #settle: (() => void) | null = null
  readonly #events: LiveDocumentEvents
  readonly #files: DocumentFiles
  readonly #ends: (() => void)[]
  #copyTimer: ReturnType<typeof setTimeout> | undefined
  #copyAt = 0
  #hasOwnWords = false
  #isReady = false
  #isEnded = false

  /** Without a user it is followed, and nobody is shown as being there. */
  constructor(meta: LiveDocMeta, user: LiveUser | null, events: LiveDocumentEvents) {
    // First of all: what followed it until now leaves the room, which this one then enters.
    const noteClosed = noteOpen(meta.id)
    this.id = meta.id
    this.docType = meta.docType as DocType
    this.user = user ?? NOBODY
    this.#events = events
    this.#files = new DocumentFiles(meta, user !== null)
    this.body = new LiveBody(this.docType, this.doc, {})
    this.connection = new LiveConnection({
      docId: meta.id,
      doc: this.doc,
      send: (frame) => {
        // The window leaves with the last of those who have it open.
        if (frame.type !== 'yjsLeave' || !isDocumentOpen(meta.id)) sendRealtimeFrame(frame as Parameters<typeof sendRealtimeFrame>[0])
      },
      onFirstSync: () =>
        void this.#fill(meta.body).catch((error) => console.error('[live documents] the content could not be read:', error)),
      onKept: (isKept) => {
        if (isKept) forgetUnsent(meta.id)
        events.onKept(isKept)
      },
    })
    this.connection.mayWrite = meta.role !== 'viewer'
    this.people = new PeopleHere(this.connection.awareness, this.user)
    if (!user) this.connection.awareness.setLocalState(null)
    this.doc.on('update', this.#follow)
    this.#ends = [
      noteClosed,
      onRealtime('yjs', (frame) => {
        if (frame.payload.docId !== meta.id) return
        this.beforeFrame?.()
        // What was typed here is in the shared words before theirs are, which then go together letter by letter.
        if (frame.type === 'yjsUpdate' || frame.type === 'yjsSync') this.#settle?.()
        this.connection.handleFrame(frame)
      }),
      onRealtime('reconnect', () => this.connection.rejoin()),
      // After the editors, which write what is just being typed.
      onFlush(async () => {
        await new Promise((done) => setTimeout(done))
        this.#copyNow()
      }),
    ]
  }

  get isReady(): boolean {
    return this.#isReady
  }
  get editing(): LiveEditing {
    const { body, people } = this
    return {
      get body() {
        return body.body
      },
      change: (next) => body.change(next),
      onChange: (listener) => body.onChange(listener),
      beforeOthers: (run) => {
        this.#settle = run
        return () => {
          if (this.#settle === run) this.#settle = null
        }
      },
      undo: body.undo,
      people,
    }
  }
  /** The text of a document, or the body of anything else, as it is stored. */
  async stored(): Promise<Readonly<Record<string, unknown>>> {
    if (this.docType !== 'doc') return this.body.body
    const { storedText } = await import('./liveText.ts')
    return storedText(this.doc, this.body.body)
  }

  /** What the stored document gained since both were the same. */
  async takeIn(ancestor: Body, stored: Body): Promise<void> {
    if (this.docType !== 'doc') return this.body.takeIn(ancestor, stored)
    const [{ changeText }, { liveSchema }] = await Promise.all([import('./liveText.ts'), import('./liveSchema.ts')])
    changeText(this.doc, liveSchema(), (text) => mergeStored(treeOf(ancestor), text, treeOf(stored)))
  }
  /** Stored copies of the shared body are known to everybody by a short mark, so that none is taken for somebody's new work. */
  isCopy(mark: string): boolean {
    return this.doc.getMap('copies').has(mark)
  }
  noteCopy(mark: string): void {
    const copies = this.doc.getMap<number>('copies')
    if (copies.has(mark)) return
    this.doc.transact(() => {
      copies.set(mark, Date.now())
      const oldest = [...copies.entries()].sort(([, a], [, b]) => a - b).slice(0, -MOST_COPIES)
      for (const [old] of oldest) copies.delete(old)
    }, COPY)
  }

  end(): void {
    if (this.#isEnded) return
    this.#copyNow()
    this.#isEnded = true
    for (const end of this.#ends) end()
    this.doc.off('update', this.#follow)
    this.connection.end()
    this.#files.end()
    this.body.undo.end()
  }

  get #isEmpty(): boolean {
    return this.docType === 'doc' ? this.doc.getXmlFragment('default').length === 0 : this.body.isEmpty
  }
  async #fill(body: string): Promise<void> {
    if (this.#isEmpty) {
      const content = await firstContent(this.docType, body)
      // Somebody else's may have come meanwhile; it is the same.
      if (this.#isEmpty) Y.applyUpdate(this.doc, content, 'first content')
    }
    const unsent = unsentEdits(this.id)
    if (unsent) Y.applyUpdate(this.doc, unsent, 'unsent')
    if (this.#isEnded) return
    this.#isReady = true
    this.#events.onReady()
  }

  readonly #follow = (update: Uint8Array, origin: unknown, _doc: Y.Doc, { changed }: Y.Transaction): void => {
    if (origin !== COPY) this.#files.noteEdit(update, origin === this.connection || origin === 'first content')
    if (origin === 'first content' || origin === COPY || !this.connection.mayWrite) return
    const isForeign = origin === this.connection
    const copies: unknown = this.doc.getMap('copies')
    if (isForeign && [...changed.keys()].every((type) => type === copies)) return
    this.#hasOwnWords ||= !isForeign
    const after = isForeign ? FOREIGN_COPY_AFTER_MS : COPY_AFTER_MS
    if (this.#copyTimer && this.#copyAt <= Date.now() + after) return
    clearTimeout(this.#copyTimer)
    this.#copyAt = Date.now() + after
    this.#copyTimer = setTimeout(() => this.#copyNow(), after)
  }
  #copyNow(): void {
    // The stored copy counts as what the others have: at the next start only these edits tell that they haven't.
    const { unkept } = this.connection
    if (unkept) keepUnsent(this.id, unkept)
    if (!this.#copyTimer) return
    clearTimeout(this.#copyTimer)
    this.#copyTimer = undefined
    const isOwn = this.#hasOwnWords
    this.#hasOwnWords = false
    this.stored().then(
      (body) => this.#events.onCopy(body, isOwn),
      (error) => console.error('[live documents] the copy could not be made:', error),
    )
  }
}
