// Resizing by an edge or a corner: the element follows the pointer, and the record is written once, at the end.
import type { Rect } from '../../../../shared/placement/types.ts'
import { minSizeFor, SELF_SIZED } from '../../../../shared/widgetSizes.ts'
import { widgetById } from '../../lib/stores/widgets.ts'
import { followPointer, markDragging } from '../canvas/followPointer.ts'
import { canvasElement, toDesk, toSurface } from '../canvas/surface.ts'
import { finishWidgetResize } from './dropWidget.ts'
import { frameElement, placeFrame } from './frameElements.ts'
import { type Edge, pinnedSpot, tellNotSaved } from './moveWidgets.ts'
import { placeOf } from './places.ts'

export function resized(start: Rect, edge: Edge, dx: number, dy: number, least: { w: number; h: number }): Rect {
  const rect = { x: start.x, y: start.y, width: start.width, height: start.height }
  if (edge.includes('e')) rect.width = Math.max(least.w, start.width + dx)
  if (edge.includes('s')) rect.height = Math.max(least.h, start.height + dy)
  if (edge.includes('w')) {
    rect.width = Math.max(least.w, start.width - dx)
    rect.x = start.x + start.width - rect.width
  }
  if (edge.includes('n')) {
    rect.height = Math.max(least.h, start.height - dy)
    rect.y = start.y + start.height - rect.height
  }
  return rect
}

export function resizeFrame(press: PointerEvent, id: string, edge: Edge) {
  const widget = widgetById(id)
  const spot = widget?.pinned ? pinnedSpot(id) : null
  const start = widget && spot ? { ...spot, width: widget.width, height: widget.height } : placeOf(id)
  if (!widget || !start || SELF_SIZED.has(widget.kind)) return
  // A pinned widget is measured on the screen, any other on the desk.
  const toUnits = widget.pinned ? toSurface : toDesk
  const grabbed = toUnits(press)
  const least = minSizeFor(widget.kind)
  let rect: Rect = start
  let frame = 0
  const show = () => {
    frame = 0
    placeFrame(id, rect)
  }
  const finish = () => {
    cancelAnimationFrame(frame)
    markDragging(false)
    frameElement(id)?.removeAttribute('data-lifted')
  }
  markDragging(true)
  frameElement(id)?.setAttribute('data-lifted', '')
  followPointer(press, canvasElement(), {
    move(event) {
      const now = toUnits(event)
      rect = resized(start, edge, now.x - grabbed.x, now.y - grabbed.y, least)
      frame ||= requestAnimationFrame(show)
    },
    end() {
      finish()
      if (rect.width === start.width && rect.height === start.height) return placeFrame(id, start)
      finishWidgetResize(widgetById(id) ?? widget, rect).catch(tellNotSaved)
    },
    cancel() {
      finish()
      placeFrame(id, start)
    },
  })
}
