import type { DocumentEditorEntry } from '../lib/documents/editors.tsx'

export const editors: DocumentEditorEntry[] = [
  { docType: 'map', load: () => import('./editor/DiagramEditor.tsx'), output: () => import('./DiagramOutput.tsx') },
]
