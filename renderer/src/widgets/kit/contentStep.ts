import { flushDrafts } from '../../lib/drafts.ts'
import { storedWidget } from '../../lib/stores/widgetFiles.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { recordUndo, recordUndoWithToast } from '../../lib/undo/undo.ts'

export interface ContentStep {
  widgetId: string
  label: string
  before: string
  after: string
  /** Said with a way to take it back. */
  toast?: string | undefined
  /** Keeps what was written since; without it the whole content is put back. */
  merge?(base: string, mine: string, theirs: string): string
}
/** One undo step of the content. */
export function recordContentStep({ widgetId, label, before, after, toast, merge }: ContentStep): void {
  const put = (from: string, to: string) => async () => {
    let content = to
    if (merge) {
      await flushDrafts(widgetId)
      const now = (await storedWidget(widgetId))?.content ?? from
      if (now !== from) content = merge(from, to, now)
    }
    await useWidgetStore.getState().update(widgetId, { content }, { record: false })
  }
  const record = toast ? recordUndoWithToast : recordUndo
  record({ label, ...(toast && { toast }), undo: put(after, before), redo: put(before, after) })
}
