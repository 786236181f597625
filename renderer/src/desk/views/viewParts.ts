// What the views of a desk beside its canvas have in common.
import type { MouseEvent } from 'react'
import type { Widget } from '../../../../shared/records/widget.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useWidgetStore, widgetById } from '../../lib/stores/widgets.ts'
import { buildColumnItemMenuContext } from '../menus/actions.ts'
import { showDeskMenu } from '../menus/openMenu.ts'
import { useDeskViewModeStore } from '../stores/viewMode.ts'

export const STATUS_LABELS: Readonly<Record<string, string>> = {
  todo: 'To sort',
  doing: 'In progress',
  done: 'Done',
  reference: 'Reference',
}
export const statusLabel = (status: string) => STATUS_LABELS[status] ?? status

/** What these views show of a desk: its sections and maps only mean something on the canvas. */
export const isShownInViews = ({ archived, kind }: Pick<Widget, 'archived' | 'kind'>) =>
  !archived && kind !== 'section' && kind !== 'minimap'

export function openInFullView({ id, taskId }: Widget) {
  if (useNodeStore.getState().activeTaskId !== taskId) useNodeStore.getState().setActive(taskId)
  const { setActive, setFocused } = useWidgetStore.getState()
  setActive(id)
  setFocused(id)
}

export function showOnCanvas({ id, taskId }: Widget) {
  useDeskViewModeStore.getState().set(taskId, 'canvas')
  // The canvas needs a frame of the screen to know its own size again.
  requestAnimationFrame(() => widgetById(id) && useWidgetStore.getState().focusOn(id))
}

export function openItemMenu(event: MouseEvent, widget: Widget, moveTo: readonly { title: string; onMove: () => unknown }[] = []) {
  event.preventDefault()
  event.stopPropagation()
  const onReveal = widget.pinned ? undefined : () => showOnCanvas(widget)
  showDeskMenu(buildColumnItemMenuContext(widget, event, { onOpen: () => openInFullView(widget), onReveal, moveTo }))
}
