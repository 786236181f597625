// Takes the comments of a text along into a Word file, each at its words.
import type { Node } from '@tiptap/pm/model'
import type { EditorState } from '@tiptap/pm/state'
import { commentMark, type MarkedComment } from '../../../../shared/writing/commentMarks.ts'
import { everyCommentRange } from '../extensions/commentDecorations.ts'
import type { DocThread } from '../panes/CommentsPane.tsx'

export function markComments(state: EditorState, threads: readonly DocThread[]): { doc: Node; comments: MarkedComment[] } | null {
  const ranges = everyCommentRange(state)
  const found = threads.filter(({ id }) => ranges.has(id))
  if (!found.length) return null
  const marks = found.flatMap(({ id }, at) => {
    const { from = 0, to = 0 } = ranges.get(id) ?? {}
    return [
      { place: from, text: commentMark(at, false) },
      { place: to, text: commentMark(at, true) },
    ]
  })
  // From the end, so that the places before stay where they are. Nothing of it reaches the open text.
  const { tr } = state
  for (const { place, text } of marks.sort((a, b) => b.place - a.place)) tr.insertText(text, place)
  const said = ({ author, createdAt, body }: Pick<DocThread, 'author' | 'createdAt' | 'body'>) => ({
    author,
    createdAt,
    lines: body.split('\n'),
  })
  const comments = found.map((thread) => ({
    ...said(thread),
    ...(thread.resolved && { resolved: true }),
    ...(thread.replies.length > 0 && { replies: thread.replies.map(said) }),
  }))
  return { doc: tr.doc, comments }
}
