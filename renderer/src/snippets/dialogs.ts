// Which of the library's dialogs are open. Editors, menus and the desk open them from here.
import type { Snippet, SnippetBody, SnippetKind } from '../../../shared/records/snippet.ts'
import { createWindowStore } from '../lib/storeKit/createWindowStore.ts'

export interface LibraryRequest {
  /** What the opener can use; all kinds without it. */
  kinds?: readonly SnippetKind[]
  /** The open place that the pieces go into; without it the first that takes them. */
  targetId?: string
  /** In place of an insertion: the opener does it all. */
  onPick?: (snippet: Snippet) => unknown
  onClosed?: () => void
}
export interface SaveRequest {
  body: SnippetBody
  suggestedName?: string
  /** A sentence on what the piece will not hold. */
  notKept?: string | null
  onSaved?: (id: string) => void
  onClosed?: () => void
}

export const useSnippetDialogs = createWindowStore<{ library: LibraryRequest | null; saving: SaveRequest | null }>(() => ({
  library: null,
  saving: null,
}))

export const openSnippetLibrary = (request: LibraryRequest = {}): void => useSnippetDialogs.setState({ library: request })
export const openSaveSnippet = (request: SaveRequest): void => useSnippetDialogs.setState({ saving: request })

interface SnippetSessionStore {
  /** The saved piece that is open in its own editor. */
  snippetId: string | null
  open(id: string): void
  close(): void
}
export const useSnippetSessionStore = createWindowStore<SnippetSessionStore>((set) => ({
  snippetId: null,
  open: (snippetId) => set({ snippetId }),
  close: () => set({ snippetId: null }),
}))
export const openSnippetSession = (id: string): void => useSnippetSessionStore.getState().open(id)
