// Pieces of a document that are kept to be used again.
import type { Editor, JSONContent } from '@tiptap/core'
import { nameFromText } from '../../../shared/snippets/summary.ts'
import { restoreTree } from '../lib/richText/body.ts'
import { openSaveSnippet } from '../snippets/index.ts'

/** Cells that were marked come without the table around them. */
const asBlocks = (nodes: JSONContent[]) => (nodes[0]?.type === 'tableRow' ? [{ type: 'table', content: nodes }] : nodes)

export function saveSnippet(editor: Editor): void {
  const { selection, doc } = editor.state
  const text = doc.textBetween(selection.from, selection.to, '\n')
  const { content = [] } = restoreTree({ type: 'doc', content: asBlocks(selection.content().content.toJSON() ?? []) })
  openSaveSnippet({
    body: { kind: 'doc', content: selection.empty ? [] : content, text },
    suggestedName: nameFromText(text),
    onClosed: () => editor.isDestroyed || editor.commands.focus(),
  })
}
