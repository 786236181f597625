// The wheel over the desk: it moves the view, with Ctrl or Cmd it zooms towards the pointer, and a widget in use scrolls first.
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { isArranged } from '../frame/places.ts'
import { canvasNavPrefs } from './navPrefs.ts'
import { stopGlide } from './panAndSelect.ts'
import { toSurface } from './surface.ts'

const LINE = 16
const ZOOM = 0.005
const SCROLLS = /auto|scroll|overlay/

function canScroll(element: Element, { deltaX, deltaY }: WheelEvent): boolean {
  const upright = Math.abs(deltaY) >= Math.abs(deltaX)
  const style = getComputedStyle(element)
  if (!SCROLLS.test(upright ? style.overflowY : style.overflowX)) return false
  const delta = upright ? deltaY : deltaX
  const [at, shown, whole] = upright
    ? [element.scrollTop, element.clientHeight, element.scrollHeight]
    : [element.scrollLeft, element.clientWidth, element.scrollWidth]
  if (whole <= shown + 1) return false
  return delta < 0 ? at > 1 : whole - shown - at > 1
}

/** True when the active widget, which the pointer is over, uses the wheel itself. */
function belongsToWidget(event: WheelEvent): boolean {
  const { activeWidgetId } = useWidgetStore.getState()
  if (!activeWidgetId || (!event.deltaX && !event.deltaY)) return false
  const id = CSS.escape(activeWidgetId)
  const frame = (event.target as Element).closest(`[data-widget-id="${id}"], [data-web-for="${id}"]`)
  if (!frame) return false
  for (let at: Element | null = event.target as Element; at; at = at.parentElement) {
    if (at.matches('webview, iframe, controlledframe') || canScroll(at, event)) return true
    if (at === frame) return false
  }
  return false
}

export function wheelDesk(event: WheelEvent) {
  const target = event.target as Element
  // Tiles scroll as any page does.
  if (isArranged()) return
  if (target.closest('[data-desk-view-host], [data-web-in-desk-view]') || belongsToWidget(event)) return
  event.preventDefault()
  stopGlide()
  const { zoom, zoomTowardPoint, panBy } = useWidgetStore.getState()
  const { wheelSensitivity, zoomSensitivity } = canvasNavPrefs()
  // Some mice count in lines.
  const unit = event.deltaMode === WheelEvent.DOM_DELTA_LINE ? LINE : 1
  if (event.ctrlKey || event.metaKey) {
    const { x, y } = toSurface(event)
    zoomTowardPoint(zoom * Math.exp(-event.deltaY * unit * ZOOM * zoomSensitivity), x, y)
  } else panBy(-event.deltaX * unit * wheelSensitivity, -event.deltaY * unit * wheelSensitivity)
}
