import type { DocumentEditorEntry } from '../lib/documents/editors.tsx'

export const editors: DocumentEditorEntry[] = [
  {
    docType: 'sheet',
    load: () => import('./editor/SheetEditor.tsx'),
    output: () => import('./SheetOutput.tsx'),
    cells: async (body, most) => (await import('./shownCells.ts')).shownCells(body, most),
    bodyOfFile: async (file) =>
      file.docType === 'sheet' ? (await import('./editor/files.ts')).bodyOfFile(file.body, file.fileName, file.isSettled) : null,
  },
]
