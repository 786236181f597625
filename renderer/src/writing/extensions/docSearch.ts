// Find and replace inside a document. While something is looked for, every match stays marked.
import { type Editor, Extension } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { type EditorState, NodeSelection, Plugin, PluginKey, TextSelection, type Transaction } from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'
import { findTextMatches, type SearchOptions, type TextMatch } from '../../../../shared/findText.ts'
import { textOfShownSnippet } from '../../snippets/index.ts'
import { keepsCode, keepsNote } from './trackChanges.ts'

export interface SearchState {
  query: string
  opts: SearchOptions
  set: DecorationSet
  /** In the order of the document. */
  matches: readonly Match[]
  /** Where the search stands in the words of the footnote before the cursor. The note itself is not selected: the next letter would replace it. */
  inNote: TextMatch | null
}
interface Match {
  from: number
  to: number
  /** A living piece that has the words. They are not of this text, and nothing is put in their place. */
  isLive?: true
  /** In a footnote: where in its words. The place in the document is that of its mark. */
  note?: TextMatch
}

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    docSearch: {
      setSearch: (query: string, options?: SearchOptions) => ReturnType
      clearSearch: () => ReturnType
      findNext: () => ReturnType
      findPrev: () => ReturnType
      replaceCurrent: (text: string) => ReturnType
      replaceAllMatches: (text: string) => ReturnType
    }
  }
}

const key = new PluginKey<SearchState>('docSearch')
const IN_NOTE = 'docSearch:inNote'
const NOTHING: SearchState = { query: '', opts: {}, set: DecorationSet.empty, matches: [], inNote: null }
const CURRENT = {
  'data-current-match': '',
  // The bar with the search lies over the first lines.
  style: 'outline: 2px solid #ca8a04; outline-offset: 1px; border-radius: 2px; scroll-margin: 96px',
}
const WHOLE = { style: 'outline: 2px solid rgba(250,204,21,0.55)' }
const MARK = { style: 'background-color: rgba(250,204,21,0.55)' }

/** Stands for a place without words in the line, such as a footnote's mark: it has the length of one letter too. */
const NO_WORDS = /\ufffc+/

/** Struck words are on their way out: replaced once more, what stands in their place would stand there twice. */
function textToSearch(block: Node): string {
  let text = block.textBetween(0, block.content.size, undefined, '\ufffc')
  block.forEach(({ isText, marks, nodeSize }, at) => {
    if (isText && marks.some(({ type }) => type.name === 'deletion'))
      text = text.slice(0, at) + '\ufffc'.repeat(nodeSize) + text.slice(at + nodeSize)
  })
  return text
}

/** Words that differ in their look stand in several nodes: the paragraph is searched as a whole. */
function searchBlock(block: Node, query: string, opts: SearchOptions): readonly Match[] {
  const text = textToSearch(block)
  const search = (words: string, at: number) =>
    findTextMatches(words, query, opts).map(({ start, end }): Match => ({ from: at + start, to: at + end }))
  if (!NO_WORDS.test(text)) return search(text, 0)
  const found = [...text.matchAll(/[^\ufffc]+/g)].flatMap(({ 0: words, index }) => search(words, index))
  block.forEach(({ type, attrs, marks }, at) => {
    if (type.name !== 'footnote' || marks.some((mark) => mark.type.name === 'deletion')) return
    for (const note of findTextMatches(String(attrs.text ?? ''), query, opts)) found.push({ from: at, to: at + 1, note })
  })
  return found.sort((a, b) => a.from - b.from)
}

/** Its words stand somewhere else, and one thing in the text is marked for them. */
const isWhole = ({ isLive, note }: Match) => !!isLive || !!note

/** Paragraphs never change, so each is searched once for the same question, whatever is typed elsewhere. */
function makeSearch(query: string, opts: SearchOptions) {
  const found = new WeakMap<Node, readonly Match[]>()
  return (doc: Node, inNote: TextMatch | null): SearchState => {
    const matches: Match[] = []
    doc.descendants((node, at) => {
      if (node.type.name === 'snippetEmbed' && findTextMatches(textOfShownSnippet(String(node.attrs.snippetId)), query, opts).length)
        matches.push({ from: at, to: at + node.nodeSize, isLive: true })
      if (!node.isTextblock) return true
      let own = found.get(node)
      if (!own) {
        own = searchBlock(node, query, opts)
        found.set(node, own)
      }
      for (const match of own) matches.push({ ...match, from: at + 1 + match.from, to: at + 1 + match.to })
      return false
    })
    const marks = matches.map((match) =>
      isWhole(match) ? Decoration.node(match.from, match.to, WHOLE) : Decoration.inline(match.from, match.to, MARK),
    )
    return { query, opts, matches, set: DecorationSet.create(doc, marks), inNote }
  }
}

const matchesOf = (state: EditorState) => key.getState(state)?.matches ?? []

const currentMatch = (state: EditorState): Match | undefined =>
  matchesOf(state).find((match) => {
    const { from, to, note } = match
    if (!note) return from === state.selection.from && to === state.selection.to
    const place = placeInNote(state, match)
    return note.start === place?.start && note.end === place.end
  })

/** Where the search stands in the note that has this match. */
function placeInNote(state: EditorState, { to, note }: Match): TextMatch | null {
  const { empty, from } = state.selection
  return note && empty && from === to ? (key.getState(state)?.inNote ?? null) : null
}

/** While changes are suggested, most footnotes stay as they are, and code. */
const canReplace = (editor: Pick<Editor, 'storage'>, doc: Node, { from, isLive, note }: Match) =>
  !isLive && !(note ? keepsNote(editor, doc.nodeAt(from)) : keepsCode(editor, doc.resolve(from).parent))

function replace(tr: Transaction, { from, to, note }: Match, text: string): void {
  if (!note) {
    tr.insertText(text, from, to)
    return
  }
  const words = String(tr.doc.nodeAt(from)?.attrs.text ?? '')
  tr.setNodeAttribute(from, 'text', words.slice(0, note.start) + text + words.slice(note.end))
}

function select(tr: Transaction, match: Match | undefined): boolean {
  if (match) {
    const { from, to, isLive, note } = match
    tr.setSelection(isLive ? NodeSelection.create(tr.doc, from) : TextSelection.create(tr.doc, note ? to : from, to)).scrollIntoView()
    if (note) tr.setMeta(IN_NOTE, note)
  }
  return !!match
}

export const docSearch = Extension.create({
  name: 'docSearch',
  addCommands: () => ({
    setSearch:
      (query, opts = {}) =>
      ({ tr, dispatch }) => {
        if (dispatch) tr.setMeta(key, { query, opts })
        return true
      },
    clearSearch:
      () =>
      ({ tr, dispatch }) => {
        if (dispatch) tr.setMeta(key, { query: '', opts: {} })
        return true
      },
    findNext:
      () =>
      ({ state, tr }) => {
        const matches = matchesOf(state)
        const { empty, from: at } = state.selection
        // A match right behind the cursor is the next one; a selected match is not.
        const isBehind = (match: Match) => {
          const place = placeInNote(state, match)
          return place && match.note ? match.note.start >= place.end : empty ? match.from >= at : match.from > at
        }
        return select(tr, matches.find(isBehind) ?? matches[0])
      },
    findPrev:
      () =>
      ({ state, tr }) => {
        const matches = matchesOf(state)
        const isBefore = (match: Match) => {
          const place = placeInNote(state, match)
          return place && match.note ? match.note.end <= place.start : match.to <= state.selection.from
        }
        return select(tr, matches.findLast(isBefore) ?? matches.at(-1))
      },
    replaceCurrent:
      (text) =>
      ({ editor, state, tr }) => {
        const match = currentMatch(state)
        // Never other words that happen to be selected.
        if (!match || !canReplace(editor, state.doc, match)) return false
        replace(tr, match, text)
        if (match.note) {
          const behind = match.note.start + text.length
          tr.setMeta(IN_NOTE, { start: behind, end: behind })
        }
        return true
      },
    replaceAllMatches:
      (text) =>
      ({ editor, state, tr }) => {
        const matches = matchesOf(state).filter((match) => canReplace(editor, state.doc, match))
        for (const match of matches.toReversed()) replace(tr, match, text)
        return matches.length > 0
      },
  }),
  addProseMirrorPlugins() {
    let search = makeSearch('', {})
    return [
      new Plugin<SearchState>({
        key,
        state: {
          init: () => NOTHING,
          apply(transaction, before) {
            const asked = transaction.getMeta(key) as { query: string; opts: SearchOptions } | undefined
            if (asked) {
              if (!asked.query) return NOTHING
              search = makeSearch(asked.query, asked.opts)
              return search(transaction.doc, null)
            }
            const place = transaction.getMeta(IN_NOTE) as TextMatch | undefined
            const inNote = place ?? (transaction.selectionSet ? null : before.inNote)
            if (before.query && transaction.docChanged) return search(transaction.doc, inNote)
            return inNote === before.inNote ? before : { ...before, inNote }
          },
        },
        props: {
          decorations(state) {
            const { set } = key.getState(state) ?? NOTHING
            const match = currentMatch(state)
            // The selection itself is not drawn while the focus is in the search field.
            const draw = match && isWhole(match) ? Decoration.node : Decoration.inline
            return match ? set.add(state.doc, [draw(match.from, match.to, CURRENT)]) : set
          },
        },
      }),
    ]
  },
})

/** The editor itself scrolls to what is selected only while it has the focus, not while that is in the search field. */
export const showMatch = ({ view }: Pick<Editor, 'view'>): void =>
  view.dom.querySelector('[data-current-match]')?.scrollIntoView({ block: 'nearest' })

/** How many matches there are, and which of them holds the cursor, counted from 1; 0 for none. */
export function getSearchPosition({ state }: Pick<Editor, 'state'>): { count: number; index: number } {
  const matches = matchesOf(state)
  const { from: at } = state.selection
  const current = currentMatch(state)
  const index = current ? matches.indexOf(current) : matches.findIndex(({ from, to, note }) => !note && from <= at && at <= to)
  return { count: matches.length, index: index + 1 }
}

/** How many matches stand in footnotes and code that cannot be changed now. */
export const countKeptInNotes = (editor: Pick<Editor, 'state' | 'storage'>): number =>
  editor.storage.trackChanges.active
    ? matchesOf(editor.state).filter((match) => !match.isLive && !canReplace(editor, editor.state.doc, match)).length
    : 0

const AROUND = 32
/** The words around the current match when it stands in a footnote, which shows only its number in the text. */
export function wordsOfNote({ state }: Pick<Editor, 'state'>): string {
  const { from, note } = currentMatch(state) ?? {}
  if (from === undefined || !note) return ''
  const words = String(state.doc.nodeAt(from)?.attrs.text ?? '')
  const before = words.slice(0, note.start)
  const behind = words.slice(note.end)
  const near = before.length > AROUND ? `…${before.slice(-AROUND).replace(/^\S*\s/, '')}` : before
  const rest = behind.length > AROUND ? `${behind.slice(0, AROUND).replace(/\s\S*$/, '')}…` : behind
  return near + words.slice(note.start, note.end) + rest
}
