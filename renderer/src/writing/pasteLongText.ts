// A long text comes in piece by piece: read and drawn at one go it would hold the window for seconds. All of it is one step back.
import type { Editor } from '@tiptap/core'
import { closeHistory, isHistoryTransaction } from '@tiptap/pm/history'
import { Fragment, type Node, Slice } from '@tiptap/pm/model'
import { Selection, type Transaction } from '@tiptap/pm/state'
import { looksTabular } from '../../../shared/interchange/textRows.ts'
import { readPastedText } from '../lib/richText/pastedMarkdown.ts'
import { fillPages } from './extensions/pagination.ts'

const LONG_TEXT = 60_000
/** What is read between two looks at what else there is to do. */
const READING_MS = 25
/** What is drawn at one go: with each piece the browser looks at all that is there already. */
const BLOCKS_AT_ONCE = 1500

/** What may depend on all of the text, or on where it ends. */
const ACTS = ['keydown', 'pointerdown', 'copy', 'cut', 'paste'] as const
const MODIFIERS = new Set(['Control', 'Shift', 'Alt', 'AltGraph', 'Meta', 'CapsLock'])

const coming = new WeakMap<Editor, LongPaste>()

class LongPaste {
  readonly #ended = Promise.withResolvers<void>()
  readonly ended = this.#ended.promise
  readonly #editor: Editor
  readonly #parts: Iterator<Fragment>
  /** Not in the text yet. */
  readonly #read: Node[] = []
  #timer: ReturnType<typeof setTimeout> | undefined
  #first: Transaction | null = null
  #own: Transaction | null = null
  /** Behind the last block that is there. */
  #end = 0
  /** Somebody went on elsewhere meanwhile: then the caret stays with them. */
  #isLeft = false

  constructor(editor: Editor, text: string) {
    this.#editor = editor
    this.#parts = readPastedText(editor, text)
    coming.set(editor, this)
    editor.on('transaction', this.#follow)
    for (const act of ACTS) document.addEventListener(act, this.#beforeAct, true)
    fillPages(editor, true)
  }

  /**
   * Words typed at once stand behind the text, and it is copied, printed and taken back as a whole. Who scrolls, or only puts the caret
   * elsewhere, does not wait.
   */
  readonly #beforeAct = (event: Event) => {
    if (event instanceof KeyboardEvent && MODIFIERS.has(event.key)) return
    const { dom } = this.#editor.view
    const { target } = event
    const isLooking = event.type === 'pointerdown' && target instanceof Element && (target.contains(dom) || dom.contains(target))
    if (!isLooking) this.finish()
  }

  readonly #follow = ({ transaction, appendedTransactions = [] }: { transaction: Transaction; appendedTransactions?: Transaction[] }) => {
    const isOwn = transaction === this.#own
    for (const { mapping } of isOwn ? appendedTransactions : [transaction, ...appendedTransactions]) this.#end = mapping.map(this.#end, -1)
    if (isOwn) return
    if (transaction.docChanged || transaction.selectionSet) this.#isLeft = true
    // Whoever takes it back wants none of the rest either.
    if (isHistoryTransaction(transaction)) this.#stop()
  }

  readonly goOn = (): void => {
    if (this.#editor.isDestroyed) this.#stop()
    else if (!this.#takeNext()) this.#timer = setTimeout(this.goOn)
  }

  /** True at the end of the text. The first words stand there at once. */
  #takeNext(isAll = false): boolean {
    const start = performance.now()
    let next = this.#parts.next()
    while (!next.done) {
      this.#read.push(...next.value.content)
      if (!isAll && performance.now() - start > READING_MS) break
      next = this.#parts.next()
    }
    if (next.done || !this.#first || this.#read.length >= BLOCKS_AT_ONCE) this.#insert(this.#read.splice(0))
    if (next.done) this.#stop()
    return next.done === true
  }

  #insert(blocks: readonly Node[]): void {
    if (!blocks.length) return
    const { view, state } = this.#editor
    const { tr } = state
    const content = Fragment.fromArray([...blocks])
    if (this.#first) {
      // The history keeps what belongs to an earlier change together with it.
      tr.insert(this.#end, content).setMeta('appendedTransaction', this.#first)
      this.#end += content.size
    } else {
      const { to } = state.selection
      tr.replaceSelection(Slice.maxOpen(content))
      const $end = tr.doc.resolve(tr.mapping.map(to))
      this.#end = $end.depth ? $end.after(1) : $end.pos
      this.#first = closeHistory(tr)
    }
    this.#own = tr.setMeta('paste', true).setMeta('preventAutolink', true)
    view.dispatch(tr)
  }

  /** As it will be, for whoever stores it now. What is not drawn yet waits for `finish`. */
  readAll(): Node {
    clearTimeout(this.#timer)
    for (let next = this.#parts.next(); !next.done; next = this.#parts.next()) this.#read.push(...next.value.content)
    return this.#editor.state.tr.insert(this.#end, this.#read).doc
  }

  finish(): void {
    clearTimeout(this.#timer)
    if (coming.get(this.#editor) === this) this.#takeNext(true)
  }

  #stop(): void {
    clearTimeout(this.#timer)
    this.#ended.resolve()
    coming.delete(this.#editor)
    this.#editor.off('transaction', this.#follow)
    for (const act of ACTS) document.removeEventListener(act, this.#beforeAct, true)
    if (this.#editor.isDestroyed) return
    fillPages(this.#editor, false)
    const { view, state } = this.#editor
    // What is typed next is a step of its own.
    const tr = closeHistory(state.tr)
    if (!this.#isLeft) tr.setSelection(Selection.near(state.doc.resolve(this.#end), -1)).scrollIntoView()
    view.dispatch(tr)
  }
}

/** Until then a pause is none: to store half of a long text would only hold up the other half. */
export const comingPaste = (editor: Editor): Promise<void> | undefined => coming.get(editor)?.ended

/** What is still to come of it is there at once: the text is about to be left. */
export const finishPaste = (editor: Editor): void => coming.get(editor)?.finish()

/** For a program that may be about to end: drawing the rest of a long text takes longer than it waits. */
export async function storePaste(editor: Editor, store: (doc: Node) => Promise<unknown>): Promise<void> {
  const paste = coming.get(editor)
  if (!paste) return
  await store(paste.readAll())
  setTimeout(() => paste.finish())
}

/** True when it was taken over from the editor. Only at the end of a paragraph: elsewhere the words behind the caret would part it. */
export function takeLongText(editor: Editor, data: DataTransfer | null): boolean {
  const text = data?.getData('text/plain') ?? ''
  if (text.length < LONG_TEXT || !editor.isEditable || data?.getData('text/html') || data?.files.length || looksTabular(text)) return false
  // Text that several people write in keeps its steps elsewhere, and suggestions are marked one by one.
  const isShared = !editor.extensionManager.extensions.some(({ name }) => name === 'undoRedo')
  const { $from, $to } = editor.state.selection
  const isAtEnd = $from.depth === 1 && $to.depth === 1 && $to.parentOffset === $to.parent.content.size
  if (isShared || editor.storage.trackChanges.active || !isAtEnd || $to.parent.type.spec.code) return false
  finishPaste(editor)
  new LongPaste(editor, text).goOn()
  return true
}
