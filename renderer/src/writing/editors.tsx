import type { DocumentEditorEntry } from '../lib/documents/editors.tsx'

export const editors: DocumentEditorEntry[] = [
  {
    docType: 'doc',
    load: () => import('./WrittenDocument.tsx'),
    output: () => import('./DocOutput.tsx'),
    bodyOfFile: async (file) => (file.docType === 'doc' ? (await import('./fileBody.ts')).bodyOfWord(file) : null),
  },
]
