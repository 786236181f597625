import type { Overlay } from '../lib/view/overlay.ts'
import { useSnippetDialogs, useSnippetSessionStore } from './dialogs.ts'

export const overlays: Overlay[] = [
  {
    name: 'snippet-library',
    layer: 'picker',
    load: () => import('./SnippetLibrary.tsx'),
    useOpen: () => useSnippetDialogs(({ library }) => !!library),
  },
  {
    name: 'snippet-save',
    layer: 'picker',
    load: () => import('./SaveSnippet.tsx'),
    useOpen: () => useSnippetDialogs(({ saving }) => !!saving),
  },
  {
    name: 'snippet-session',
    layer: 'overlay',
    load: () => import('./session/SnippetSession.tsx'),
    useOpen: () => useSnippetSessionStore(({ snippetId }) => !!snippetId),
  },
]
