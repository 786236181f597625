import type { DocumentEditorEntry } from '../lib/documents/editors.tsx'

export const editors: DocumentEditorEntry[] = [
  { docType: 'design', load: () => import('./editor/DesignEditor.tsx'), output: () => import('./DesignOutput.tsx') },
]
