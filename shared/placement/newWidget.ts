// Where a new widget lands on the desk that is open: in its kind's zone, beside the active widget, or in the middle.
import { type WidgetSize, zoneFor } from '../widgetSizes.ts'
import { findFreeSpot } from './overlaps.ts'
import type { Obstacle, Rect, Spot } from './types.ts'
import { placeInZone } from './zones.ts'

export const NEAR_ACTIVE_GAP = 20
export const CENTRE_GAP = 20
/** How much of the viewport a new widget may take. */
const FIT_SHARE = 0.92

export interface PlacedWidget extends Rect {
  id: string
  kind: string
  archived?: boolean
  pinned?: boolean
  parentSectionId?: string | null
}

/** The widgets that a new one must not cover, in canvas units: positions inside a section are relative to it. */
export function deskObstacles(widgets: readonly PlacedWidget[]): (Obstacle & { id: string; kind: string })[] {
  const byId = new Map(widgets.map((widget) => [widget.id, widget]))
  return widgets
    .filter((widget) => !widget.archived && !widget.pinned && widget.kind !== 'minimap')
    .map((widget) => {
      let { x, y } = widget
      const seen = new Set([widget.id])
      for (let parent = byId.get(widget.parentSectionId ?? ''); parent && !seen.has(parent.id); ) {
        seen.add(parent.id)
        x += parent.x
        y += parent.y
        parent = byId.get(parent.parentSectionId ?? '')
      }
      return { id: widget.id, kind: widget.kind, x, y, width: widget.width, height: widget.height }
    })
}

/** A size no larger than the given one that the viewport shows whole; small widgets are never enlarged. */
export function fitSizeToViewport(size: WidgetSize, viewport: WidgetSize, zoom: number): WidgetSize {
  const scale = FIT_SHARE / (zoom > 0 ? zoom : 1)
  return {
    width: Math.min(size.width, Math.max(1, Math.floor(viewport.width * scale))),
    height: Math.min(size.height, Math.max(1, Math.floor(viewport.height * scale))),
  }
}

export interface NewWidgetPlace {
  newWidth: number
  newHeight: number
  kind?: string
  coveredLeft: number
  coveredRight: number
  activeWidgetId: string | null
  widgets: readonly PlacedWidget[]
  panX: number
  panY: number
  zoom: number
  viewportWidth: number
  viewportHeight: number
}

export function chooseSpotNearActive(place: NewWidgetPlace): Spot {
  const { newWidth: width, newHeight: height, kind, zoom } = place
  const view = {
    left: -place.panX / zoom,
    top: -place.panY / zoom,
    width: place.viewportWidth / zoom,
    height: place.viewportHeight / zoom,
  }
  const obstacles = deskObstacles(place.widgets)
  const zone = kind === undefined ? null : zoneFor(kind)
  if (zone) {
    const uncovered = {
      ...view,
      left: view.left + place.coveredLeft / zoom,
      width: view.width - (place.coveredLeft + place.coveredRight) / zoom,
    }
    const inZone = placeInZone({ zone, width, height, view: uncovered, obstacles })
    if (inZone) return inZone
  }
  const active = obstacles.find((other) => other.id === place.activeWidgetId)
  const inView =
    active &&
    active.x <= view.left + view.width &&
    active.x + active.width >= view.left &&
    active.y <= view.top + view.height &&
    active.y + active.height >= view.top
  if (active && inView) {
    const atRight = { x: active.x + active.width + NEAR_ACTIVE_GAP, y: active.y, width, height }
    const atLeft = { x: active.x - width - NEAR_ACTIVE_GAP, y: active.y, width, height }
    const fromRight = findFreeSpot(atRight, obstacles, NEAR_ACTIVE_GAP)
    if (isSame(fromRight, atRight)) return whole(fromRight)
    const fromLeft = findFreeSpot(atLeft, obstacles, NEAR_ACTIVE_GAP)
    if (isSame(fromLeft, atLeft)) return whole(fromLeft)
    const reach = Math.max(2000, 1.5 * view.width, 1.5 * view.height)
    if (Math.abs(fromRight.x - active.x) <= reach && Math.abs(fromRight.y - active.y) <= reach) return whole(fromRight)
  }
  const centred = { x: view.left + view.width / 2 - width / 2, y: view.top + view.height / 2 - height / 2, width, height }
  return whole(findFreeSpot(centred, obstacles, CENTRE_GAP))
}

const isSame = (a: Spot, b: Spot) => a.x === b.x && a.y === b.y
const whole = ({ x, y }: Spot): Spot => ({ x: Math.round(x), y: Math.round(y) })
