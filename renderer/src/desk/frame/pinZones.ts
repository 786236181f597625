// The four corners of the screen to which widgets can be pinned. Each is a row that grows from its corner towards the middle.
import type { Rect } from '../../../../shared/placement/types.ts'
import type { Widget } from '../../../../shared/records/widget.ts'
import type { WidgetSize } from '../../../../shared/widgetSizes.ts'

export const PIN_ZONES = [
  { id: 'tl', label: 'Top left', icon: 'north_west' },
  { id: 'tr', label: 'Top right', icon: 'north_east' },
  { id: 'bl', label: 'Bottom left', icon: 'south_west' },
  { id: 'br', label: 'Bottom right', icon: 'south_east' },
] as const
export const PIN_ZONE_MARGIN = 12
export const PIN_ZONE_GAP = 12
interface Insets {
  left: number
  right: number
  top: number
  bottom: number
  /** Instead of `bottom` in that corner. */
  lowerRight?: number
}
/** Room for the controls that float in the same corners. */
export const PIN_LAYER_INSETS: Insets = { left: 0, right: 0, top: 0, bottom: 44, lowerRight: 80 }

/** So much of a pinned widget can always be seen, with its upper edge, by which it is moved. */
const GRASP = { width: 80, height: 40 }
/**
 * A place of the user's own choice, as far as it lies in the window: dropped beyond its edge, or pinned on a larger screen, a widget could
 * not be taken hold of again, for the desk does not move it.
 */
export function inReach(rect: Rect, layer: WidgetSize, left = 0): Rect {
  const within = (value: number, least: number, most: number) => Math.max(least, Math.min(value, most))
  return {
    ...rect,
    x: within(rect.x, left + Math.min(0, GRASP.width - rect.width), layer.width - GRASP.width),
    y: within(rect.y, 0, layer.height - GRASP.height),
  }
}

export function layoutPinZones(widgets: readonly Widget[], size: WidgetSize, insets = PIN_LAYER_INSETS): Map<string, Rect> {
  const left = PIN_ZONE_MARGIN + insets.left
  const right = size.width - PIN_ZONE_MARGIN - insets.right
  const top = PIN_ZONE_MARGIN + insets.top
  const { lowerRight = insets.bottom } = insets
  const used = new Map<string, number>()
  const places = new Map<string, Rect>()
  const pinned = widgets.filter((widget) => widget.pinned && widget.pinnedZone && !widget.parentSectionId && !widget.archived)
  // The oldest stands in the corner.
  for (const { id, pinnedZone, width, height } of pinned.sort((a, b) => a.createdAt - b.createdAt)) {
    const zone = PIN_ZONES.find((one) => one.id === pinnedZone)?.id
    if (!zone) continue
    const offset = used.get(zone) ?? 0
    used.set(zone, offset + width + PIN_ZONE_GAP)
    const x = zone.endsWith('l') ? left + offset : right - width - offset
    const bottom = size.height - PIN_ZONE_MARGIN - (zone === 'br' ? lowerRight : insets.bottom)
    places.set(id, { x, y: zone.startsWith('t') ? top : bottom - height, width, height })
  }
  return places
}
