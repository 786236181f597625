// Saved pieces follow what the core tells of them, and the menu of marked words can keep them.
import { markdownToNodes } from '../../../shared/markdown/markdownToPage.ts'
import { nameFromText } from '../../../shared/snippets/summary.ts'
import { api } from '../lib/api/index.ts'
import { provideSnippets } from '../lib/services/snippets.ts'
import { openSaveSnippet } from './dialogs.ts'
import { editorOfText, saveEditorSelection } from './editorSelection.ts'
import { notifySnippetListeners } from './snippetStore.ts'

export function followSnippets() {
  api.snippets.onChanged(notifySnippetListeners)
  provideSnippets({
    keepText(text, place) {
      const editor = editorOfText(place, text)
      if (editor) return saveEditorSelection(editor)
      openSaveSnippet({ body: { kind: 'doc', content: markdownToNodes(text), text: text.trim() }, suggestedName: nameFromText(text) })
    },
  })
}
