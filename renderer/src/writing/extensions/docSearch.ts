// Find and replace inside a document. While something is looked for, every match stays marked.
import { type Editor, Extension } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { type EditorState, NodeSelection, Plugin, PluginKey, TextSelection, type Transaction } from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'
import { findTextMatches, type SearchOptions, type TextMatch } from '../../../../shared/findText.ts'
import { textOfShownSnippet } from '../../snippets/index.ts'

export interface SearchState {
  query: string
  opts: SearchOptions
  set: DecorationSet
  /** In the order of the document. */
  matches: readonly Match[]
}
interface Match {
  from: number
  to: number
  /** A living piece that has the words. They are not of this text, and nothing is put in their place. */
  isLive?: true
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
const NOTHING: SearchState = { query: '', opts: {}, set: DecorationSet.empty, matches: [] }
const CURRENT = {
  'data-current-match': '',
  // The bar with the search lies over the first lines.
  style: 'outline: 2px solid #ca8a04; outline-offset: 1px; border-radius: 2px; scroll-margin: 96px',
}
const LIVE = { style: 'outline: 2px solid rgba(250,204,21,0.55)' }
const MARK = { style: 'background-color: rgba(250,204,21,0.55)' }

/** Stands for a place without words, such as a footnote: it has the length of one letter too. */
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
function searchBlock(block: Node, query: string, opts: SearchOptions): readonly TextMatch[] {
  const text = textToSearch(block)
  if (!NO_WORDS.test(text)) return findTextMatches(text, query, opts)
  return [...text.matchAll(/[^\ufffc]+/g)].flatMap(({ 0: words, index }) =>
    findTextMatches(words, query, opts).map(({ start, end }) => ({ start: index + start, end: index + end })),
  )
}

/** Paragraphs never change, so each is searched once for the same question, whatever is typed elsewhere. */
function makeSearch(query: string, opts: SearchOptions) {
  const found = new WeakMap<Node, readonly TextMatch[]>()
  return (doc: Node): SearchState => {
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
      for (const { start, end } of own) matches.push({ from: at + 1 + start, to: at + 1 + end })
      return false
    })
    const marks = matches.map(({ from, to, isLive }) => (isLive ? Decoration.node(from, to, LIVE) : Decoration.inline(from, to, MARK)))
    return { query, opts, matches, set: DecorationSet.create(doc, marks) }
  }
}

const matchesOf = (state: EditorState) => key.getState(state)?.matches ?? []

const currentMatch = (state: EditorState) =>
  matchesOf(state).find(({ from, to }) => from === state.selection.from && to === state.selection.to)

function select(tr: Transaction, match: Match | undefined): boolean {
  if (match) {
    const { from, to, isLive } = match
    tr.setSelection(isLive ? NodeSelection.create(tr.doc, from) : TextSelection.create(tr.doc, from, to)).scrollIntoView()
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
        return select(tr, matches.find(({ from }) => (empty ? from >= at : from > at)) ?? matches[0])
      },
    findPrev:
      () =>
      ({ state, tr }) => {
        const matches = matchesOf(state)
        return select(tr, matches.findLast(({ to }) => to <= state.selection.from) ?? matches.at(-1))
      },
    replaceCurrent:
      (text) =>
      ({ state, tr }) => {
        const { from, to } = state.selection
        const match = currentMatch(state)
        // Never other words that happen to be selected.
        if (!match || match.isLive) return false
        tr.insertText(text, from, to)
        return true
      },
    replaceAllMatches:
      (text) =>
      ({ state, tr }) => {
        const matches = matchesOf(state).filter(({ isLive }) => !isLive)
        for (const { from, to } of matches.toReversed()) tr.insertText(text, from, to)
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
              return search(transaction.doc)
            }
            return before.query && transaction.docChanged ? search(transaction.doc) : before
          },
        },
        props: {
          decorations(state) {
            const { set } = key.getState(state) ?? NOTHING
            const match = currentMatch(state)
            // The selection itself is not drawn while the focus is in the search field.
            const draw = match?.isLive ? Decoration.node : Decoration.inline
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
  return { count: matches.length, index: matches.findIndex(({ from, to }) => from <= at && at <= to) + 1 }
}
