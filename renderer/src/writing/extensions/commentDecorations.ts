// Shows which words comments are about. The ranges come from outside and follow the text until the next ones arrive, also when their words
// are taken away and come back: by Undo, in another place, or with an earlier version.
import { Extension } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { type EditorState, Plugin, PluginKey, type Transaction } from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'
import { type CommentAnchor, collapseWhitespace } from '../../../../shared/liveDocuments/commentAnchors.ts'
import { commentTextIndex, makeCommentAnchor, placeWithin, type TextIndex } from '../comments/anchors.ts'

/** Empty while its words are not there. */
export interface CommentRange {
  id: string
  from: number
  to: number
  state: 'open' | 'resolved'
}

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    commentDecorations: {
      setCommentRanges: (ranges: readonly CommentRange[]) => ReturnType
    }
  }
}

interface Marked {
  set: DecorationSet
  /** Comments whose words are not there just now, by their ids. */
  gone: ReadonlyMap<string, CommentAnchor>
  /** What comments were about before a part of it was taken away, by their ids. */
  whole: ReadonlyMap<string, CommentAnchor>
  /** Those whose words are followed, but not shown. */
  resolved: ReadonlySet<string>
}
const key = new PluginKey<Marked>('zvCommentDecorations')
const META = 'zvSetCommentRanges'

export function buildCommentDecorations(doc: Node, ranges: readonly CommentRange[]): DecorationSet {
  const within = (at: number) => Math.min(doc.content.size, Math.max(0, at))
  const marks = ranges
    .filter(({ from, to }) => within(to) > within(from))
    .map(({ id, from, to, state }) => markOf({ id, from: within(from), to: within(to) }, state === 'resolved'))
  return DecorationSet.create(doc, marks)
}
const markOf = ({ id, from, to }: { id: string; from: number; to: number }, isResolved: boolean) => {
  const look = isResolved ? {} : { class: 'zv-comment', 'data-comment-id': id }
  return Decoration.inline(from, to, look, { commentId: id, inclusiveStart: false, inclusiveEnd: false })
}

/** Marks that reach over several blocks stand there in pieces. */
function rangesOf(set: DecorationSet | undefined): ReadonlyMap<string, { from: number; to: number }> {
  const ranges = new Map<string, { from: number; to: number }>()
  for (const { from, to, spec } of set?.find() ?? []) {
    const before = ranges.get(spec.commentId)
    ranges.set(spec.commentId, { from: Math.min(from, before?.from ?? from), to: Math.max(to, before?.to ?? to) })
  }
  return ranges
}

/** Where the words of all comments are now, after all that was typed since. */
export const everyCommentRange = (state: EditorState) => rangesOf(key.getState(state)?.set)

/** Only of those that are highlighted. */
export const commentRanges = (state: EditorState): ReturnType<typeof rangesOf> =>
  new Map([...everyCommentRange(state)].filter(([id]) => !key.getState(state)?.resolved.has(id)))

export const hasLostWords = (state: EditorState, id: string): boolean => key.getState(state)?.gone.has(id) ?? false

function* insertedBy({ mapping }: Transaction): Generator<{ from: number; to: number }> {
  for (const [step, map] of mapping.maps.entries()) {
    const ranges: [number, number][] = []
    map.forEach((_from, _to, from, to) => void ranges.push([from, to]))
    const later = mapping.slice(step + 1)
    for (const [from, to] of ranges) if (to > from) yield { from: later.map(from, -1), to: later.map(to, 1) }
  }
}

const takesAway = ({ mapping }: Transaction) =>
  mapping.maps.some((map) => {
    let takes = false
    map.forEach((from, to) => {
      takes ||= to > from
    })
    return takes
  })

function follow(transaction: Transaction, { set, gone, whole, resolved }: Marked): Marked {
  let next = set.map(transaction.mapping, transaction.doc)
  const isCut = takesAway(transaction)
  if (!isCut && !gone.size && !whole.size) return { set: next, gone, whole, resolved }
  const still = new Map(gone)
  const parted = new Map(whole)
  const left = rangesOf(next)
  let before: TextIndex | undefined
  for (const [id, { from, to }] of isCut ? rangesOf(set) : []) {
    const now = left.get(id)
    if (now && (now.to - now.from >= to - from || parted.has(id))) continue
    before ??= commentTextIndex(transaction.before)
    const anchor = makeCommentAnchor(before, from, to)
    if (now) parted.set(id, anchor)
    // A first letter written over all may have been the last that was left of them.
    else still.set(id, parted.get(id) ?? anchor)
  }
  const inserted = [...insertedBy(transaction)]
  let index: TextIndex | undefined
  // All words of the text: only for what may have come back, not with each key.
  const find = (anchor: CommentAnchor, range: { from: number; to: number }) => {
    if (range.to - range.from < Math.max(2, collapseWhitespace(anchor.quote?.text ?? '').length)) return null
    index ??= commentTextIndex(transaction.doc)
    return placeWithin(index, anchor, range)
  }
  for (const [id, anchor] of still) {
    const place = inserted.map((range) => find(anchor, range)).find((found) => found !== null)
    if (!place) continue
    still.delete(id)
    next = next.add(transaction.doc, [markOf({ id, ...place }, resolved.has(id))])
  }
  for (const [id, anchor] of parted) {
    const own = left.get(id)
    const beside = own && inserted.find(({ from, to }) => from <= own.to && to >= own.from)
    const place = beside && find(anchor, { from: Math.min(own.from, beside.from), to: Math.max(own.to, beside.to) })
    if (!place) continue
    parted.delete(id)
    next = next
      .remove(next.find(undefined, undefined, ({ commentId }) => commentId === id))
      .add(transaction.doc, [markOf({ id, ...place }, resolved.has(id))])
  }
  return { set: next, gone: still, whole: parted, resolved }
}

export const commentDecorations = Extension.create({
  name: 'commentDecorations',
  addCommands: () => ({
    setCommentRanges:
      (ranges) =>
      ({ tr, dispatch }) => {
        if (dispatch) tr.setMeta(META, ranges).setMeta('addToHistory', false)
        return true
      },
  }),
  addProseMirrorPlugins: () => [
    new Plugin<Marked>({
      key,
      state: {
        init: () => ({ set: DecorationSet.empty, gone: new Map(), whole: new Map(), resolved: new Set() }),
        apply(transaction, before) {
          const ranges = transaction.getMeta(META) as readonly CommentRange[] | undefined
          if (!ranges) return transaction.docChanged ? follow(transaction, before) : before
          const gone = new Map([...before.gone].filter(([id]) => !ranges.some((range) => range.id === id && range.to > range.from)))
          const resolved = new Set(ranges.filter(({ state }) => state === 'resolved').map(({ id }) => id))
          return { set: buildCommentDecorations(transaction.doc, ranges), gone, whole: before.whole, resolved }
        },
      },
      props: { decorations: (state) => key.getState(state)?.set },
    }),
  ],
})
