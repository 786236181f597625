// Widgets that came onto a desk in another way than through the widget store's `create`: from Files, by pasting, by dropping.
import type { Widget } from '../../../../shared/records/widget.ts'
import { fromWidgetFileRef } from '../../../../shared/widgetFiles.ts'
import { api } from '../api/index.ts'
import { flushDrafts } from '../drafts.ts'
import { focusPrimaryInput } from '../primaryInput.ts'
import type { UndoEntry } from '../undo/undo.ts'
import { noteBroughtBack, noteMadeHere } from './madeHere.ts'
import { tellWidgetChange } from './widgetChanges.ts'
import { useWidgetStore } from './widgets.ts'

export const isOnOpenDesk = ({ taskId }: Widget) => useWidgetStore.getState().deskId === taskId

/** Shows those of the open desk that the core has put there. `isWrittenNext`: the first empty one takes the keyboard. */
export function addToView(added: readonly Widget[], isWrittenNext = true) {
  if (isWrittenNext) for (const { id } of added) noteMadeHere(id)
  const known = new Set(useWidgetStore.getState().widgets.map(({ id }) => id))
  const shown = added.filter((widget) => isOnOpenDesk(widget) && !known.has(widget.id))
  if (shown.length) useWidgetStore.setState(({ widgets }) => ({ widgets: [...widgets, ...shown] }))
}

/** Takes widgets off the open desk that the core has taken off it already. */
export function dropFromView(isGone: (widget: Widget) => boolean) {
  const { widgets, activeWidgetId, focusedWidgetId, selectedIds } = useWidgetStore.getState()
  const gone = new Set(widgets.filter(isGone).map(({ id }) => id))
  if (!gone.size) return
  useWidgetStore.setState({
    widgets: widgets.filter(({ id }) => !gone.has(id)),
    ...(gone.has(activeWidgetId ?? '') && { activeWidgetId: null }),
    ...(gone.has(focusedWidgetId ?? '') && { focusedWidgetId: null }),
    ...(selectedIds.some((id) => gone.has(id)) && { selectedIds: selectedIds.filter((id) => !gone.has(id)) }),
  })
  useWidgetStore.getState().bumpLayoutVersion()
}

/** Shows a widget that the core has made, with the keyboard in it. */
export function showAdded(widget: Widget) {
  const known = useWidgetStore.getState().widgets.some(({ id }) => id === widget.id)
  tellWidgetChange(widget, { type: 'created', isOpen: isOnOpenDesk(widget) })
  if (known || !isOnOpenDesk(widget)) return
  addToView([widget])
  const { setActive, bumpLayoutVersion } = useWidgetStore.getState()
  setActive(widget.id)
  bumpLayoutVersion()
  focusPrimaryInput(widget.id)
}

/** `ownsFile`: its file was made with it, so it goes and comes back with it unless another desk shows it by then. */
export function stepOfAdding(widget: Widget, label: string, ownsFile: boolean): UndoEntry {
  const fileId = ownsFile ? fromWidgetFileRef(widget.syncGroupId) : null
  let trashedFile = false
  return {
    label,
    async undo() {
      // What was typed since comes back with it.
      await flushDrafts(widget.id)
      trashedFile = !!fileId && (await api.widgetFiles.instances(fileId)).every(({ id }) => id === widget.id)
      if (trashedFile && fileId) await api.widgetFiles.trash(fileId)
      else await api.widgets.delete(widget.id)
      dropFromView(({ id }) => id === widget.id)
      tellWidgetChange(widget, { type: 'removed', isOpen: isOnOpenDesk(widget) })
    },
    async redo() {
      if (trashedFile && fileId) await api.documents.restore(fileId)
      else await api.widgets.restore(widget.id)
      const restored = (await api.widgets.get(widget.id)) ?? widget
      addToView([restored])
      noteBroughtBack(restored.id)
      tellWidgetChange(restored, { type: 'restored', isOpen: isOnOpenDesk(widget) })
    },
  }
}
