import type { DocumentEditorEntry } from '../lib/documents/editors.tsx'

export const editors: DocumentEditorEntry[] = [
  { docType: 'doc', load: () => import('./WrittenDocument.tsx'), output: () => import('./DocOutput.tsx') },
]
