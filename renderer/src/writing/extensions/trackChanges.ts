// Suggesting: what is written is marked as new, and what is taken away stays, struck through, until somebody decides.
import { type Editor, Extension } from '@tiptap/core'
import { closeHistory } from '@tiptap/pm/history'
import { Fragment, type Mark, type MarkType, type Node, Slice } from '@tiptap/pm/model'
import { type EditorState, Plugin, PluginKey, TextSelection, type Transaction } from '@tiptap/pm/state'
import { AddMarkStep, canJoin, RemoveMarkStep, ReplaceAroundStep, type Step } from '@tiptap/pm/transform'
import type { EditorView } from '@tiptap/pm/view'
import { api } from '../../lib/api/index.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { isFromSteps } from '../steps.ts'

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
      /** The one at the cursor, or those that are marked. */
      acceptChange: () => ReturnType
      rejectChange: () => ReturnType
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

/** With the blanks between it and the cursor. */
const WORD_BEFORE = /(?:[\p{L}\p{M}\p{N}_'’]+|[^\p{L}\p{M}\p{N}_'’\s]+)?\s*$/u
const WORD_BEHIND = /^\s*(?:[\p{L}\p{M}\p{N}_'’]+|[^\p{L}\p{M}\p{N}_'’\s]+)?/u

/** The word, or the whole character, which may be several letters of the text. */
function besideCursor(state: EditorState, back: boolean, byWord: boolean): { from: number; to: number } | null {
  const { $from, from } = state.selection
  const { parent, parentOffset } = $from
  const text = parent.textBetween(back ? 0 : parentOffset, back ? parentOffset : parent.content.size, undefined, '\ufffc')
  const all = byWord ? [] : [...characters.segment(text)]
  const one = byWord ? (back ? WORD_BEFORE : WORD_BEHIND).exec(text)?.[0] : (back ? all.at(-1) : all[0])?.segment
  if (!one) return null
  return back ? { from: from - one.length, to: from } : { from, to: from + one.length }
}

const CANNOT_SUGGEST = 'Only words can be suggested. Switch “Suggest changes” off to change how they look or to remove whole parts.'
const tellWhy = () => showNotice({ text: CANNOT_SUGGEST, icon: 'rate_review' }, 6000)

/** Another wording of a footnote cannot be suggested: refused, it would take the whole note along. */
export const keepsNote = ({ storage }: Pick<Editor, 'storage'>, note: Node | null): boolean =>
  storage.trackChanges.active && !note?.marks.some(({ type }) => type.name === 'insertion')

const isAdded = (node: Node | null | undefined) => node?.attrs.added === true

/** At the edge of a paragraph: whether the one that would be joined to another was itself suggested. */
function mayJoin({ selection, doc }: EditorState, back: boolean): boolean {
  const { $from, empty } = selection
  if (!empty || !$from.parent.isTextblock) return false
  if (back) return isAdded($from.parent)
  let next: Node | null = null
  doc.nodesBetween($from.after(), doc.content.size, (node) => {
    if (!next && node.isTextblock) next = node
    return !next
  })
  return isAdded(next)
}

function onDelete(view: EditorView, back: boolean, byWord: boolean, user: TrackUser): boolean {
  const { state } = view
  const { deletion } = state.schema.marks
  const { empty, from, to } = state.selection
  const range = empty ? besideCursor(state, back, byWord) : { from, to }
  if (!deletion) return false
  if (!range || !state.doc.textBetween(range.from, range.to)) {
    if (mayJoin(state, back)) return false
    if (!empty) tellWhy()
    // The cursor goes on over the edge that stays.
    const next =
      empty &&
      TextSelection.findFrom(state.doc.resolve(back ? state.selection.$from.before() : state.selection.$from.after()), back ? -1 : 1, true)
    if (next) view.dispatch(state.tr.setSelection(next).scrollIntoView())
    return true
  }
  const tr = state.tr.setMeta(key, true)
  strike(state, tr, range.from, range.to, deletion, user)
  tr.setSelection(TextSelection.near(tr.doc.resolve(tr.mapping.map(back ? range.from : range.to)), back ? -1 : 1))
  view.dispatch(tr.scrollIntoView())
  return true
}

/** Steps through time and what others write are no suggestions of this user. */
const isForeign = (transaction: Transaction) => !!transaction.getMeta(key) || isFromSteps(transaction) || !!transaction.getMeta('tracked')

/** What a step took away, struck through; nothing for what was only a suggestion, and for what holds no words. Code has no marks: it stays. */
function struck(slice: Slice, deletion: Mark, insertion: MarkType): Slice | null {
  let words = 0
  const visit = (fragment: Fragment, isMarked = true): Fragment => {
    const kept: Node[] = []
    fragment.forEach((node) => {
      if (node.isText && insertion.isInSet(node.marks)) return
      if (node.isText) words++
      if (node.isInline) kept.push(isMarked ? node.mark(deletion.addToSet(node.marks)) : node)
      else kept.push(node.copy(visit(node.content, node.type.allowsMarkType(deletion.type))))
    })
    return Fragment.from(kept)
  }
  const content = visit(slice.content)
  return words ? new Slice(content, slice.openStart, slice.openEnd) : null
}

/** Marks what came, and brings back what was cut, replaced or dropped elsewhere: it goes when somebody accepts it. */
function followChanges(transactions: readonly Transaction[], state: EditorState, user: TrackUser): Transaction | null {
  const { insertion, deletion } = state.schema.marks
  if (!insertion || !deletion || !transactions.some(({ docChanged }) => docChanged) || transactions.some(isForeign)) return null
  const tr = state.tr
  const taken: { at: number; slice: Slice }[] = []
  for (const [turn, transaction] of transactions.entries()) {
    for (const [index, map] of transaction.mapping.maps.entries()) {
      const rest = transaction.mapping.slice(index + 1)
      const now = (position: number, side: -1 | 1) => {
        let at = rest.map(position, side)
        for (const later of transactions.slice(turn + 1)) at = later.mapping.map(at, side)
        return at
      }
      map.forEach((oldStart, oldEnd, newStart, newEnd) => {
        if (newEnd > newStart) {
          const [from, to] = [now(newStart, -1), now(newEnd, 1)]
          tr.addMark(from, to, stamp(insertion, user, tr.doc, from, to)).removeMark(from, to, deletion)
          tr.doc.nodesBetween(from, to, (node, at) => {
            if (node.isTextblock && at >= from && 'added' in node.attrs && !isAdded(node)) tr.setNodeAttribute(at, 'added', true)
          })
        }
        const before = transaction.docs[index]
        if (oldEnd <= oldStart || !before || transaction.steps[index] instanceof ReplaceAroundStep) return
        taken.push({ at: now(newStart, -1), slice: before.slice(oldStart, oldEnd) })
      })
    }
  }
  let hasTaken = false
  // Last of all: right beside what came, it would be marked as new as well, and gone once that is refused.
  for (const { at: place, slice } of taken) {
    const at = tr.mapping.map(place, -1)
    const back = struck(slice, stamp(deletion, user, tr.doc, at, at), insertion)
    if (!back) continue
    tr.replace(at, at, back)
    hasTaken = true
  }
  if (!tr.steps.length) return null
  tr.setMeta(key, true)
  // Undone together with what took it away; marks alone are no step of the user's.
  return hasTaken ? tr : tr.setMeta('addToHistory', false)
}

/** Looks and kinds of paragraphs cannot be suggested, except on what is itself suggested. */
function canFollow(step: Step, doc: Node): boolean {
  if (step instanceof AddMarkStep || step instanceof RemoveMarkStep) {
    if (/^(?:insertion|deletion|comment)$/.test(step.mark.type.name)) return true
    let isOwn = true
    doc.nodesBetween(step.from, step.to, (node) => {
      if (node.isText && !node.marks.some(({ type }) => type.name === 'insertion')) isOwn = false
    })
    return isOwn
  }
  if (!(step instanceof ReplaceAroundStep)) return true
  let isOwn = true
  doc.nodesBetween(step.from, step.to, (node) => {
    if (node.isTextblock && node.content.size > 0 && !isAdded(node)) isOwn = false
  })
  return isOwn
}

interface Range {
  from: number
  to: number
}

/** The run of marked words that the cursor stands in or beside, or all that is selected. */
export function changeAt({ selection, doc }: EditorState): Range | null {
  const { from, to, empty, $from } = selection
  if (!empty) return hasChange(doc, from, to) ? { from, to } : null
  const { parent } = $from
  if (!parent.isTextblock) return null
  const start = $from.start()
  let found: Range | null = null
  let run: Range | null = null
  parent.forEach((node, offset) => {
    const at = start + offset
    if (!isChanged(node)) run = null
    else if (run) run.to = at + node.nodeSize
    else run = { from: at, to: at + node.nodeSize }
    if (run && run.from <= from && run.to >= from) found = run
  })
  return found ?? (isAdded(parent) ? { from: $from.before(), to: start } : null)
}
const isChanged = (node: Node) => node.marks.some(({ type }) => type.name === 'insertion' || type.name === 'deletion')
function hasChange(doc: Node, from: number, to: number): boolean {
  let found = false
  doc.nodesBetween(from, to, (node) => {
    found ||= isChanged(node) || isAdded(node)
    return !found
  })
  return found
}

const isEmptyStyle = (mark: Mark) =>
  mark.type.name === 'textStyle' && Object.values(mark.attrs).every((value) => value === null || value === '')

/** The library lets an empty paragraph join anything, and then breaks off at a table. */
function fitsOnto(doc: Node, place: number, depth: number): boolean {
  let { nodeBefore: before, nodeAfter: after } = doc.resolve(place)
  for (let level = 0; level < depth; level++) {
    if (!before || !after?.type.compatibleContent(before.type)) return false
    before = before.lastChild
    after = after.firstChild
  }
  return canJoin(doc, place)
}

/** A suggested paragraph becomes part of the one before it again, also when it began an item of a list. */
function joinBack(tr: Transaction, at: number): void {
  const $at = tr.doc.resolve(at)
  let depth = 1
  let place = at
  // Cells stay apart.
  for (let level = $at.depth; level > 0 && $at.index(level) === 0 && !$at.node(level).type.spec.isolating; level--) {
    place = $at.before(level)
    depth++
  }
  if (fitsOnto(tr.doc, place, depth)) return void tr.join(place, depth)
  const { length } = tr.steps
  if (!tr.doc.nodeAt(at)?.content.size) removeWhole(tr, at)
  if (tr.steps.length === length) tr.setNodeAttribute(at, 'added', null)
}

/** Nothing of its words stays; a break or a picture that nobody struck does. */
const isStruck = (block: Node, by: MarkType) => block.childCount > 0 && block.children.every(({ marks }) => by.isInSet(marks))

/** A row goes when all of it does: words struck in one cell of a nearly empty row are no reason. */
function goesAsRow(row: Node, keep: 'insertion' | 'deletion', dropped: MarkType): boolean {
  const blocks: Node[] = []
  row.descendants((node) => {
    if (node.isTextblock) blocks.push(node)
    return !node.isTextblock
  })
  if (keep === 'deletion') return blocks.every((block) => isAdded(block) && (!block.childCount || isStruck(block, dropped)))
  const filled = blocks.filter(({ childCount }) => childCount)
  return filled.length >= Math.min(2, blocks.length) && filled.every((block) => isStruck(block, dropped))
}

/** With the item of a list that held nothing else, or the table that had no other row. */
function removeWhole(tr: Transaction, at: number): void {
  const $at = tr.doc.resolve(at)
  const { parent, nodeAfter } = $at
  if (!nodeAfter) return
  if (parent.canReplace($at.index(), $at.index() + 1)) tr.delete(at, at + nodeAfter.nodeSize)
  else if ($at.depth && parent.childCount === 1 && (!parent.type.spec.isolating || parent.type.name === 'table'))
    removeWhole(tr, $at.before())
}

/** Only the marked ranges change, from the last to the first, so that everything else in the text stays as it is. */
function settle(state: EditorState, tr: Transaction, keep: 'insertion' | 'deletion', range: Range | null = null): boolean {
  const { schema, doc } = state
  const kept = schema.marks[keep]
  const dropped = schema.marks[keep === 'insertion' ? 'deletion' : 'insertion']
  if (!kept || !dropped) return false
  const { from: first, to: last } = range ?? { from: 0, to: doc.content.size }
  const found: (Range & { what: 'drop' | 'keep' | 'block' | 'whole'; legacy?: boolean; styles?: readonly Mark[] })[] = []
  doc.nodesBetween(first, last, (node, at) => {
    const isWhole = at >= first && at + node.nodeSize <= last
    if (isWhole && node.type.name === 'tableRow' && goesAsRow(node, keep, dropped)) {
      found.push({ from: at, to: at, what: 'whole' })
      return false
    }
    // The paragraph goes with the last of its words, when all of them were struck.
    if (node.isTextblock && keep === 'insertion' && at + 1 >= first && at + node.nodeSize - 1 <= last && isStruck(node, dropped)) {
      found.push({ from: at, to: at, what: 'whole' }, { from: at + 1, to: at + node.nodeSize - 1, what: 'drop' })
      return false
    }
    if (isAdded(node) && at >= first && at < Math.max(last, first + 1)) found.push({ from: at, to: at, what: 'block' })
    if (!node.isInline) return true
    const own = kept.isInSet(node.marks)
    const from = Math.max(at, first)
    const to = Math.min(at + node.nodeSize, last)
    if (from >= to) return false
    if (dropped.isInSet(node.marks)) found.push({ from, to, what: 'drop' })
    else if (own) found.push({ from, to, what: 'keep', legacy: own.attrs.legacyStyle === true, styles: node.marks.filter(isEmptyStyle) })
    return false
  })
  const line = schema.marks[keep === 'insertion' ? 'underline' : 'strike']
  for (const { from, to, what, legacy, styles = [] } of found.toReversed()) {
    if (what === 'whole') removeWhole(tr, from)
    else if (what === 'drop') tr.delete(from, to)
    else if (what === 'keep') {
      tr.removeMark(from, to, kept)
      if (legacy && line) tr.removeMark(from, to, line)
      if (legacy) for (const style of styles) tr.removeMark(from, to, style)
    } else if (keep === 'insertion') tr.setNodeAttribute(from, 'added', null)
    else joinBack(tr, from)
  }
  // A step of its own, also right after the last key.
  closeHistory(tr).setMeta(key, true)
  return found.length > 0
}

export const trackChanges = Extension.create<{ user: TrackUser }, TrackStorage>({
  name: 'trackChanges',
  // Before the rules that turn typed signs into lists and headings: those cannot be suggested.
  priority: 1000,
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
          settle(state, tr, 'insertion'),
      rejectAllChanges:
        () =>
        ({ state, tr }) =>
          settle(state, tr, 'deletion'),
      acceptChange:
        () =>
        ({ state, tr }) => {
          const range = changeAt(state)
          return !!range && settle(state, tr, 'insertion', range)
        },
      rejectChange:
        () =>
        ({ state, tr }) => {
          const range = changeAt(state)
          return !!range && settle(state, tr, 'deletion', range)
        },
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
            if (!storage.active || !insertion || !deletion || view.composing) return false
            // "Select all" begins and ends outside the paragraphs.
            const { from, to } = TextSelection.between(state.doc.resolve(start), state.doc.resolve(stop))
            const tr = state.tr.setMeta(key, true)
            if (from !== to) strike(state, tr, from, to, deletion, storage.user)
            const end = tr.mapping.map(to)
            const $from = state.doc.resolve(from)
            const marks = [...(state.storedMarks ?? (from === to ? $from.marks() : $from.marksAcross(state.doc.resolve(to))) ?? [])]
            const own = stamp(insertion, storage.user, tr.doc, end, end).addToSet(deletion.removeFromSet(marks))
            tr.insert(end, state.schema.text(text, own)).setSelection(TextSelection.create(tr.doc, end + text.length))
            view.dispatch(tr.scrollIntoView())
            return true
          },
          handleKeyDown(view, event) {
            const back = event.key === 'Backspace'
            if (!storage.active || (!back && event.key !== 'Delete') || event.metaKey) return false
            const [byWord, isOther] = api.platform === 'darwin' ? [event.altKey, event.ctrlKey] : [event.ctrlKey, event.altKey]
            return !isOther && onDelete(view, back, byWord, storage.user)
          },
        },
        filterTransaction(transaction) {
          if (!storage.active || !transaction.docChanged || isForeign(transaction)) return true
          if (transaction.steps.every((step, index) => canFollow(step, transaction.docs[index] ?? transaction.before))) return true
          tellWhy()
          return false
        },
        appendTransaction: (transactions, _before, state) => (storage.active ? followChanges(transactions, state, storage.user) : null),
      }),
    ]
  },
})
