// Copies of work widgets on a desk, as one step to undo. The core gives them tables and documents of their own.
import { newId } from '../../../../shared/newId.ts'
import type { Spot } from '../../../../shared/placement/types.ts'
import type { Widget, WidgetCopy } from '../../../../shared/records/widget.ts'
import { DOCUMENT_KINDS } from '../../../../shared/widgetContent/names.ts'
import type { WidgetSize } from '../../../../shared/widgetSizes.ts'
import { api } from '../api/index.ts'
import { flushDrafts } from '../drafts.ts'
import { flushPage } from '../link/flush.ts'
import { showNotice } from '../notice/notices.ts'
import { recordUndo } from '../undo/undo.ts'
import { addToView, dropFromView, isOnOpenDesk } from './addedWidgets.ts'
import { useDocumentsStore } from './documents.ts'
import { tellWidgetChange } from './widgetChanges.ts'
import { useWidgetStore } from './widgets.ts'
import { useWidgetLinkStore } from './wires.ts'

/** `names`: of the copies that came without the table or document that they show. */
export function tellCameEmpty([first, ...more]: readonly string[]) {
  if (!first) return
  const text = more.length
    ? `“${first}” and ${more.length} more came empty: what they showed is gone.`
    : `“${first}” came empty: what it showed is gone.`
  showNotice({ text, icon: 'warning' }, 8000)
}

/** The group whose members show the same. A widget that is in none yet gets one of its own. */
export async function syncGroupOf({ id, syncGroupId }: Widget): Promise<string> {
  if (syncGroupId) return syncGroupId
  const group = newId()
  await useWidgetStore.getState().update(id, { syncGroupId: group }, { record: false })
  return group
}

/** A copy that stands on the desk itself, whatever the original stands in. */
export const looseCopy = (widget: Widget, place: Spot & Partial<WidgetSize>): WidgetCopy => ({
  ...widget,
  parentSectionId: null,
  pinned: false,
  pinnedZone: null,
  pinnedScreenX: null,
  pinnedScreenY: null,
  ...place,
})

/** Brings all of them, or fails and brings none. */
export async function copyOntoDesk(
  taskId: string,
  copies: readonly WidgetCopy[],
  label: string,
  { isWrittenNext = true, templateId }: { isWrittenNext?: boolean; templateId?: string } = {},
): Promise<Widget[]> {
  const hasDocuments = copies.some(({ kind }) => DOCUMENT_KINDS.has(kind))
  // What an editor has not handed over yet belongs to the copy too.
  if (hasDocuments) await flushPage()
  const { widgets, wires, made, missing } = await api.widgets.copy(taskId, [...copies], templateId)
  let taken = made
  const show = (shown: readonly Widget[], type: 'created' | 'restored') => {
    addToView(shown, isWrittenNext)
    for (const widget of shown) tellWidgetChange(widget, { type, byHand: type === 'created', isOpen: isOnOpenDesk(widget) })
    if (hasDocuments) void useDocumentsStore.getState().refresh()
  }
  show(widgets, 'created')
  useWidgetLinkStore.getState().show(wires)
  recordUndo({
    label,
    async undo() {
      // What was typed since comes back with them.
      await Promise.all(made.widgets.map((id) => flushDrafts(id)))
      taken = await api.widgets.takeBack(made)
      const gone = new Set(made.widgets)
      dropFromView(({ id }) => gone.has(id))
      for (const widget of widgets) tellWidgetChange(widget, { type: 'removed', isOpen: isOnOpenDesk(widget) })
      if (hasDocuments) void useDocumentsStore.getState().refresh()
    },
    redo: async () => show(await api.widgets.bringBack(taken), 'restored'),
  })
  tellCameEmpty(missing)
  return widgets
}
