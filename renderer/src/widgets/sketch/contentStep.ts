import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { recordUndo, recordUndoWithToast } from '../../lib/undo/undo.ts'

export interface ContentStep {
  widgetId: string
  label: string
  before: string
  after: string
  /** Said with a way to take it back. */
  toast?: string
}
/** One undo step that puts back the whole content. */
export function recordContentStep({ widgetId, label, before, after, toast }: ContentStep): void {
  const put = (content: string) => useWidgetStore.getState().update(widgetId, { content }, { record: false })
  const record = toast ? recordUndoWithToast : recordUndo
  record({ label, toast, undo: () => put(before), redo: () => put(after) })
}
