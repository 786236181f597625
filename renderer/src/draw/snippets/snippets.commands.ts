// Keeping chosen objects, and putting kept pieces into the drawing.
import { openSaveSnippet, openSnippetsFor } from '../../snippets/index.ts'
import { type DrawCommand, guardWhen, writableOnly } from '../core/commands.ts'
import { drawSnippetBodyFromSelection, emptyDrawSnippetBody, suggestSnippetName } from './drawSnippets.ts'

const hasSelection = guardWhen((editor) => editor.get().selection.length > 0, 'Select something to save as a snippet.')

export const commands: readonly DrawCommand[] = [
  {
    id: 'edit.saveAsSnippet',
    label: 'Save selection as snippet…',
    icon: 'bookmark_add',
    menu: { path: 'edit', order: 400 },
    enabled: (editor) => hasSelection(editor) === undefined,
    disabledReason: hasSelection,
    run(editor) {
      const body = drawSnippetBodyFromSelection(editor.doc(), editor.get().selection) ?? emptyDrawSnippetBody()
      openSaveSnippet({ body, suggestedName: suggestSnippetName(body), onClosed: () => editor.ui.focus() })
    },
  },
  {
    id: 'edit.insertSnippet',
    label: 'Insert snippet…',
    icon: 'bookmarks',
    menu: { path: 'edit', order: 401 },
    ...writableOnly,
    run: (editor) => openSnippetsFor(editor, () => editor.ui.focus()),
  },
]
