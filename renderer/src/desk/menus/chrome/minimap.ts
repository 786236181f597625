// The desk drawn small: how large, and which point of it is which point of the desk.
import type { Rect, Spot } from '../../../../../shared/placement/types.ts'
import { boundsOf, type DeskView, type Viewport } from '../../../lib/deskGeometry/view.ts'

export const MAP = { width: 216, height: 140, padding: 8 }
/** Room around the widgets, so that the view can leave them a little before it leaves the map. */
const AROUND = 0.12

export interface MapFrame {
  left: number
  top: number
  scale: number
}

export function frameOfMap(rects: readonly Rect[]): MapFrame | null {
  const bounds = boundsOf(rects)
  if (!bounds) return null
  const [around, above] = [Math.max(120, bounds.width * AROUND), Math.max(90, bounds.height * AROUND)]
  const world = { width: bounds.width + 2 * around, height: bounds.height + 2 * above }
  const scale = Math.min((MAP.width - 2 * MAP.padding) / world.width, (MAP.height - 2 * MAP.padding) / world.height)
  // What is left over on one side is shared, so that the desk stands in the middle.
  const spare = { x: MAP.width / scale - world.width, y: MAP.height / scale - world.height }
  return { left: bounds.x - around - spare.x / 2, top: bounds.y - above - spare.y / 2, scale }
}

export const onMap = ({ left, top, scale }: MapFrame, { x, y, width, height }: Rect): Rect => ({
  x: (x - left) * scale,
  y: (y - top) * scale,
  width: Math.max(2, width * scale),
  height: Math.max(2, height * scale),
})

/** What the user sees of the desk; at the map's edge when that is beyond it. */
export function viewOnMap(frame: MapFrame, { zoom, panX, panY }: DeskView, { width, height, inset }: Viewport): Rect {
  const seen = onMap(frame, { x: (inset - panX) / zoom, y: -panY / zoom, width: (width - inset) / zoom, height: height / zoom })
  const clip = (from: number, length: number, whole: number) => {
    const start = Math.min(Math.max(1, from), whole - 7)
    return [start, Math.max(6, Math.min(whole - 1, from + length) - start)] as const
  }
  const [x, w] = clip(seen.x, seen.width, MAP.width)
  const [y, h] = clip(seen.y, seen.height, MAP.height)
  return { x, y, width: w, height: h }
}

/** The view with that point of the map in its middle. */
export function viewAt({ left, top, scale }: MapFrame, at: Spot, zoom: number, { width, height, inset }: Viewport): Omit<DeskView, 'zoom'> {
  const world = { x: at.x / scale + left, y: at.y / scale + top }
  return { panX: inset + (width - inset) / 2 - world.x * zoom, panY: height / 2 - world.y * zoom }
}
