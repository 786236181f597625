// Which part of the desk is seen: limits of the zoom, and the view that shows one rectangle or everything.
import type { Rect, Spot } from '../../../../shared/placement/types.ts'

export const MIN_ZOOM = 0.25
export const MAX_ZOOM = 2
export const EDGE_ZONE_MARGIN = 80
const RECT_MARGIN = 48
const DESK_MARGIN = EDGE_ZONE_MARGIN + 16
const LARGEST = 1.25

export interface DeskView {
  zoom: number
  panX: number
  panY: number
}
export interface Viewport {
  width: number
  height: number
  /** Covered at the left by the sidebar. */
  inset: number
}

export const clampZoom = (zoom: number) => Math.min(MAX_ZOOM, Math.max(MIN_ZOOM, zoom))
const usableWidth = ({ width, inset }: Viewport) => Math.max(1, width - inset)

/** Puts the rectangle into the middle of what is visible, enlarged at most as told. */
export function zoomToRect(rect: Rect, viewport: Viewport, largest = LARGEST): DeskView {
  const width = usableWidth(viewport)
  const room = (length: number) => (length > 3 * RECT_MARGIN ? length - 2 * RECT_MARGIN : length)
  const fitting = Math.min(room(width) / rect.width, room(viewport.height) / rect.height)
  const zoom = clampZoom(Math.min(fitting, Math.max(MIN_ZOOM, largest)))
  return {
    zoom,
    panX: viewport.inset + width / 2 - (rect.x + rect.width / 2) * zoom,
    panY: viewport.height / 2 - (rect.y + rect.height / 2) * zoom,
  }
}

/** Shows the whole rectangle, never enlarged; one that is too tall starts at its top. */
export function fitBoundsToView(rect: Rect, viewport: Viewport): DeskView {
  const width = usableWidth(viewport)
  const height = Math.max(1, viewport.height)
  const room = height - 2 * DESK_MARGIN
  const zoom = Math.max(MIN_ZOOM, Math.min((width - 2 * DESK_MARGIN) / rect.width, room / rect.height, 1))
  return {
    zoom,
    panX: viewport.inset + width / 2 - (rect.x + rect.width / 2) * zoom,
    panY: rect.height * zoom > room ? DESK_MARGIN - rect.y * zoom : height / 2 - (rect.y + rect.height / 2) * zoom,
  }
}

/** The point of the desk in the middle of what is visible. */
export const viewportCentre = ({ zoom, panX, panY }: DeskView, viewport: Viewport): Spot => ({
  x: (viewport.inset + usableWidth(viewport) / 2 - panX) / zoom,
  y: (viewport.height / 2 - panY) / zoom,
})

export function boundsOf(rects: readonly Rect[]): Rect | null {
  if (!rects.length) return null
  let [left, top, right, bottom] = [Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY, Number.NEGATIVE_INFINITY]
  for (const rect of rects) {
    left = Math.min(left, rect.x)
    top = Math.min(top, rect.y)
    right = Math.max(right, rect.x + rect.width)
    bottom = Math.max(bottom, rect.y + rect.height)
  }
  return { x: left, y: top, width: Math.max(1, right - left), height: Math.max(1, bottom - top) }
}
