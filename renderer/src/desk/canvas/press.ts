// Where a press on the canvas goes: to the desk itself, to an edge of a widget, to the line by which it is moved, or into the widget.
import { letGo } from '../../lib/kit/leaveField.ts'
import { useWidgetStore, widgetById } from '../../lib/stores/widgets.ts'
import { DRAG_THRESHOLD } from '../constants.ts'
import { arrangement } from '../frame/arrangement.ts'
import { dragFrame, type Edge } from '../frame/moveWidgets.ts'
import { placeOf } from '../frame/places.ts'
import { resizeFrame } from '../frame/resizeFrame.ts'
import { guardArrangeDrag, isDeskLocked } from '../menus/arrangeGate.ts'
import { meets } from './culling.ts'
import { keepEarlyClick } from './earlyClick.ts'
import { pressDesk } from './panAndSelect.ts'

export const CONTROLS =
  'button, a[href], input, select, textarea, summary, label, [contenteditable]:not([contenteditable="false"]), [data-no-drag], .widget-nodrag'

export function pressCanvas(event: PointerEvent) {
  keepEarlyClick(event)
  const other = arrangement()
  if (other) return other.press(event)
  const target = liveTarget(event)
  if (target.matches('[data-bare-canvas]')) {
    // The field that had the keyboard lets it go, as it does anywhere else.
    letGo()
    return pressDesk(event)
  }
  const frame = target.closest<HTMLElement>('[data-widget-id]')
  const id = frame?.dataset.widgetId
  if (!id || event.button !== 0) return
  const isSection = frame.dataset.widgetKind === 'section'
  const handle = target.closest(isSection ? '.section-handle' : '[data-widget-header]')
  const isControl = !!target.closest(CONTROLS)
  const edge = target.closest<HTMLElement>('[data-resize]')?.dataset.resize as Edge | undefined
  if (event.shiftKey && handle && !isControl) {
    event.preventDefault()
    return useWidgetStore.getState().toggleSelection(id)
  }
  // A note is taken anywhere and moved. Once it is the active one, its words can be marked.
  const isPaper = frame.dataset.widgetKind === 'sticky' && useWidgetStore.getState().activeWidgetId !== id
  // The ground of a section is not the section: it is opened by a click, and moved by its name.
  if (!isSection) activate(id)
  if (edge) {
    event.preventDefault()
    return guardArrangeDrag(event, 'resize') || resizeFrame(event, id, edge)
  }
  if ((!handle && !isPaper) || isControl || guardArrangeDrag(event, 'move')) return
  if (!handle) dragByBody(event)
  dragFrame(event, id)
}

/** The words under the pointer are neither marked by the drag nor opened by the click that ends it. */
function dragByBody(press: PointerEvent) {
  const keep = (event: Event) => event.preventDefault()
  const end = ({ clientX, clientY }: PointerEvent) => {
    removeEventListener('selectstart', keep, true)
    removeEventListener('pointerup', end, true)
    removeEventListener('pointercancel', end, true)
    if (Math.hypot(clientX - press.clientX, clientY - press.clientY) <= DRAG_THRESHOLD) return
    const swallow = (event: Event) => event.stopPropagation()
    addEventListener('click', swallow, { capture: true, once: true })
    setTimeout(() => removeEventListener('click', swallow, true))
  }
  addEventListener('selectstart', keep, true)
  addEventListener('pointerup', end, true)
  addEventListener('pointercancel', end, true)
}

/** While the desk moves, a shield keeps the pointer from the widgets; who presses then means what is below it. */
function liveTarget(event: PointerEvent): Element {
  const target = event.target as HTMLElement
  if (!target.matches('[data-shield]')) return target
  target.hidden = true
  return document.elementFromPoint(event.clientX, event.clientY) ?? target
}

export function activate(id: string) {
  const { activeWidgetId, setActive, selectedIds, clearSelection, bringToFront } = useWidgetStore.getState()
  if (selectedIds.length && !selectedIds.includes(id)) clearSelection()
  if (activeWidgetId !== id) setActive(id)
  if (!isDeskLocked() && isCovered(id)) bringToFront(id).catch(() => {})
}

/** Only a widget that something lies over has to come to the front; the others would be written for nothing. */
function isCovered(id: string): boolean {
  const own = placeOf(id)
  if (!own || !widgetById(id)) return false
  const { widgets } = useWidgetStore.getState()
  return widgets.some((other) => {
    const place = other.id === id || other.kind === 'section' ? undefined : placeOf(other.id)
    return !!place && place.as !== 'card' && place.zIndex >= own.zIndex && meets(place, own)
  })
}
