// Find and replace inside a document. While something is looked for, every match stays marked.
import { type Editor, Extension } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { type EditorState, Plugin, PluginKey, TextSelection, type Transaction } from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'
import { findTextMatches, type SearchOptions, type TextMatch } from '../../../../shared/findText.ts'

export interface SearchState {
  query: string
  opts: SearchOptions
  set: DecorationSet
  /** In the order of the document. */
  matches: readonly { from: number; to: number }[]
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
const MARK = { style: 'background-color: rgba(250,204,21,0.55)' }

/** Text nodes never change, so each is searched once for the same question, whatever is typed elsewhere. */
function makeSearch(query: string, opts: SearchOptions) {
  const found = new WeakMap<Node, readonly TextMatch[]>()
  return (doc: Node): SearchState => {
    const matches: { from: number; to: number }[] = []
    doc.descendants((node, at) => {
      if (!node.isText) return
      let own = found.get(node)
      if (!own) {
        own = findTextMatches(node.text ?? '', query, opts)
        found.set(node, own)
      }
      for (const { start, end } of own) matches.push({ from: at + start, to: at + end })
    })
    const marks = matches.map(({ from, to }) => Decoration.inline(from, to, MARK))
    return { query, opts, matches, set: DecorationSet.create(doc, marks) }
  }
}

const matchesOf = (state: EditorState) => key.getState(state)?.matches ?? []

const isMatch = (state: EditorState) => matchesOf(state).some(({ from, to }) => from === state.selection.from && to === state.selection.to)

function select(tr: Transaction, match: { from: number; to: number } | undefined): boolean {
  if (match) tr.setSelection(TextSelection.create(tr.doc, match.from, match.to)).scrollIntoView()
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
        // Never other words that happen to be selected.
        if (!isMatch(state)) return false
        tr.insertText(text, from, to)
        return true
      },
    replaceAllMatches:
      (text) =>
      ({ state, tr }) => {
        const matches = matchesOf(state)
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
            const { from, to } = state.selection
            // The selection itself is not drawn while the focus is in the search field.
            return isMatch(state) ? set.add(state.doc, [Decoration.inline(from, to, CURRENT)]) : set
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
