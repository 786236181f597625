// A note that somebody else deletes while words are being written into it stays, and stays for everybody: the words weigh more.
import type { Widget } from '../../../../shared/records/widget.ts'
import { DOCUMENT_KINDS } from '../../../../shared/widgetContent/names.ts'
import { api } from '../api/index.ts'
import { flushDrafts, isBeingWritten } from '../drafts.ts'
import { useNoticeStore } from '../notice/notices.ts'
import { findWidgetKind } from '../widgetKinds.ts'
import { tellWidgetChange } from './widgetChanges.ts'

const NOTICE_MS = 12_000

export function tellKept({ title, kind }: Pick<Widget, 'title' | 'kind'>): void {
  const name = title.trim() ? `“${title.trim()}”` : `The ${findWidgetKind(kind)?.label.toLowerCase() ?? 'work widget'}`
  const text = `${name} was deleted by somebody else while you were writing in it. It is still here, with your words.`
  useNoticeStore.getState().show({ text, icon: 'restore_from_trash' }, NOTICE_MS)
}

/** The widgets of the desk as the core lists them, and those that came back. */
export async function keepWritten(listed: readonly Widget[], shown: readonly Widget[]): Promise<readonly Widget[]> {
  const ids = new Set(listed.map(({ id }) => id))
  const back: Widget[] = []
  for (const { id, taskId } of shown) {
    if (ids.has(id) || !isBeingWritten(id)) continue
    await flushDrafts(id)
    // False: it was carried elsewhere, or is back already, since two looks at the desk may meet here.
    if (!(await api.widgets.restore(id))) {
      back.push(...(await api.widgets.listByTask(taskId)).filter((widget) => widget.id === id))
      continue
    }
    const widget = await api.widgets.get(id)
    if (widget?.taskId !== taskId) continue
    // Whoever had brought it took it away with the widget.
    if (DOCUMENT_KINDS.has(widget.kind)) await api.documents.restore(widget.content)
    back.push(widget)
    tellWidgetChange(widget, { type: 'restored', isOpen: true })
    tellKept(widget)
  }
  return back.length ? [...listed, ...back] : listed
}
