// What is typed over commented words takes their place: the comment stays on it, until the caret goes elsewhere.
import { Extension } from '@tiptap/core'
import type { Mark, Node } from '@tiptap/pm/model'
import { Plugin } from '@tiptap/pm/state'

const commentsOf = (marks: readonly Mark[]) => marks.filter(({ type }) => type.name === 'comment')

/** Those on all words of the range. A double press may take the blank behind a word along. */
function commentsOver(doc: Node, from: number, to: number): readonly Mark[] {
  const found: (readonly Mark[])[] = []
  doc.nodesBetween(from, to, (node, at) => {
    if (node.text?.slice(Math.max(0, from - at), to - at).trim()) found.push(commentsOf(node.marks))
  })
  return (found[0] ?? []).filter((comment) => found.every((marks) => comment.isInSet(marks)))
}

export const OvertypedComment = Extension.create({
  name: 'overtypedComment',
  // Suggested changes and signs such as "- " come first.
  priority: 1,
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handleTextInput(view, from, to, text) {
          const { doc, storedMarks, tr } = view.state
          const comments = from === to ? commentsOf(storedMarks ?? []) : commentsOver(doc, from, to)
          if (!comments.length || view.composing) return false
          tr.insertText(text, from, to)
          for (const comment of comments) tr.addMark(from, from + text.length, comment)
          tr.setStoredMarks(tr.doc.resolve(from + text.length).nodeBefore?.marks ?? null)
          view.dispatch(tr.scrollIntoView())
          return true
        },
      },
    }),
  ],
})
