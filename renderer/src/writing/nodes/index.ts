// Parts of a document that do more than stand there: its contents and its footnotes.
import type { EditorEvents, NodeViewRenderer } from '@tiptap/core'
import type { Node as Doc } from '@tiptap/pm/model'
import { type ContentsEntry, headingsOfContents } from '../../../../shared/writing/contents.ts'
import { placeBeside, toStyleLength } from '../../lib/kit/place.ts'
import { FootnoteNode, TableOfContents } from '../../lib/richText/embeds.ts'
import { SPACER } from '../extensions/blockSizes.ts'
import { type ContentsRoom, makeSpacer } from '../extensions/pageBreaks.ts'
import { pageFinder, watchPages } from '../extensions/pagination.ts'
import { goToHeading, headingsOf } from '../extensions/tableOfContents.ts'
import { keepsNote } from '../extensions/trackChanges.ts'
import { isFromSteps } from '../steps.ts'
import styles from './nodes.module.css'

const make = <T extends keyof HTMLElementTagNameMap>(tag: T, className?: string, text?: string) => {
  const element = document.createElement(tag)
  if (className) element.className = className
  if (text !== undefined) element.textContent = text
  return element
}

const contentsView: NodeViewRenderer = ({ node, editor, getPos }) => {
  const dom = make('nav', styles.contents)
  dom.contentEditable = 'false'
  dom.setAttribute('aria-label', 'Contents')
  let items: readonly ContentsEntry[] = []
  let numbers: HTMLElement[] = []
  /** Their room is always there: a number that appears moves no line. */
  const showPages = () => {
    if (editor.isDestroyed) return
    const pageOf = items.length ? pageFinder(editor) : null
    const headings = pageOf ? headingsOfContents(items, headingsOf(editor.state.doc)) : []
    for (const [index, place] of numbers.entries()) {
      const at = headings[index]?.at
      const page = pageOf && at !== undefined ? String(pageOf(at)) : ''
      if (place.textContent !== page) place.textContent = page
    }
    dom.toggleAttribute('data-pages', pageOf !== null)
  }
  const makeRow = ({ level, text }: ContentsEntry, index: number) => {
    const row = make('button', styles.entry)
    row.type = 'button'
    row.style.setProperty('--inset', `${(level - 1) * 16}px`)
    row.append(make('span', undefined, text || 'Untitled'), make('i'), make('small'))
    row.addEventListener('click', () => {
      const heading = headingsOfContents(items, headingsOf(editor.state.doc))[index]
      if (heading) goToHeading(editor, heading.at)
    })
    return row
  }
  let shown: unknown
  const show = (next: readonly ContentsEntry[]) => {
    shown = next
    items = next.map(({ level, text }) => ({ level: Number(level) || 1, text: String(text ?? '') }))
    const head = make('header')
    head.append(make('b', undefined, 'Contents'))
    if (editor.isEditable) {
      const update = make('button', styles.action, 'Update')
      update.type = 'button'
      update.title = 'Rebuild from the current headings'
      update.addEventListener('click', () => {
        const at = getPos()
        const now = headingsOf(editor.state.doc).map(({ level, text }) => ({ level, text }))
        if (at !== undefined) editor.view.dispatch(editor.state.tr.setNodeAttribute(at, 'items', now))
      })
      head.append(update)
    }
    const rows = items.map(makeRow)
    numbers = rows.map((row) => row.lastElementChild as HTMLElement)
    dom.replaceChildren(head, ...(rows.length ? rows : [make('p', undefined, 'No headings yet — add a heading, then Update.')]))
    showPages()
  }
  /** Where pages end, the box leaves the room for their foot, the gap and the next head. */
  const layRooms = (decorations: readonly { spec: { rooms?: readonly ContentsRoom[] } }[]) => {
    for (const spacer of [...dom.getElementsByClassName(SPACER)]) spacer.remove()
    const rows = [...dom.children]
    for (const { row, height } of decorations.flatMap(({ spec }) => spec.rooms ?? [])) rows[row]?.before(makeSpacer(height))
  }
  show(node.attrs.items)
  const unwatch = watchPages(editor, showPages)
  return {
    dom,
    update(next, decorations) {
      if (next.type !== node.type) return false
      if (next.attrs.items !== shown) show(next.attrs.items)
      layRooms(decorations)
      return true
    },
    stopEvent: () => true,
    ignoreMutation: () => true,
    destroy: unwatch,
  }
}

const GAP = 4

const notes = new WeakMap<Doc, readonly number[]>()
/** Where they stand. Looked for once: each footnote asks at every key, and there may be hundreds in a long text. */
function notesIn(doc: Doc): readonly number[] {
  const known = notes.get(doc)
  if (known) return known
  const found: number[] = []
  doc.descendants(({ type }, at) => void (type.name === 'footnote' && found.push(at)))
  notes.set(doc, found)
  return found
}

const footnoteView: NodeViewRenderer = ({ node, editor, getPos }) => {
  const dom = make('span', styles.footnote)
  const mark = make('button', styles.mark)
  mark.type = 'button'
  dom.append(mark)
  dom.contentEditable = 'false'
  let current = node
  let panel: HTMLElement | null = null

  const numberNow = () => {
    const own = getPos() ?? 0
    return notesIn(editor.state.doc).findLastIndex((at) => at <= own) + 1
  }
  const show = () => {
    const label = `[${numberNow()}]`
    if (mark.textContent !== label) mark.textContent = label
    dom.dataset.noteMark = label
    mark.title = current.attrs.text || 'Empty footnote — click to edit'
    // Who writes on after Tab must not land in a note. Who only reads comes to the notes by that key.
    mark.tabIndex = editor.isEditable ? -1 : 0
  }
  const close = () => {
    panel?.remove()
    panel = null
    removeEventListener('scroll', place, true)
  }
  const place = () => {
    if (!panel) return
    const { left, top } = placeBeside(mark.getBoundingClientRect(), panel.getBoundingClientRect(), 'below', GAP)
    panel.style.left = `${toStyleLength(left)}px`
    panel.style.top = `${toStyleLength(top)}px`
  }
  const open = () => {
    panel = make('span', styles.note)
    // Above the page: within a table it would be cut off, and make the table scroll. It closes when somebody goes on elsewhere.
    panel.popover = 'auto'
    Object.assign(mark, { popoverTargetElement: panel, popoverTargetAction: 'show' })
    panel.addEventListener('toggle', ({ newState }) => newState === 'closed' && close())
    const field = make('textarea')
    field.placeholder = 'Footnote text'
    field.value = current.attrs.text ?? ''
    const isKept = editor.isEditable && keepsNote(editor, current)
    field.readOnly = !editor.isEditable || isKept
    field.addEventListener('input', () => {
      const at = getPos()
      if (at === undefined) return
      const tr = editor.state.tr.setNodeMarkup(at, undefined, { ...current.attrs, text: field.value })
      // A suggested note keeps its mark: with a new one it would be drawn anew, and this box would close at the first letter.
      editor.view.dispatch(tr.setMeta('tracked', true))
    })
    field.addEventListener('keydown', (event) => {
      event.stopPropagation()
      if (event.key !== 'Escape') return
      close()
      editor.commands.focus()
    })
    const done = make('button', `${styles.action} ${styles.done}`, 'Done')
    done.type = 'button'
    done.addEventListener('click', () => {
      close()
      editor.commands.focus()
    })
    panel.append(make('b', undefined, `Footnote ${numberNow()}`), field)
    if (isKept) panel.append(make('small', undefined, 'Switch “Suggest changes” off to change this footnote.'))
    panel.append(done)
    dom.append(panel)
    mark.scrollIntoView({ block: 'nearest' })
    panel.showPopover()
    place()
    addEventListener('scroll', place, true)
    field.focus()
  }
  mark.addEventListener('click', () => {
    if (!panel) return open()
    close()
    editor.commands.focus()
  })
  // Its number depends on the footnotes before it.
  let frame = 0
  const renumber = () => {
    cancelAnimationFrame(frame)
    frame = requestAnimationFrame(show)
  }
  editor.on('update', renumber)
  let isBack = false
  const heed = ({ transaction }: EditorEvents['transaction']) => {
    isBack = isFromSteps(transaction)
  }
  editor.on('transaction', heed)
  queueMicrotask(() => {
    editor.off('transaction', heed)
    show()
    // One that was just put there waits for its words. When it comes back with Redo, its box would take the next Redo.
    const isNew = !isBack && !current.attrs.text
    const at = getPos()
    if (isNew && editor.isEditable && editor.isFocused && at !== undefined && editor.state.selection.from === at + 1) open()
  })
  return {
    dom,
    update(next) {
      if (next.type !== current.type) return false
      current = next
      show()
      return true
    },
    stopEvent: () => true,
    ignoreMutation: () => true,
    destroy() {
      close()
      cancelAnimationFrame(frame)
      editor.off('update', renumber)
    },
  }
}

export const ContentsView = TableOfContents.extend({ addNodeView: () => contentsView })
export const FootnoteView = FootnoteNode.extend({ addNodeView: () => footnoteView })
