// Saves one open document while it is edited. It writes over the revision it knows and nothing else: when somebody else has written
// meanwhile, both versions stay until the user has chosen.

import { joinByWord } from '../../../../shared/carryOver.ts'
import { mergeJoining, mergeUnlessClashing } from '../../../../shared/liveDocuments/mergeBodies.ts'
import { joinAdded, joinLines } from '../../../../shared/mergeTexts.ts'
import type { DocType, Document, DocumentSave } from '../../../../shared/records/document.ts'
import { api } from '../api/index.ts'
import { onFlush } from '../link/flush.ts'
import { showNotice } from '../notice/notices.ts'
import { SavePause } from '../savePause.ts'
import { noteUnsaved } from '../unsaved.ts'
import { plainBody, ReadyBody } from './readyBody.ts'
import { sameBody } from './sameBody.ts'

/**
 * The new body, or what reads it: an editor of long texts puts it together only when it is written. To whoever takes a `ReadyBody` an
 * editor may give one.
 */
export type NewBody = unknown | BodyReader
export interface BodyReader {
  (takes?: { ready: boolean }): unknown
  /** For a long body that is put into words bit by bit: when they are there. It never fails. */
  whenReady?: () => Promise<unknown>
}

export interface SaverState {
  /** From an edit until its write has been answered. */
  saving: boolean
  failed: boolean
  /** The stored document that differs from what was written here. */
  conflict: Document | null
}

export type ConflictChoice = 'theirs' | 'mine' | 'copy'

export interface SaverOptions {
  onState?: (state: SaverState) => void
  /** After every write, with the body as it was written. */
  onSaved?: (document: Document) => void
  /**
   * Somebody else changed other parts of the document: both people's work is in `body` now, which the editor has to show in place of
   * `shown`. Without this, the user is asked.
   */
  onMerged?: (body: unknown, shown: unknown) => void
}

const RETRY = 5000
/** The core begins so when the body itself is the reason, and so answers the same body again. */
const REFUSAL = /^The document could not be saved:|was called with the wrong arguments/
const NOTICE = 12_000
const NONE = Symbol('nothing to write')
const savers = new Set<DocumentSaver>()
/** One write at a time for each document, whoever edits it: a second one would meet the revision of the first as a clash. */
const turns = new Map<string, Promise<unknown>>()

function inTurn<T>(id: string, run: () => Promise<T>): Promise<T> {
  const turn = (turns.get(id) ?? Promise.resolve()).then(run, run)
  const quiet = turn.catch(() => undefined).then(() => void (turns.get(id) === quiet && turns.delete(id)))
  turns.set(id, quiet)
  return turn
}

/** Revisions that editors of this window wrote one upon the other: nothing of them came from elsewhere. */
interface OwnRun {
  /** The revision that they began with, and its body where that is known. */
  from: number
  base: unknown
  to: number
}
const ownRuns = new Map<string, OwnRun>()
/** Their first bodies stay in memory. */
const MOST_RUNS = 30

async function writeBody(id: string, body: unknown, { from, base }: Omit<OwnRun, 'to'>): Promise<DocumentSave> {
  const saved = await api.documents.updateBody(id, body, from)
  if (!saved.ok) return saved
  const run = ownRuns.get(id)
  const { bodyRev: to } = saved.doc
  ownRuns.delete(id)
  ownRuns.set(id, run?.to === from ? { ...run, to } : { from, base, to })
  for (const oldest of [...ownRuns.keys()].slice(0, -MOST_RUNS)) ownRuns.delete(oldest)
  return saved
}
/** Those that led to this revision. */
export function findOwnRun(id: string, to: number): { from: number; readBase: () => unknown } | null {
  const run = ownRuns.get(id)
  return run?.to === to ? { from: run.from, readBase: () => plainBody(run.base) } : null
}

const titleOf = (title: string) => title || 'Untitled'

async function createCopy(stored: { docType: DocType; title: string }, suffix: string, body: unknown): Promise<Document> {
  return api.documents.create({ docType: stored.docType, title: `${titleOf(stored.title)} (${suffix})`, body: plainBody(body) })
}

/** Two who write on at the same place both keep their words, as the core does it. Null where somebody has to choose. */
function mergeWords(base: unknown, shown: unknown, theirs: unknown): unknown {
  const merged = mergeUnlessClashing(base, shown, theirs)
  if (merged !== null) return merged
  const { body, areApart } = mergeJoining(base, shown, theirs, { added: joinAdded, changed: joinByWord, lines: joinLines })
  return areApart ? null : body
}

export class DocumentSaver {
  readonly id: string
  #rev: number
  /** The stored body of that revision, where it is known. */
  #base: unknown
  #pending: NewBody | typeof NONE = NONE
  readonly #pause: SavePause
  #retry: ReturnType<typeof setTimeout> | undefined
  #isWriting = false
  /** Typing goes on while a write is under way: the next one waits for its pause. */
  #isDue = false
  #written: Promise<void> = Promise.resolve()
  #state: SaverState = { saving: false, failed: false, conflict: null }
  #isClosed = false
  /** A body that can never be stored; only another one is worth a try. */
  #refused: unknown = NONE
  #hasToldWhy = false
  /** Stored when the window had to let go while a clash was still open. */
  #rescued: Document | null = null
  #options: SaverOptions

  constructor(document: Pick<Document, 'id' | 'bodyRev'> & { body?: unknown }, options: SaverOptions = {}) {
    this.id = document.id
    this.#rev = document.bodyRev
    this.#base = document.body
    this.#options = options
    this.#pause = new SavePause(() => this.#writeAtRest())
    savers.add(this)
  }

  get state(): SaverState {
    return this.#state
  }
  /** Nothing of the user's waits here, so that a newer stored body may be shown. */
  get isClean(): boolean {
    return this.#pending === NONE && !this.#isWriting
  }
  /** The stored revision that the editor's text is based on. */
  get revision(): number {
    return this.#rev
  }

  /** What the editor shows while it is clean. */
  get shown(): unknown {
    return plainBody(this.#base)
  }

  /** The editor holds another stored version now. */
  rebase(revision: number, body?: unknown): void {
    this.#rev = revision
    this.#base = body
  }

  readonly change = (body: NewBody): void => {
    this.#pending = body
    if (!this.#state.saving && !this.#state.conflict) this.#tell({ saving: true })
    clearTimeout(this.#retry)
    // An editor may report its last change after it was closed.
    if (this.#isClosed) void this.close()
    else if (!this.#state.conflict) this.#pause.touch()
  }

  /** Writes what is pending; settles when everything has reached the core. An open clash is kept as a copy meanwhile. */
  readonly flush = async (): Promise<void> => {
    this.#rest()
    await this.#write()
    const { conflict } = this.#state
    if (!conflict || this.#pending === NONE) return
    const body = this.#read()
    if (this.#rescued) await api.documents.update(this.#rescued.id, { body: plainBody(body) })
    else this.#rescued = await createCopy(conflict, 'unsaved copy', body)
  }

  /** The last write. What clashes now becomes a document of its own, and the user is told. */
  readonly close = async (): Promise<void> => {
    this.#rest()
    const wasClosed = this.#isClosed
    this.#isClosed = true
    // Now, while the editor behind it is still there.
    if (this.#pending !== NONE) this.#read()
    try {
      if (this.#state.conflict) await this.#keepAsCopy(this.#state.conflict)
      else await this.#write()
      if (this.#pending === NONE || this.#pending === this.#refused) {
        savers.delete(this)
        noteUnsaved(this, null)
      } else if (!wasClosed)
        showNotice({ text: 'Your last change could not be saved yet. It is kept and tried again.', icon: 'warning' }, NOTICE)
    } catch (error) {
      console.error('[documents.flush] final flush failed', error)
    }
  }

  /** Ends the clash. Returns the document that the editor has to show now, or null when it keeps what it shows. */
  async resolve(choice: ConflictChoice): Promise<Document | null> {
    const { conflict } = this.#state
    if (!conflict) return null
    this.#rest()
    // It may have been changed once more meanwhile.
    const theirs = (await api.documents.get(this.id).catch(() => null)) ?? conflict
    if (choice === 'theirs') {
      if (this.#pending !== NONE) await api.documents.keepVersion(this.id, 'Replaced by theirs', JSON.stringify(plainBody(this.#read())))
      this.#pending = NONE
      this.rebase(theirs.bodyRev, theirs.body)
      this.#tell({ conflict: null, failed: false, saving: false })
      await this.#dropRescued()
      return theirs
    }
    if (this.#pending === NONE) {
      this.#tell({ conflict: null })
      return null
    }
    if (choice === 'mine') {
      // Nobody here has read it.
      await api.documents.keepVersion(this.id, 'Replaced by yours')
      this.rebase(theirs.bodyRev, theirs.body)
      this.#tell({ conflict: null, saving: true })
      await this.#write()
      if (!this.#state.conflict) await this.#dropRescued()
      return null
    }
    const body = this.#read()
    const copy = await createCopy(theirs, 'my copy', body)
    this.#pending = NONE
    this.rebase(theirs.bodyRev, theirs.body)
    this.#tell({ conflict: null, failed: false, saving: false })
    await this.#dropRescued()
    return copy
  }

  #rest(): void {
    this.#pause.clear()
    clearTimeout(this.#retry)
  }

  #read(): unknown {
    const body = this.#pending
    const read = typeof body === 'function' ? (body as BodyReader)({ ready: true }) : body
    // Read once: the editor behind it may be gone the next time.
    if (this.#pending === body) this.#pending = read
    return read
  }

  /** A pause is no hurry, as leaving is: the window goes on answering while a long body is made ready. */
  async #writeAtRest(): Promise<void> {
    const { whenReady } = Object(this.#pending) as Partial<BodyReader>
    if (whenReady) await whenReady()
    await this.#write()
  }

  #write(): Promise<void> {
    this.#pause.clear()
    this.#isDue = true
    if (!this.#isWriting) {
      this.#isWriting = true
      this.#written = this.#writeAll()
    }
    return this.#written
  }

  async #writeAll(): Promise<void> {
    try {
      while (this.#isDue && this.#pending !== NONE && !this.#state.conflict) {
        this.#isDue = false
        const body = this.#read()
        if (body === this.#refused) return
        let answer: DocumentSave
        try {
          answer = await inTurn(this.id, () =>
            writeBody(this.id, body instanceof ReadyBody ? body.sent : body, { from: this.#rev, base: this.#base }),
          )
        } catch (error) {
          console.error('[documents.saveBody] persist failed', error)
          this.#tell({ saving: false, failed: true })
          this.#rest()
          if (error instanceof Error && REFUSAL.test(error.message)) return this.#refuse(body, error.message)
          this.#retry = setTimeout(() => void (this.#isClosed ? this.close() : this.#write()), RETRY)
          return
        }
        const isNewest = this.#pending === body
        if (answer.ok || (answer.reason === 'stale' && sameBody(answer.current.body, plainBody(body)))) {
          const written = answer.ok ? answer.doc : answer.current
          // The core does not send back what came as bytes.
          const stored = body instanceof ReadyBody ? { ...written, body } : written
          this.#rev = stored.bodyRev
          this.#base = body
          if (isNewest) this.#pending = NONE
          this.#hasToldWhy = false
          this.#tell({ saving: !isNewest, failed: false })
          this.#options.onSaved?.(stored)
        } else if (answer.reason === 'stale') {
          if (this.#merge(body, answer.current)) {
            this.#isDue = true
            continue
          }
          if (this.#isClosed) return this.#keepAsCopy(answer.current)
          this.#tell({ saving: false, failed: false, conflict: answer.current })
        } else {
          // The document is gone for good; there is nowhere to write to.
          if (isNewest) this.#pending = NONE
          this.#tell({ saving: false, failed: true })
        }
      }
    } finally {
      // In the same step as the last look at what is pending, or a change in between would wait for ever.
      this.#isWriting = false
    }
  }

  /** True when both people's work could go together: then it is written over the other version. */
  #merge(sent: unknown, theirs: Document): boolean {
    const { onMerged } = this.#options
    if (!onMerged || this.#base === undefined) return false
    // What was typed since belongs to it.
    const shown = plainBody(this.#pending === sent ? sent : this.#read())
    const merged = mergeWords(plainBody(this.#base), shown, theirs.body)
    if (merged === null) return false
    this.#rev = theirs.bodyRev
    this.#base = theirs.body
    this.#pending = merged
    // An editor that is gone has nothing to show any more.
    if (!this.#isClosed) onMerged(merged, shown)
    return true
  }

  /** The user hears why, once, and can still change what is in the way. */
  #refuse(body: unknown, reason: string): void {
    this.#refused = body
    if (!this.#hasToldWhy) showNotice({ text: reason, icon: 'warning' }, NOTICE)
    this.#hasToldWhy = true
  }

  async #keepAsCopy(stored: Document): Promise<void> {
    if (this.#pending === NONE) return
    const body = this.#read()
    const copy = this.#rescued ?? (await createCopy(stored, 'unsaved copy', body))
    if (this.#rescued) await api.documents.update(copy.id, { body: plainBody(body) })
    this.#rescued = null
    this.#pending = NONE
    this.#tell({ conflict: null, saving: false })
    const text = `"${titleOf(stored.title)}" changed elsewhere while you were editing. Your version was saved as "${copy.title}".`
    const action = { label: 'Open it', run: () => openDocument?.(copy.id) }
    showNotice({ text, icon: 'warning', action }, NOTICE)
    copyMade?.()
  }

  async #dropRescued(): Promise<void> {
    const copy = this.#rescued
    this.#rescued = null
    if (copy) await api.documents.delete(copy.id)
  }

  #tell(part: Partial<SaverState>): void {
    this.#state = { ...this.#state, ...part }
    const { saving, conflict } = this.#state
    if (this.#pending === NONE) noteUnsaved(this, null)
    else noteUnsaved(this, saving && !conflict ? 'saving' : 'waiting')
    this.#options.onState?.(this.#state)
  }
}

let openDocument: ((id: string) => unknown) | undefined
let copyMade: (() => unknown) | undefined

/** What the notice of a kept version opens it with, and who hears that there is a new document. */
export function setCopyHandlers(handlers: { open: (id: string) => unknown; made: () => unknown }) {
  openDocument = handlers.open
  copyMade = handlers.made
}

/** Before a document is read: whatever was typed into it anywhere has been written. */
export async function settleDocument(id: string): Promise<void> {
  await Promise.allSettled([...savers].filter((saver) => saver.id === id).map((saver) => saver.flush()))
  await turns.get(id)
}

onFlush(() => Promise.allSettled([...savers].map((saver) => saver.flush())))
