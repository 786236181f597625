// The words of a text box or shape while somebody writes in them: they look as they will stand there, and the strips act on what is
// marked. What was typed goes into the page at every pause, as steps of its one history.
import { Fragment, type Node, Slice } from '@tiptap/pm/model'
import { EditorState, type Selection, TextSelection, type Transaction } from '@tiptap/pm/state'
import { EditorView } from '@tiptap/pm/view'
import { useLayoutEffect, useRef } from 'react'
import { mergeStored } from '../../../../shared/liveDocuments/mergeStored.ts'
import { emptyWords } from '../../../../shared/slides/shapeWords.ts'
import { elementText, hasWords } from '../../../../shared/slides/text.ts'
import type { Paragraph, SlideElement, Words } from '../../../../shared/slides/types.ts'
import { isSearched } from '../../lib/kit/focusBack.ts'
import { hearCaret, heardCaret } from '../../lib/richText/heardCaret.ts'
import { pastedEnd } from '../../lib/richText/pastedEnd.ts'
import { IN_PAGE, SavePause } from '../../lib/savePause.ts'
import { toggleMark } from '../actions.ts'
import type { ElementHost } from '../host.ts'
import { keepsLooks, lineIn, lineSigns, lookIn, looksIn, plainLines, restyle, restyleLines, wordKeys } from './editing.ts'
import { isHint } from './hints.ts'
import { type OpenWords, wordAt } from './openWords.ts'
import { docOf, type LineLook, lookOf, marksOf, paragraphsOf, type RunLook } from './schema.ts'
import styles from './words.module.css'

/** Whoever goes there from the words comes back to them. */
const TOOLS = '[data-bar-kind], [data-anchored-popover], [data-context-menu], [role="menubar"], [role="menu"]'

export interface Opening {
  /** The keys that began it. */
  typed?: string
  /** Where on the screen it was pressed twice. */
  pressed?: { x: number; y: number }
}

export interface WordsFieldProps {
  host: ElementHost
  pageId: string
  element: SlideElement & Words
  opening?: Opening | undefined
  onEnd: () => void
}

export function WordsField(props: WordsFieldProps) {
  const place = useRef<HTMLDivElement>(null)
  const latest = useRef(props)
  latest.current = props
  useLayoutEffect(() => {
    if (!place.current) return
    const typing = new Typing(place.current, latest)
    return () => typing.end()
  }, [])
  return <div ref={place} className={styles.field} />
}

class Typing implements OpenWords {
  readonly id: string
  look: RunLook = {}
  line: LineLook = {}
  hasWritten = false
  readonly #props: { readonly current: WordsFieldProps }
  readonly #view: EditorView
  readonly #pause = new SavePause(() => this.write(), IN_PAGE)
  /** Of a shape that has none yet. */
  readonly #blank: readonly Paragraph[]
  /** As the page has them. */
  #known: readonly Paragraph[]
  readonly #stopListening: () => void
  #isChanged = false
  #isOver = false

  constructor(place: HTMLElement, props: { readonly current: WordsFieldProps }) {
    const { element, host, opening = {} } = props.current
    this.#props = props
    this.#known = element.paragraphs
    this.#blank = emptyWords(host.theme).paragraphs
    this.id = element.id
    const heights = (sizes: readonly number[]) => (this.#props.current.element.lineHeight && Math.max(0, ...sizes)) || undefined
    const doc = docOf(element.paragraphs)
    this.#view = new EditorView(
      { mount: place },
      {
        state: EditorState.create({ doc, plugins: [heardCaret(), pastedEnd(), keepsLooks, lineSigns(heights)] }),
        attributes: { role: 'textbox', 'aria-label': 'Text', 'aria-multiline': 'true', spellcheck: 'true' },
        dispatchTransaction: (change) => this.#apply(change),
        handleKeyDown: (view, event) => {
          const isAnswered = this.#keys(view, event)
          if (isAnswered) event.stopPropagation()
          return isAnswered
        },
        transformPasted: (slice) => this.#lookLikeHere(slice),
        ...plainLines,
      },
    )
    host.words.current = this
    this.#view.dispatch(this.#view.state.tr.setSelection(this.#firstSelection(opening)))
    if (opening.typed) this.#view.dispatch(this.#view.state.tr.insertText(opening.typed))
    // Not by way of what is drawn: what is written and taken back in one moment is never drawn.
    this.#stopListening = host.store.subscribe(() => this.#read())
    host.refresh()
    this.#view.focus()
    document.addEventListener('focusin', this.#onFocus)
    this.#frame?.addEventListener('mousedown', this.#onFrame)
    document.addEventListener('pointerdown', this.#onPress, true)
    this.#view.dom.addEventListener('blur', this.#onBlur)
  }

  get #frame(): HTMLElement | null {
    return this.#view.dom.closest('[data-element-id]')
  }
  get #host(): ElementHost {
    return this.#props.current.host
  }

  /** The pressed word, or the end for what is typed; all of what is to be replaced. */
  #firstSelection({ typed, pressed }: Opening): TextSelection {
    const { doc } = this.#view.state
    const { element } = this.#props.current
    if (isHint(elementText(element)) || (typed !== undefined && this.#host.hasTemplateWords(element))) return wholeOf(doc)
    if (typed !== undefined) return TextSelection.create(doc, TextSelection.atEnd(doc).from)
    const place = pressed && this.#view.posAtCoords({ left: pressed.x, top: pressed.y })
    if (!place) return wholeOf(doc)
    const { $from } = TextSelection.near(doc.resolve(place.pos))
    const word = wordAt($from.parent.textContent, $from.parentOffset)
    return TextSelection.create(doc, $from.start() + (word?.start ?? $from.parentOffset), $from.start() + (word?.end ?? $from.parentOffset))
  }

  readonly #keys = wordKeys({
    Escape: () => this.#leave(),
    'Mod-b': () => this.#run(() => toggleMark(this.#host, 'bold')),
    'Mod-i': () => this.#run(() => toggleMark(this.#host, 'italic')),
    'Mod-u': () => this.#run(() => toggleMark(this.#host, 'underline')),
    'Mod-z': () => this.#run(() => this.#host.undo()),
    'Mod-y': () => this.#run(() => this.#host.redo()),
    'Shift-Mod-z': () => this.#run(() => this.#host.redo()),
  })
  #run(act: () => void): true {
    act()
    return true
  }
  #leave(): true {
    this.#props.current.onEnd()
    return true
  }

  #apply(change: Transaction): void {
    this.#view.updateState(this.#view.state.apply(change))
    if (change.docChanged && !change.getMeta(FROM_PAGE)) {
      this.#isChanged = true
      this.hasWritten = true
      this.#pause.touch()
    }
    this.#tellLook()
  }
  /** The strips show how the marked words look. */
  #tellLook(): void {
    const { state } = this.#view
    const [look, line] = [lookIn(state), lineIn(state)]
    if (JSON.stringify([look, line]) === JSON.stringify([this.look, this.line])) return
    this.look = look
    this.line = line
    this.#host.refresh()
  }

  write(): void {
    this.#put(`text ${this.id}`)
  }
  /** Without a run it is a step of its own. */
  #put(run?: string): void {
    this.#pause.clear()
    if (!this.#isChanged) return
    this.#isChanged = false
    const paragraphs = paragraphsOf(this.#view.state.doc)
    this.#known = paragraphs
    const { pageId } = this.#props.current
    this.#host.changeElement(this.id, (element) => ({ ...element, paragraphs }) as SlideElement, { pageId, ...(run && { run }) })
  }
  /** A step back, or what somebody else wrote here. */
  #read(): void {
    // On a copy of the page something else has the same id.
    if (this.#isOver || this.#host.pageId !== this.#props.current.pageId) return
    const { selected } = this.#host
    // A command has made or chosen something else: the keys are for that.
    if (selected.size && !selected.has(this.id)) return void this.#leave()
    const element = this.#host.elements.find(({ id }) => id === this.id)
    if (!element) return
    const paragraphs = hasWords(element) ? element.paragraphs : this.#blank
    if (paragraphs === this.#known) return
    hearCaret(this.#view)
    const { doc, tr } = this.#view.state
    const next = docOf(this.#isChanged ? mergeStored(this.#known, paragraphsOf(doc), paragraphs) : paragraphs)
    this.#known = paragraphs
    const change = changeTo(doc, next)
    if (!change) return
    tr.replace(change.from, change.to, change.slice).setMeta(FROM_PAGE, true)
    // The next words take the place of a hint, also of one that came back.
    if (this.#host.isTravelling && hasWords(element) && isHint(elementText(element))) tr.setSelection(wholeOf(tr.doc))
    this.#view.dispatch(this.#host.isTravelling ? tr : keepPlace(tr, this.#view.state.selection))
  }

  restyle(look: RunLook, run?: string): void {
    this.write()
    this.#view.dispatch(restyle(this.#view.state, look))
    this.#put(run && `${run} ${this.id}`)
  }
  restyleLines(look: LineLook): void {
    this.write()
    this.#view.dispatch(restyleLines(this.#view.state, (before) => ({ ...before, ...look })))
    this.#put()
  }

  /** Words from elsewhere look like those around them. */
  #lookLikeHere(slice: Slice): Slice {
    const { state } = this.#view
    const [{ fontSize, color } = {}] = looksIn(state)
    const { align } = lineIn(state)
    const usual: RunLook = { ...(fontSize && { fontSize }), ...(color && { color }) }
    const styled = (node: Node): Node => {
      if (node.isText) return node.mark(marksOf({ ...usual, ...lookOf(node.marks) }))
      const look = { ...(align && { align }), ...(node.attrs.look as LineLook) }
      return node.type.create({ ...node.attrs, look }, node.children.map(styled))
    }
    return new Slice(Fragment.fromArray(slice.content.content.map(styled)), slice.openStart, slice.openEnd)
  }

  readonly #isOwn = (target: EventTarget | null): boolean =>
    target instanceof Element && (!!this.#frame?.contains(target) || !!target.closest(TOOLS) || isSearched({ relatedTarget: target }))
  /** Around its words the element takes no focus from them. */
  readonly #onFrame = (event: MouseEvent): void => {
    if (!this.#view.dom.contains(event.target as Element)) event.preventDefault()
  }
  readonly #onFocus = ({ target }: FocusEvent): void => {
    if (!this.#isOwn(target)) this.#leave()
  }
  /** A press on the page ends the typing before it does anything else. */
  readonly #onPress = ({ target }: PointerEvent): void => {
    if (target instanceof Element && !this.#isOwn(target) && this.#view.dom.closest('[data-slide-canvas]')?.contains(target)) this.#leave()
  }
  /** Whoever merely looks at another window goes on typing afterwards. */
  readonly #onBlur = ({ relatedTarget }: FocusEvent): void => {
    this.write()
    if (!relatedTarget && document.activeElement !== this.#view.dom) this.#leave()
  }

  end(): void {
    if (this.#isOver) return
    this.write()
    // Whoever comes back begins another step.
    this.#host.endRun()
    this.#isOver = true
    this.#stopListening()
    document.removeEventListener('focusin', this.#onFocus)
    document.removeEventListener('pointerdown', this.#onPress, true)
    this.#view.dom.removeEventListener('blur', this.#onBlur)
    this.#frame?.removeEventListener('mousedown', this.#onFrame)
    if (this.#host.words.current === this) this.#host.words.current = null
    this.#host.refresh()
    this.#view.destroy()
  }
}

const FROM_PAGE = 'fromPage'
const wholeOf = (doc: Node) => TextSelection.create(doc, TextSelection.atStart(doc).from, TextSelection.atEnd(doc).to)

/** What somebody else writes right where one writes oneself stands behind the caret, and beside what is marked: or both would be mixed. */
function keepPlace(tr: Transaction, { anchor, head, empty }: Selection): Transaction {
  const map = (at: number) => tr.doc.resolve(tr.mapping.map(at, empty || at > Math.min(anchor, head) ? -1 : 1))
  return tr.setSelection(TextSelection.between(map(anchor), map(head)))
}

/** Only the stretch that differs, so that the caret stays where it is. */
function changeTo(before: Node, after: Node): { from: number; to: number; slice: Slice } | null {
  const from = before.content.findDiffStart(after.content)
  const ends = before.content.findDiffEnd(after.content)
  if (from === null || !ends) return null
  const overlap = Math.max(0, from - Math.min(ends.a, ends.b))
  return { from, to: ends.a + overlap, slice: after.slice(from, ends.b + overlap) }
}
