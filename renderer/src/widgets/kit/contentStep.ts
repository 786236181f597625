import type { Widget } from '../../../../shared/records/widget.ts'
import { flushDrafts, isOpenHere } from '../../lib/drafts.ts'
import { storedWidget } from '../../lib/stores/widgetFiles.ts'
import { useWidgetStore, widgetById } from '../../lib/stores/widgets.ts'
import { recordUndo, recordUndoWithToast, type UndoEntry } from '../../lib/undo/undo.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'

export interface ContentStep {
  widgetId: string
  label: string
  before: string
  /** May still change: it is read when the step is taken back. */
  after: string
  /** Said with a way to take it back. */
  toast?: string | undefined
  /** Keeps what was written since; without it the whole content is put back. */
  merge?(base: string, mine: string, theirs: string): string
  /** Writes the content; the widget store unless given. */
  save?: ((content: string, began: string) => Promise<unknown>) | undefined
}
/** What one press puts in place of the content, such as another folder with its name: one undo step. */
export async function replaceContent(widget: Widget, label: string, wanted: { content: string; title?: string }): Promise<void> {
  const { id, content, title } = widgetById(widget.id) ?? widget
  const put = (values: typeof wanted) => useWidgetStore.getState().update(id, values, { record: false })
  await put(wanted)
  const before = wanted.title === undefined ? { content } : { content, title }
  if (content !== wanted.content) recordUndo({ label, undo: () => put(before), redo: () => put(wanted) })
}

/** One undo step of the content. */
export function recordContentStep(step: ContentStep): UndoEntry {
  const { widgetId, label, toast, merge, save } = step
  const put = (was: 'before' | 'after', wanted: 'before' | 'after') => async () => {
    if (merge) await flushDrafts(widgetId)
    const widget = merge && (await storedWidget(widgetId))
    const now = widget?.content
    const [from, to] = [step[was], step[wanted]]
    const began = now ?? from
    const content = merge && began !== from ? merge(from, to, began) : to
    if (save) await save(content, began)
    else await useWidgetStore.getState().update(widgetId, { content }, { record: false })
    // The other way leads back to exactly this, also where not all could be taken out of what others had written since.
    Object.assign(step, { [was]: began, [wanted]: content })
    // Words that go on another desk, where nobody sees it, would be missed too late.
    if (widget?.taskId && !widgetById(widgetId) && !isOpenHere(widgetId)) useViewStore.getState().goTask(widget.taskId)
  }
  const entry = { label, ...(toast && { toast }), undo: put('after', 'before'), redo: put('before', 'after') }
  if (toast) recordUndoWithToast(entry)
  else recordUndo(entry)
  return entry
}
