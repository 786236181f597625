import type { DocumentEditorEntry } from '../lib/documents/editors.tsx'

export const editors: DocumentEditorEntry[] = [
  {
    docType: 'slides',
    load: () => import('./editor/SlidesEditor.tsx'),
    output: () => import('./SlidesOutput.tsx'),
    bodyOfFile: async (file) => (file.docType === 'slides' ? (await import('./editor/files.ts')).bodyOfDeck(file.body) : null),
  },
]
