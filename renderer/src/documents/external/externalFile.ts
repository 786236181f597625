// Keeps an open Markdown file and the editor together: one write at a time, and never over what another program wrote meanwhile.
import type { Editor } from '@tiptap/core'
import { api } from '../../lib/api/index.ts'
import { onFlush } from '../../lib/link/flush.ts'
import { SavePause } from '../../lib/savePause.ts'
import { forgetStored, readStored, writeStored } from '../../lib/storeKit/stored.ts'
import { loadSource, type SourceFile, writeSource } from './sourceBlocks.ts'

export type FileState =
  | { at: 'loading' | 'clean' | 'dirty' | 'saving' }
  | { at: 'error' | 'load-error'; message: string }
  /** Another program has changed the file. */
  | { at: 'changed'; theirs: string }

/** Words that could not be written into the file, and what it held when they were typed. */
interface Unwritten {
  before: string
  text: string
}
const keyOf = (path: string) => `zv.mdext.unwritten.${path}`
function readUnwritten(path: string): Unwritten | null {
  const kept = readStored(keyOf(path)) as Partial<Unwritten> | null
  return typeof kept?.before === 'string' && typeof kept.text === 'string' ? { before: kept.before, text: kept.text } : null
}

const messageOf = (error: unknown) => (error instanceof Error ? error.message : String(error))

export class ExternalFile {
  #path: string
  #editor: Editor
  #tell: (state: FileState) => void
  #state: FileState = { at: 'loading' }
  #file: SourceFile | null = null
  /** What the file holds as far as is known here. */
  #text = ''
  readonly #pause = new SavePause(() => this.flush())
  #work: Promise<void> = Promise.resolve()
  #isChanged = false
  #stop: () => void

  constructor(path: string, editor: Editor, tell: (state: FileState) => void) {
    this.#path = path
    this.#editor = editor
    this.#tell = tell
    const onUpdate = () => this.#touch()
    editor.on('update', onUpdate)
    const forget = onFlush(() => this.flush())
    window.addEventListener('focus', this.#lookAgain)
    this.#stop = () => {
      editor.off('update', onUpdate)
      forget()
      window.removeEventListener('focus', this.#lookAgain)
    }
    void this.load()
  }

  readonly load = async (): Promise<void> => {
    this.#set({ at: 'loading' })
    this.#pause.clear()
    try {
      const read = await api.mdext.read(this.#path)
      if (!read.ok) return this.#set({ at: 'load-error', message: read.error || 'could not read the file' })
      const kept = readUnwritten(this.#path)
      if (!kept || kept.text === read.content) return this.#show(read.content)
      this.#show(kept.text)
      this.#text = kept.before
      this.#isChanged = true
      if (read.content === kept.before) await this.flush()
      else this.#set({ at: 'changed', theirs: read.content })
    } catch (error) {
      this.#set({ at: 'load-error', message: messageOf(error) })
    }
  }

  /** After another program's change: the user's own text wins. */
  readonly keepMine = async (): Promise<void> => {
    if (this.#state.at !== 'changed') return
    this.#text = this.#state.theirs
    this.#isChanged = true
    this.#set({ at: 'dirty' })
    await this.flush()
  }
  /** One's own text comes back with Undo. */
  readonly takeTheirs = (): void => {
    if (this.#state.at !== 'changed') return
    forgetStored(keyOf(this.#path))
    this.#show(this.#state.theirs, true)
  }

  /** Another program may have written while the window was not in use. */
  readonly #lookAgain = async (): Promise<void> => {
    const isUntouched = () => this.#state.at === 'clean' && !this.#isChanged && !this.#editor.isDestroyed
    if (!isUntouched()) return
    const read = await api.mdext.read(this.#path).catch(() => null)
    if (!read?.ok || read.content === this.#text || !isUntouched()) return
    const { from } = this.#editor.state.selection
    this.#show(read.content)
    this.#editor.commands.setTextSelection(from)
  }

  readonly flush = (): Promise<void> => {
    this.#pause.clear()
    // The text of this moment, since the editor may be gone when its turn comes.
    const text = this.#isChanged && this.#file && !this.#editor.isDestroyed ? writeSource(this.#editor, this.#file) : null
    this.#isChanged = false
    if (text !== null) this.#work = this.#work.then(() => this.#write(text))
    return this.#work
  }

  readonly close = (): void => {
    void this.flush()
    this.#stop()
  }

  #show(content: string, isStep = false) {
    this.#text = content
    this.#isChanged = false
    if (this.#editor.isDestroyed) return
    this.#file = loadSource(this.#editor, content, isStep)
    this.#set({ at: 'clean' })
  }

  #touch() {
    if (!this.#file || this.#state.at === 'loading' || this.#state.at === 'load-error') return
    this.#isChanged = true
    if (this.#state.at !== 'changed') this.#set({ at: 'dirty' })
    this.#pause.touch()
  }

  async #write(text: string): Promise<void> {
    const settle = (state: FileState) => this.#set(this.#isChanged && state.at === 'clean' ? { at: 'dirty' } : state)
    if (this.#state.at === 'changed') return this.#keep(text)
    if (text === this.#text) {
      forgetStored(keyOf(this.#path))
      return settle({ at: 'clean' })
    }
    this.#set({ at: 'saving' })
    try {
      const now = await api.mdext.read(this.#path)
      if (now.ok && now.content !== this.#text && now.content !== text) {
        this.#keep(text)
        return this.#set({ at: 'changed', theirs: now.content })
      }
      const written = await api.mdext.write(this.#path, text)
      if (!written.ok) {
        this.#isChanged = true
        this.#keep(text)
        return this.#set({ at: 'error', message: written.error || 'save failed' })
      }
      this.#text = text
      forgetStored(keyOf(this.#path))
      settle({ at: 'clean' })
    } catch (error) {
      this.#isChanged = true
      this.#keep(text)
      this.#set({ at: 'error', message: messageOf(error) })
    }
  }

  /** They outlive the editor and the window: the next look at the file shows them again. */
  #keep(text: string) {
    writeStored(keyOf(this.#path), { before: this.#text, text } satisfies Unwritten)
  }

  #set(state: FileState) {
    this.#state = state
    this.#tell(state)
  }
}
