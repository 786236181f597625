// Suggesting: what is written is marked as new, and what is taken away stays, struck through, until somebody decides.
import { type Editor, Extension } from '@tiptap/core'
import { closeHistory } from '@tiptap/pm/history'
import { type Mark, type MarkType, type Node, Slice } from '@tiptap/pm/model'
import { type EditorState, Plugin, PluginKey, TextSelection, type Transaction } from '@tiptap/pm/state'
import { AddMarkStep, AttrStep, Mapping, RemoveMarkStep, ReplaceAroundStep, ReplaceStep, type Step } from '@tiptap/pm/transform'
import type { EditorView } from '@tiptap/pm/view'
import { api } from '../../lib/api/index.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { isFromSteps } from '../steps.ts'
import { changeAt, isAdded, isExact, isolatedDepth, type Range, settle, wholeChange } from './settleChanges.ts'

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

let latest = 0
/** No two are alike: what carries the same mark on two lines was changed as one. */
function stamp(type: MarkType, { author, color }: TrackUser, doc: Node, from: number, to: number): Mark {
  const now = Date.now()
  for (const node of [doc.resolve(from).nodeBefore, doc.resolve(to).nodeAfter]) {
    const mark = node && type.isInSet(node.marks)
    if (mark && mark.attrs.author === author && mark.attrs.color === color && now - mark.attrs.ts < ONE_CHANGE) return mark
  }
  latest = Math.max(now, latest + 1)
  return type.create({ author, color, ts: latest })
}

/** Whether everything in the range, and every line that begins there, is itself only suggested. */
function isOnlySuggested(doc: Node, from: number, to: number): boolean {
  let isOwn = true
  doc.nodesBetween(from, to, (node, at, parent) => {
    if (node.isInline) isOwn &&= isAdded(parent) && parent?.type.spec.code ? true : node.marks.some(({ type }) => type.name === 'insertion')
    else if (at >= from && (node.isTextblock || node.isAtom)) isOwn &&= isAdded(node)
    return isOwn
  })
  return isOwn
}

/** False when something stays there: only words can be struck. */
function strike(tr: Transaction, from: number, to: number, deletion: MarkType, user: TrackUser): boolean {
  if (isOnlySuggested(tr.doc, from, to)) tr.delete(from, to)
  else {
    tr.addMark(from, to, stamp(deletion, user, tr.doc, from, to))
    let isAll = true
    tr.doc.nodesBetween(from, to, (node) => {
      isAll &&= !node.type.spec.code && (node.isInline || !node.isAtom)
      return isAll
    })
    return isAll
  }
  return true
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

/** Code has no marks. */
export const keepsCode = ({ storage }: Pick<Editor, 'storage'>, { type, attrs }: Node): boolean =>
  storage.trackChanges.active && !!type.spec.code && !attrs.added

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

function hasInline(doc: Node, from: number, to: number): boolean {
  let found = false
  doc.nodesBetween(from, to, (node) => {
    found ||= node.isInline
    return !found
  })
  return found
}

function onDelete(view: EditorView, back: boolean, byWord: boolean, user: TrackUser): boolean {
  const { state } = view
  const { deletion } = state.schema.marks
  const { $from, empty, from, to } = state.selection
  // Between two things stands no word.
  if (!deletion || (empty && !$from.parent.isTextblock)) return false
  const range = empty ? besideCursor(state, back, byWord) : { from, to }
  if (!range || !(hasInline(state.doc, range.from, range.to) || (!empty && isOnlySuggested(state.doc, from, to)))) {
    if (mayJoin(state, back)) return false
    if (!empty) tellWhy()
    // The cursor goes on over the edge that stays, but out of no cell.
    const next = empty && TextSelection.findFrom(state.doc.resolve(back ? $from.before() : $from.after()), back ? -1 : 1, true)
    if (next && $from.sharedDepth(next.from) >= isolatedDepth($from) && next.$from.sharedDepth(from) >= isolatedDepth(next.$from))
      view.dispatch(state.tr.setSelection(next).scrollIntoView())
    return true
  }
  const tr = state.tr.setMeta(key, true)
  // Chosen cells are many ranges.
  const ranges = empty ? [range] : state.selection.ranges.map(({ $from, $to }) => ({ from: $from.pos, to: $to.pos }))
  const done = ranges.toSorted((a, b) => b.from - a.from).map((one) => strike(tr, one.from, one.to, deletion, user))
  if (!done.every(Boolean)) tellWhy()
  tr.setSelection(TextSelection.near(tr.doc.resolve(tr.mapping.map(back ? range.from : range.to)), back ? -1 : 1))
  view.dispatch(tr.scrollIntoView())
  return true
}

interface Done {
  step: Step
  before: Node
}
const stepsOf = ({ steps, docs, before }: Transaction) => steps.map((step, index): Done => ({ step, before: docs[index] ?? before }))

/** What a thing stands for: with another one it is another thing. */
const NAMES = ['src', 'widgetId', 'documentId', 'snippetId']
/** Such as the width of a picture. */
function isSetting({ step, before }: Done): boolean {
  if (!(step instanceof ReplaceStep)) return step instanceof AttrStep
  const { content } = step.slice
  const thing = before.nodeAt(step.from)
  const now = content.firstChild
  return (
    !!thing?.isAtom &&
    thing.isBlock &&
    step.to === step.from + thing.nodeSize &&
    content.childCount === 1 &&
    now?.type === thing.type &&
    NAMES.every((name) => now.attrs[name] === thing.attrs[name])
  )
}

/** Steps through time, what others write and the settings of things are no suggestions of this user. */
const isForeign = (transaction: Transaction) =>
  !!transaction.getMeta(key) ||
  // Such as the line to write on below a list that stands last again.
  !!transaction.getMeta('appendedTransaction')?.getMeta(key) ||
  isFromSteps(transaction) ||
  !!transaction.getMeta('tracked') ||
  (transaction.docChanged && stepsOf(transaction).every(isSetting))

/** What a step puts in the place of something else. Over lines of different kinds, the library moves the rest of the last one. */
function replacementOf({ step, before }: Done): (Range & { slice: Slice }) | null {
  if (step instanceof ReplaceStep) return step
  if (!(step instanceof ReplaceAroundStep) || !hasInline(before, step.from, step.gapFrom)) return null
  const { from, gapFrom: to, slice } = step
  const end = step.insert + slice.openStart
  return { from, to, slice: new Slice(slice.content.cut(0, end), slice.openStart, before.copy(slice.content).resolve(end).depth) }
}
const takesAway = (done: Done) => {
  const { from, to } = replacementOf(done) ?? { from: 0, to: 0 }
  return to > from
}

/** Without the lists, cells and so on around its beginning, which stay where they are. */
function withoutAround({ content, openStart, openEnd }: Slice): Slice {
  const first = content.firstChild
  if (!first) return Slice.empty
  if (openStart < 2) return new Slice(content, openStart, openEnd)
  const rest = content.cut(first.nodeSize)
  return withoutAround(new Slice(first.content.append(rest), openStart - 1, rest.size ? openEnd : Math.max(0, openEnd - 1)))
}

/** Marks what came. Another kind of line makes no new one. */
function markNew(tr: Transaction, from: number, to: number, user: TrackUser): void {
  const { insertion, deletion } = tr.doc.type.schema.marks
  if (!insertion || !deletion) return
  tr.addMark(from, to, stamp(insertion, user, tr.doc, from, to)).removeMark(from, to, deletion)
  tr.doc.nodesBetween(from, to, (node, at) => {
    if (at >= from && 'added' in node.attrs && !isAdded(node)) tr.setNodeAttribute(at, 'added', true)
  })
}

type Place = (at: number, side?: number) => number

/** What was cut, replaced or moved comes back struck through, as it stood, and what came stands behind it. */
function suggestAnew(tr: Transaction, done: readonly Done[], deletion: MarkType, user: TrackUser): void {
  const { anchor, head } = tr.selection
  for (const { step, before } of done.toReversed()) tr.step(step.invert(before))
  let place: Place = (at) => at
  for (const one of done) {
    const { step } = one
    const last = place
    const begun = tr.steps.length
    const since: Place = (at, side) => tr.mapping.slice(begun).map(at, side)
    const back = step.getMap().invert()
    const replacement = replacementOf(one)
    if (replacement) {
      const { from, to, slice } = replacement
      const start = last(from, to > from ? 1 : -1)
      const end = Math.max(start, last(to, -1))
      if (end > start) strike(tr, start, end, deletion, user)
      const at = since(end)
      const size = tr.doc.content.size
      if (slice.size) tr.replace(at, at, withoutAround(slice))
      const came = tr.doc.content.size - size
      if (came > 0) markNew(tr, at, at + came, user)
      place = (now, side = 1) => {
        if (now < from || (now === from && side < 0)) return since(last(now, side), side)
        if (now <= from + slice.size && slice.size) return at + Math.min(now - from, came)
        return since(last(back.map(now, side), side), side)
      }
    } else {
      const map = { map: last, mapResult: (at: number, side?: number) => new Mapping().mapResult(last(at, side), side) }
      const own = step.map(map)
      if (own) tr.maybeStep(own)
      place = (now, side) => since(last(back.map(now, side), side), side)
    }
  }
  const clamp = (at: number) => tr.doc.resolve(Math.max(0, Math.min(place(at), tr.doc.content.size)))
  tr.setSelection(TextSelection.between(clamp(anchor), clamp(head)))
}

/** Marks what came, and brings back what was cut, replaced or dropped elsewhere: it goes when somebody accepts it. */
function followChanges(transactions: readonly Transaction[], state: EditorState, user: TrackUser): Transaction | null {
  const { insertion, deletion } = state.schema.marks
  if (!insertion || !deletion || !transactions.some(({ docChanged }) => docChanged) || transactions.some(isForeign)) return null
  const { tr } = state
  const done = transactions.flatMap(stepsOf)
  if (done.some(takesAway)) {
    suggestAnew(tr, done, deletion, user)
    // Undone together with what took it away.
    return tr.setMeta(key, true)
  }
  for (const [index, { step }] of done.entries()) {
    if (step instanceof ReplaceAroundStep) continue
    const rest = new Mapping(done.slice(index + 1).map((later) => later.step.getMap()))
    step.getMap().forEach((_from, _to, from, to) => {
      if (to > from) markNew(tr, rest.map(from, -1), rest.map(to, 1), user)
    })
  }
  // Marks alone are no step of the user's.
  return tr.steps.length ? tr.setMeta(key, true).setMeta('addToHistory', false) : null
}

function hasThing(doc: Node, from: number, to: number): boolean {
  let found = false
  doc.nodesBetween(from, to, (node) => {
    found ||= node.isAtom && !isAdded(node)
    return !found
  })
  return found
}

/** Looks and kinds of paragraphs cannot be suggested, except on what is itself suggested. */
function canFollow({ step, before: doc }: Done): boolean {
  if (step instanceof AddMarkStep || step instanceof RemoveMarkStep) {
    if (/^(?:insertion|deletion|comment)$/.test(step.mark.type.name)) return true
    let isOwn = true
    doc.nodesBetween(step.from, step.to, (node) => {
      if (node.isText && !node.marks.some(({ type }) => type.name === 'insertion')) isOwn = false
    })
    return isOwn
  }
  // A picture alone can't be struck.
  if (step instanceof ReplaceStep) return hasInline(doc, step.from, step.to) || !hasThing(doc, step.from, step.to)
  if (!(step instanceof ReplaceAroundStep) || replacementOf({ step, before: doc })) return true
  let isOwn = true
  doc.nodesBetween(step.from, step.to, (node) => {
    if (node.isTextblock && node.content.size > 0 && !isAdded(node)) isOwn = false
  })
  return isOwn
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
    // A step of its own, also right after the last key.
    const settleStep = (tr: Transaction, keep: 'insertion' | 'deletion', range?: Range) =>
      settle(closeHistory(tr).setMeta(key, true), keep, range)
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
        ({ tr }) =>
          settleStep(tr, 'insertion'),
      rejectAllChanges:
        () =>
        ({ tr }) =>
          settleStep(tr, 'deletion'),
      acceptChange:
        () =>
        ({ state, tr }) => {
          const range = changeAt(state)
          return !!range && settleStep(tr, 'insertion', wholeChange(state.doc, range, 'insertion'))
        },
      rejectChange:
        () =>
        ({ state, tr }) => {
          const range = changeAt(state)
          return !!range && settleStep(tr, 'deletion', wholeChange(state.doc, range, 'deletion'))
        },
    }
  },
  addProseMirrorPlugins() {
    const { storage } = this
    let isTried = false
    /** With all that other extensions make of it. */
    const canSuggest = (transaction: Transaction, state: EditorState) => {
      isTried = true
      try {
        return isExact(state.doc, transaction.doc, state.applyTransaction(transaction).state.doc)
      } catch {
        return false
      } finally {
        isTried = false
      }
    }
    return [
      new Plugin({
        key,
        props: {
          handleTextInput(view, start, stop, text) {
            const { state } = view
            const { insertion, deletion } = state.schema.marks
            const isBetween = start === stop && !state.doc.resolve(start).parent.inlineContent
            if (!storage.active || !insertion || !deletion || view.composing || isBetween) return false
            // "Select all" begins and ends outside the paragraphs.
            const { from, to } = TextSelection.between(state.doc.resolve(start), state.doc.resolve(stop))
            const { parent } = state.doc.resolve(to)
            if (!parent.type.allowsMarkType(insertion)) {
              if (isAdded(parent)) return false
              tellWhy()
              return true
            }
            const tr = state.tr.setMeta(key, true)
            if (from !== to) strike(tr, from, to, deletion, storage.user)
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
        filterTransaction(transaction, state) {
          if (isTried || !storage.active || !transaction.docChanged || isForeign(transaction)) return true
          const isFollowed = stepsOf(transaction).every(canFollow)
          if (isFollowed && (transaction.getMeta('appendedTransaction') || canSuggest(transaction, state))) return true
          tellWhy()
          return false
        },
        appendTransaction: (transactions, _before, state) => (storage.active ? followChanges(transactions, state, storage.user) : null),
      }),
    ]
  },
})
