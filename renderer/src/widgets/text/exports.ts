// Notes that are open can be exported from their menu, which is made before any editor is loaded.
export type ExportFormat = 'html' | 'pdf'
const open = new Map<string, (format: ExportFormat) => unknown>()

/** Returns what forgets it. */
export function offerExport(widgetId: string, run: (format: ExportFormat) => unknown): () => void {
  open.set(widgetId, run)
  return () => {
    if (open.get(widgetId) === run) open.delete(widgetId)
  }
}
export const exporterOf = (widgetId: string) => open.get(widgetId)
