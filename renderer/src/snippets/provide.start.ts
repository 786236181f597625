// Saved pieces follow what the core tells of them, and the menu of marked words can keep them.
import { markdownToNodes } from '../../../shared/markdown/markdownToPage.ts'
import { nameFromText } from '../../../shared/snippets/summary.ts'
import { api } from '../lib/api/index.ts'
import { provideSnippets } from '../lib/services/snippets.ts'
import { openSaveSnippet } from './dialogs.ts'
import { notifySnippetListeners } from './snippetStore.ts'

export function followSnippets() {
  api.snippets.onChanged(notifySnippetListeners)
  provideSnippets({
    keepText: (text) =>
      openSaveSnippet({ body: { kind: 'doc', content: markdownToNodes(text), text: text.trim() }, suggestedName: nameFromText(text) }),
  })
}
