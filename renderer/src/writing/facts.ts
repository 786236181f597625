// What the controls around a text show of it. It is read once after a change has been painted, and each control draws anew
// only when its own part is different.
import type { Editor } from '@tiptap/core'
import type { EditorState } from '@tiptap/pm/state'
import { createContext, useContext, useSyncExternalStore } from 'react'
import { changeAt } from './extensions/settleChanges.ts'
import { redoDepth, undoDepth } from './steps.ts'

export interface DocFacts {
  bold: boolean
  italic: boolean
  underline: boolean
  strike: boolean
  code: boolean
  subscript: boolean
  superscript: boolean
  link: boolean
  /** "paragraph", "h1" to "h6", "quote" or "codeblock". */
  block: string
  list: 'bullets' | 'numbers' | 'checklist' | null
  align: string
  lineHeight: string | null
  fontFamily: string | null
  /** Set on the text itself, in pixels. */
  fontSize: number | null
  /** As it is drawn, wherever it comes from; none for words of several sizes. */
  shownSize: number | undefined
  color: string | null
  highlight: string | null
  isHighlighted: boolean
  canUndo: boolean
  canRedo: boolean
  hasSelection: boolean
  inTable: boolean
  hasHeaderRow: boolean
  headerRepeats: boolean
  /** Several cells are chosen, or one that was merged. */
  canMerge: boolean
  /** The cursor is in a suggested change. */
  inChange: boolean
  cellColour: string | null
}

interface Around {
  isIn: (name: string) => boolean
  attributesOf: (name: string) => Record<string, unknown>
}

/** What the selection stands in. The library goes through the whole text for each question; a caret has only its own blocks around it. */
function aroundSelection(editor: Editor): Around {
  const { $from, empty } = editor.state.selection
  if (!empty) return { isIn: (name) => editor.isActive(name), attributesOf: (name) => editor.getAttributes(name) }
  const blocks = new Map<string, Record<string, unknown>>()
  for (let depth = 1; depth <= $from.depth; depth++) blocks.set($from.node(depth).type.name, $from.node(depth).attrs)
  return { isIn: (name) => blocks.has(name), attributesOf: (name) => blocks.get(name) ?? {} }
}

function blockOf({ isIn, attributesOf }: Around): string {
  if (isIn('heading')) return `h${attributesOf('heading').level}`
  if (isIn('codeBlock')) return 'codeblock'
  return isIn('blockquote') ? 'quote' : 'paragraph'
}

function listOf({ isIn }: Around): DocFacts['list'] {
  if (isIn('taskList')) return 'checklist'
  if (isIn('orderedList')) return 'numbers'
  return isIn('bulletList') ? 'bullets' : null
}

function hasHeaderRow({ selection: { $from } }: EditorState): boolean {
  for (let depth = $from.depth; depth > 0; depth--)
    if ($from.node(depth).type.name === 'table')
      return $from.node(depth).firstChild?.children.every(({ type }) => type.name === 'tableHeader') === true
  return false
}

const wordOf = (value: unknown): string | null => (value ? String(value) : null)

/** Of the element at the start of the selection; nothing while the text is not on the page. */
export function currentFontSizeAt(editor: Editor): number | undefined {
  try {
    const { node, offset } = editor.view.domAtPos(editor.state.selection.from)
    const inner = node.childNodes[offset] ?? node
    const element = inner instanceof Element ? inner : inner.parentElement
    return element ? Math.round(Number.parseFloat(getComputedStyle(element).fontSize)) || undefined : undefined
  } catch {
    return undefined
  }
}

/** Set on the words, or that of their kind of paragraph. */
function hasOneSize({ doc, selection: { empty, from, to } }: EditorState): boolean {
  let first: unknown
  let isOne = true
  doc.nodesBetween(from, empty ? from : to, (node, _at, parent) => {
    if (node.isText) {
      const set = node.marks.find(({ type }) => type.name === 'textStyle')?.attrs.fontSize
      const size = set || `${parent?.type.name} ${parent?.attrs.level}`
      first ??= size
      isOne &&= size === first
    }
    return isOne
  })
  return isOne
}

function read(editor: Editor): DocFacts {
  const isOneSize = hasOneSize(editor.state)
  const style = editor.getAttributes('textStyle')
  const around = aroundSelection(editor)
  const { isIn, attributesOf } = around
  const { textAlign, lineHeight } = { ...attributesOf('heading'), ...attributesOf('paragraph'), ...attributesOf('image') }
  const { selection } = editor.state
  return {
    bold: editor.isActive('bold'),
    italic: editor.isActive('italic'),
    underline: editor.isActive('underline'),
    strike: editor.isActive('strike'),
    code: editor.isActive('code'),
    subscript: editor.isActive('subscript'),
    superscript: editor.isActive('superscript'),
    link: editor.isActive('link'),
    block: blockOf(around),
    list: listOf(around),
    align: wordOf(textAlign) ?? 'left',
    lineHeight: wordOf(lineHeight),
    fontFamily: style.fontFamily ?? null,
    fontSize: (isOneSize && Number.parseFloat(style.fontSize)) || null,
    shownSize: isOneSize ? currentFontSizeAt(editor) : undefined,
    color: style.color ?? null,
    highlight: editor.getAttributes('highlight').color ?? null,
    isHighlighted: editor.isActive('highlight'),
    canUndo: undoDepth(editor.state) > 0,
    canRedo: redoDepth(editor.state) > 0,
    hasSelection: !selection.empty,
    inTable: isIn('table'),
    canMerge: isIn('table') && editor.can().mergeOrSplit(),
    hasHeaderRow: hasHeaderRow(editor.state),
    headerRepeats: attributesOf('table').headerRepeat === true,
    inChange: changeAt(editor.state) !== null,
    cellColour: wordOf(attributesOf('tableCell').background ?? attributesOf('tableHeader').background),
  }
}

export interface FactStore {
  get: () => DocFacts
  watch: (run: () => void) => () => void
}

export function watchFacts(editor: Editor): FactStore {
  let facts: DocFacts | undefined
  let frame = 0
  const watchers = new Set<() => void>()
  const refresh = () => {
    frame = 0
    if (editor.isDestroyed) return
    facts = read(editor)
    for (const run of [...watchers]) run()
  }
  const onTransaction = () => {
    frame ||= requestAnimationFrame(() => setTimeout(refresh))
  }
  return {
    get() {
      facts ??= read(editor)
      return facts
    },
    watch(run) {
      if (!watchers.size) editor.on('transaction', onTransaction)
      watchers.add(run)
      return () => {
        watchers.delete(run)
        if (watchers.size) return
        editor.off('transaction', onTransaction)
        cancelAnimationFrame(frame)
        frame = 0
      }
    },
  }
}

export const FactContext = createContext<FactStore | null>(null)

/** The part is a plain value, so that an unchanged one draws nothing. */
export function useFact<T extends string | number | boolean | null | undefined>(pick: (facts: DocFacts) => T): T {
  const store = useContext(FactContext)
  if (!store) throw new Error('This control stands outside a document editor.')
  return useSyncExternalStore(store.watch, () => pick(store.get()))
}
