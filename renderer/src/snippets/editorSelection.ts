// What is marked in a text editor, kept to be used again with its looks.
import type { Editor, JSONContent } from '@tiptap/core'
import { nameFromText } from '../../../shared/snippets/summary.ts'
import { restoreTree } from '../lib/richText/body.ts'
import { openSaveSnippet } from './dialogs.ts'

/** Cells that were marked come without the table around them. */
const asBlocks = (nodes: JSONContent[]) => (nodes[0]?.type === 'tableRow' ? [{ type: 'table', content: nodes }] : nodes)

const markedText = ({ state: { selection, doc } }: Editor) =>
  doc.textBetween(selection.from, selection.to, '\n', ({ type }) => (type.name === 'hardBreak' ? '\n' : ''))

export function saveEditorSelection(editor: Editor): void {
  const { selection } = editor.state
  const text = markedText(editor)
  const { content = [] } = restoreTree({ type: 'doc', content: asBlocks(selection.content().content.toJSON() ?? []) })
  openSaveSnippet({
    body: { kind: 'doc', content: selection.empty ? [] : content, text },
    suggestedName: nameFromText(text),
    onClosed: () => editor.isDestroyed || editor.commands.focus(),
  })
}

const letters = (text: string) => text.replace(/\s/g, '')

/** The editor around a place of the page, when it is there that these words are marked. */
export function editorOfText(place: Element | null | undefined, text: string): Editor | undefined {
  // The library leaves its editor at the element.
  const { editor } = (place?.closest('.ProseMirror') ?? {}) as { editor?: Editor }
  return editor && letters(markedText(editor)) === letters(text) ? editor : undefined
}
