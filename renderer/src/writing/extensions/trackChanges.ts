// Suggesting: what is written is marked as new, and what is taken away stays, struck through, until somebody decides.
import { Extension } from '@tiptap/core'
import { closeHistory } from '@tiptap/pm/history'
import type { Mark, MarkType, Node } from '@tiptap/pm/model'
import { type EditorState, Plugin, PluginKey, TextSelection, type Transaction } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'

export interface TrackUser {
  author: string
  color: string
}
export const DEFAULT_TRACK_USER: TrackUser = { author: 'You', color: '#2563eb' }

interface TrackStorage {
  active: boolean
  user: TrackUser
}

declare module '@tiptap/core' {
  interface Storage {
    trackChanges: TrackStorage
  }
  interface Commands<ReturnType> {
    trackChanges: {
      setSuggesting: (on: boolean) => ReturnType
      setTrackUser: (user: TrackUser) => ReturnType
      acceptAllChanges: () => ReturnType
      rejectAllChanges: () => ReturnType
    }
  }
}

const key = new PluginKey('trackChanges')
/** What one person changes side by side within this time is one change: a mark for each letter would cut every word into pieces. */
const ONE_CHANGE = 60_000

function stamp(type: MarkType, { author, color }: TrackUser, doc: Node, from: number, to: number): Mark {
  const now = Date.now()
  for (const node of [doc.resolve(from).nodeBefore, doc.resolve(to).nodeAfter]) {
    const mark = node && type.isInSet(node.marks)
    if (mark && mark.attrs.author === author && mark.attrs.color === color && now - mark.attrs.ts < ONE_CHANGE) return mark
  }
  return type.create({ author, color, ts: now })
}

/** Whether there is text in the range and all of it carries the mark. */
export function isRangeFullyMarked(state: EditorState, from: number, to: number, name: string): boolean {
  const type = state.schema.marks[name]
  let texts = 0
  let marked = 0
  if (type && to > from)
    state.doc.nodesBetween(from, to, (node) => {
      if (!node.isText) return
      texts++
      if (type.isInSet(node.marks)) marked++
    })
  return texts > 0 && texts === marked
}

function strike(state: EditorState, tr: Transaction, from: number, to: number, deletion: MarkType, user: TrackUser) {
  if (isRangeFullyMarked(state, from, to, 'insertion')) tr.delete(from, to)
  else tr.addMark(from, to, stamp(deletion, user, tr.doc, from, to))
}

const characters = new Intl.Segmenter(undefined, { granularity: 'grapheme' })

/** The whole character beside the cursor, which may be several letters of the text. */
function besideCursor(state: EditorState, back: boolean): { from: number; to: number } | null {
  const { $from, from } = state.selection
  const { parent, parentOffset } = $from
  const text = parent.textBetween(back ? 0 : parentOffset, back ? parentOffset : parent.content.size, undefined, '\ufffc')
  const all = [...characters.segment(text)]
  const one = (back ? all.at(-1) : all[0])?.segment
  if (!one) return null
  return back ? { from: from - one.length, to: from } : { from, to: from + one.length }
}

function onDelete(view: EditorView, back: boolean, user: TrackUser): boolean {
  const { state } = view
  const { deletion } = state.schema.marks
  const { empty, from, to } = state.selection
  const range = empty ? besideCursor(state, back) : { from, to }
  // Without text there is nothing to strike: blocks are joined as usual.
  if (!deletion || !range || !state.doc.textBetween(range.from, range.to)) return false
  const tr = state.tr.setMeta(key, true)
  strike(state, tr, range.from, range.to, deletion, user)
  tr.setSelection(TextSelection.near(tr.doc.resolve(tr.mapping.map(back ? range.from : range.to)), back ? -1 : 1))
  view.dispatch(tr.scrollIntoView())
  return true
}

/** Steps through time and what others write are no suggestions of this user. */
const isForeign = (transaction: Transaction) =>
  !!transaction.getMeta(key) || !!transaction.getMeta('history$') || !!transaction.getMeta('y-sync$') || !!transaction.getMeta('tracked')

function markInserted(transactions: readonly Transaction[], state: EditorState, user: TrackUser): Transaction | null {
  const { insertion, deletion } = state.schema.marks
  if (!insertion || !deletion || !transactions.some(({ docChanged }) => docChanged) || transactions.some(isForeign)) return null
  const tr = state.tr
  for (const [turn, transaction] of transactions.entries()) {
    for (const [index, map] of transaction.mapping.maps.entries()) {
      map.forEach((_oldStart, _oldEnd, newStart, newEnd) => {
        if (newEnd <= newStart) return
        const rest = transaction.mapping.slice(index + 1)
        let [from, to] = [rest.map(newStart, -1), rest.map(newEnd, 1)]
        for (const later of transactions.slice(turn + 1)) [from, to] = [later.mapping.map(from, -1), later.mapping.map(to, 1)]
        tr.addMark(from, to, stamp(insertion, user, tr.doc, from, to)).removeMark(from, to, deletion)
      })
    }
  }
  return tr.steps.length ? tr.setMeta(key, true).setMeta('addToHistory', false) : null
}

/** Only the marked ranges change, from the last to the first, so that everything else in the text stays as it is. */
function settleAll(state: EditorState, tr: Transaction, keep: 'insertion' | 'deletion'): boolean {
  const { schema } = state
  const kept = schema.marks[keep]
  const dropped = schema.marks[keep === 'insertion' ? 'deletion' : 'insertion']
  if (!kept || !dropped) return false
  const found: { from: number; to: number; drop: boolean; legacy: boolean }[] = []
  state.doc.descendants((node, from) => {
    if (!node.isText) return
    const drop = !!dropped.isInSet(node.marks)
    const own = kept.isInSet(node.marks)
    if (drop || own) found.push({ from, to: from + node.nodeSize, drop, legacy: own?.attrs.legacyStyle === true })
  })
  const line = schema.marks[keep === 'insertion' ? 'underline' : 'strike']
  for (const { from, to, drop, legacy } of found.toReversed()) {
    if (drop) tr.delete(from, to)
    else tr.removeMark(from, to, kept)
    if (!drop && legacy && line) tr.removeMark(from, to, line)
  }
  // A step of its own, also right after the last key.
  closeHistory(tr).setMeta(key, true)
  return found.length > 0
}

export const trackChanges = Extension.create<{ user: TrackUser }, TrackStorage>({
  name: 'trackChanges',
  addOptions: () => ({ user: DEFAULT_TRACK_USER }),
  addStorage() {
    return { active: false, user: this.options.user }
  },
  addCommands() {
    const { storage } = this
    return {
      setSuggesting: (on) => () => {
        storage.active = on
        return true
      },
      setTrackUser: (user) => () => {
        storage.user = user
        return true
      },
      acceptAllChanges:
        () =>
        ({ state, tr }) =>
          settleAll(state, tr, 'insertion'),
      rejectAllChanges:
        () =>
        ({ state, tr }) =>
          settleAll(state, tr, 'deletion'),
    }
  },
  addProseMirrorPlugins() {
    const { storage } = this
    return [
      new Plugin({
        key,
        props: {
          handleTextInput(view, start, stop, text) {
            const { state } = view
            const { insertion, deletion } = state.schema.marks
            if (!storage.active || start === stop || !insertion || !deletion) return false
            // "Select all" begins and ends outside the paragraphs.
            const { from, to } = TextSelection.between(state.doc.resolve(start), state.doc.resolve(stop))
            const tr = state.tr.setMeta(key, true)
            strike(state, tr, from, to, deletion, storage.user)
            const end = tr.mapping.map(to)
            const marks = [...(state.storedMarks ?? state.doc.resolve(from).marksAcross(state.doc.resolve(to)) ?? [])]
            const own = stamp(insertion, storage.user, tr.doc, end, end).addToSet(deletion.removeFromSet(marks))
            tr.insert(end, state.schema.text(text, own)).setSelection(TextSelection.create(tr.doc, end + text.length))
            view.dispatch(tr.scrollIntoView())
            return true
          },
          handleKeyDown(view, event) {
            const back = event.key === 'Backspace'
            if (!storage.active || (!back && event.key !== 'Delete') || event.ctrlKey || event.metaKey || event.altKey) return false
            return onDelete(view, back, storage.user)
          },
        },
        appendTransaction: (transactions, _before, state) => (storage.active ? markInserted(transactions, state, storage.user) : null),
      }),
    ]
  },
})
