// Journeys of the view: home, back to the middle, to a widget.

import { nearestWidgetToPoint } from '../../lib/deskGeometry/readingOrder.ts'
import { drawnRect, looseWidgets } from '../../lib/deskGeometry/sections.ts'
import { boundsOf, fitBoundsToView, viewportCentre, zoomToRect } from '../../lib/deskGeometry/view.ts'
import { pageZoom } from '../../lib/kit/place.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { useUndoStore } from '../../lib/undo/undo.ts'
import { allPlaces, placeOf } from '../frame/places.ts'
import { travelTo } from './camera.ts'
import { meets } from './culling.ts'
import { canvasElement, viewport } from './surface.ts'

const SIGHT_MARGIN = 16
/** Below this, words can hardly be read: whoever writes in a new widget must see what is written. */
export const LEAST_READABLE_ZOOM = 0.6
/** The desk's pill floats over this much of the upper edge. */
const PILL = 56

/** Shows everything on the desk, never enlarged. */
export function fitAllToView() {
  if (!canvasElement()) return
  const { widgets, resetView } = useWidgetStore.getState()
  const bounds = boundsOf(looseWidgets(widgets).map((widget) => drawnRect(widget, widgets)))
  if (bounds) travelTo(fitBoundsToView(bounds, viewport()))
  else resetView()
}

/** As large as the rest of the window, from the desk's upper left corner on. What stands above or left of that corner is still shown. */
export function resetDeskView() {
  const { widgets, dockInset } = useWidgetStore.getState()
  const { width, height } = viewport()
  const zoom = pageZoom()
  const near = looseWidgets(widgets).filter(({ x, y }) => Math.abs(x) * zoom < width && Math.abs(y) * zoom < height)
  const beyond = (side: 'x' | 'y', margin: number) => {
    const least = Math.min(0, ...near.map((widget) => widget[side]))
    return least < 0 ? margin - least * zoom : 0
  }
  travelTo({ zoom, panX: dockInset + beyond('x', SIGHT_MARGIN), panY: beyond('y', PILL) })
}

/** Whether it can be seen whole, and read, without another zoom. */
export function fitsView(id: string): boolean {
  const place = placeOf(id)
  if (!place || !canvasElement()) return false
  const { zoom } = useWidgetStore.getState()
  const { width, height, inset } = viewport()
  return zoom >= LEAST_READABLE_ZOOM && place.width * zoom <= width - inset && place.height * zoom <= height - PILL
}

/** Brings a widget into the middle at the present zoom. */
export function centreWidget(id: string) {
  const place = placeOf(id)
  if (!place || !canvasElement()) return
  const { zoom } = useWidgetStore.getState()
  const { width, height, inset } = viewport()
  const centre = viewportCentre({ zoom, panX: 0, panY: 0 }, viewport())
  const isTooHigh = place.height * zoom > height - PILL
  const isTooWide = place.width * zoom > width - inset
  travelTo({
    zoom,
    // One that is larger than the view shows its beginning.
    panX: isTooWide ? inset + SIGHT_MARGIN - place.x * zoom : (centre.x - (place.x + place.width / 2)) * zoom,
    panY: isTooHigh ? PILL - place.y * zoom : (centre.y - (place.y + place.height / 2)) * zoom,
  })
}

/** Moves the view just far enough to show a widget whole, or its upper left part when it is larger than the view. */
export function bringIntoSight(id: string) {
  const place = placeOf(id)
  if (!place || !canvasElement()) return
  const { zoom, panX, panY } = useWidgetStore.getState()
  const { width, height, inset } = viewport()
  const shift = (from: number, size: number, least: number, most: number) =>
    from < least || size > most - least ? least - from : Math.min(0, most - from - size)
  const dx = shift(place.x * zoom + panX, place.width * zoom, inset + SIGHT_MARGIN, width - SIGHT_MARGIN)
  const dy = shift(place.y * zoom + panY, place.height * zoom, PILL, height - SIGHT_MARGIN)
  if (dx || dy) travelTo({ zoom, panX: panX + dx, panY: panY + dy })
}

/** Where a step was taken back nothing may be left, and the desk would look as if all were gone. `least`: so much must be seen of something. */
function leaveEmptyPlace(least = 0) {
  if (!canvasElement()) return
  const { widgets, zoom, panX, panY } = useWidgetStore.getState()
  const { width, height, inset } = viewport()
  const seen = {
    x: (inset - panX) / zoom,
    y: (PILL - panY) / zoom,
    width: (width - inset - least) / zoom,
    height: (height - PILL - least) / zoom,
  }
  const loose = looseWidgets(widgets)
  if (loose.some((widget) => meets(drawnRect(widget, widgets), seen))) return
  const near = nearestWidgetToPoint(loose, viewportCentre({ zoom, panX, panY }, viewport()))
  if (near) bringIntoSight(near.id)
}

/** One that was never seen here, as from a template, may begin beyond the first view. */
export function showBeginning() {
  const { panX, panY, dockInset } = useWidgetStore.getState()
  if (panX === dockInset && panY === 0) leaveEmptyPlace(2 * PILL)
}

/** Returns what ends it. */
export const followUndo = (): (() => void) =>
  useUndoStore.subscribe(({ toast }, before) => {
    if (toast !== before.toast && toast && toast.kind !== 'action') leaveEmptyPlace()
  })

/** Makes a widget as large as it fits, at most `largest` times its size. */
export function goToWidget(id: string, largest: number) {
  const place = allPlaces().get(id)
  if (place && canvasElement()) travelTo(zoomToRect(place, viewport(), largest))
}
