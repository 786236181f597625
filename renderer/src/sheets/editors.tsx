import type { DocumentEditorEntry } from '../lib/documents/editors.tsx'

export const editors: DocumentEditorEntry[] = [
  { docType: 'sheet', load: () => import('./editor/SheetEditor.tsx'), output: () => import('./SheetOutput.tsx') },
]
