// Plain text on its way into a document: cells become a table, and Markdown becomes what it says.
import type { Editor, JSONContent } from '@tiptap/core'
import { tableNode } from '../../../shared/interchange/forms.ts'
import { guessHeaderRow, looksTabular, splitTextRows } from '../../../shared/interchange/textRows.ts'
import { MOST_CELLS } from '../lib/pastePayload/intoText.ts'
import { pasteSlice } from '../lib/richText/pastedEnd.ts'

/** True when the text was a grid and stands in the document now. */
export function pasteRows(editor: Editor, text: string): boolean {
  if (!editor.isEditable || editor.isActive('table') || editor.isActive('codeBlock') || !looksTabular(text)) return false
  const rows = splitTextRows(text)
  if (rows.length < 2 || rows.length * (rows[0]?.length ?? 0) > MOST_CELLS) return false
  const table = tableNode({ rows, header: guessHeaderRow(rows) }) as JSONContent
  return editor.commands.insertContent([table, { type: 'paragraph' }])
}

/** As the editor does it for the keys, for texts that come another way. */
export function pasteWords(editor: Editor, text: string): boolean {
  if (pasteRows(editor, text)) return true
  const { view } = editor
  const { $from } = view.state.selection
  const parsed = !$from.parent.type.spec.code && view.someProp('clipboardTextParser', (parse) => parse(text, $from, false, view))
  if (!parsed) return view.pasteText(text)
  if (pasteSlice(view, parsed)) return true
  view.dispatch(view.state.tr.replaceSelection(parsed).scrollIntoView())
  return true
}
