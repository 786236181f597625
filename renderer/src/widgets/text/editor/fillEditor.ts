// Text from elsewhere takes its place in an open editor.
import type { Editor } from '@tiptap/core'
import type { DocTree } from '../../../lib/richText/body.ts'
import { hearCaret } from '../../../lib/richText/heardCaret.ts'

/** Changes only what differs, so that the caret stays at its word. It is no step to undo, and nobody's change here. */
export function fillEditor(editor: Editor, tree: DocTree) {
  hearCaret(editor.view)
  const { doc, schema, tr } = editor.state
  const blocks = [...(tree.content ?? [])]
  // The line to write on behind the last list or picture is the editor's own.
  const isOpenLine = (type?: string, size?: number) => type === 'paragraph' && !size
  if (isOpenLine(doc.lastChild?.type.name, doc.lastChild?.childCount) && !isOpenLine(blocks.at(-1)?.type, blocks.at(-1)?.content?.length)) {
    blocks.push({ type: 'paragraph' })
  }
  const next = schema.nodeFromJSON({ type: 'doc', content: blocks })
  const start = doc.content.findDiffStart(next.content)
  const end = doc.content.findDiffEnd(next.content)
  if (start === null || !end) return
  // Where a letter is doubled, both ends claim it.
  const overlap = Math.max(0, start - Math.min(end.a, end.b))
  tr.replace(start, end.a + overlap, next.slice(start, end.b + overlap))
  editor.view.dispatch(tr.setMeta('addToHistory', false).setMeta('preventUpdate', true))
}
