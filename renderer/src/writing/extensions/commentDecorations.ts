// Shows which words comments are about. The ranges come from outside and follow the text until the next ones arrive.
import { Extension } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { type EditorState, Plugin, PluginKey } from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'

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

const key = new PluginKey<DecorationSet>('zvCommentDecorations')
const META = 'zvSetCommentRanges'

export function buildCommentDecorations(doc: Node, ranges: readonly CommentRange[]): DecorationSet {
  const within = (at: number) => Math.min(doc.content.size, Math.max(0, at))
  const marks = ranges
    .filter(({ state, from, to }) => state !== 'resolved' && within(to) > within(from))
    .map(({ id, from, to }) =>
      Decoration.inline(
        within(from),
        within(to),
        { class: 'zv-comment', 'data-comment-id': id },
        { commentId: id, inclusiveStart: false, inclusiveEnd: false },
      ),
    )
  return DecorationSet.create(doc, marks)
}

/** Where the highlighted words are now, by comment, after all that was typed since. */
export function commentRanges(state: EditorState): ReadonlyMap<string, { from: number; to: number }> {
  const ranges = new Map<string, { from: number; to: number }>()
  for (const { from, to, spec } of key.getState(state)?.find() ?? []) {
    const before = ranges.get(spec.commentId)
    ranges.set(spec.commentId, { from: Math.min(from, before?.from ?? from), to: Math.max(to, before?.to ?? to) })
  }
  return ranges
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
    new Plugin<DecorationSet>({
      key,
      state: {
        init: () => DecorationSet.empty,
        apply(transaction, set) {
          const ranges = transaction.getMeta(META) as readonly CommentRange[] | undefined
          return ranges ? buildCommentDecorations(transaction.doc, ranges) : set.map(transaction.mapping, transaction.doc)
        },
      },
      props: { decorations: (state) => key.getState(state) },
    }),
  ],
})
