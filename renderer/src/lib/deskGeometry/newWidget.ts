// Where a new widget lands on the desk that is open.
import { chooseSpotNearActive } from '../../../../shared/placement/newWidget.ts'
import { collides, findFreeSpot } from '../../../../shared/placement/overlaps.ts'
import type { Spot } from '../../../../shared/placement/types.ts'
import type { Widget, WidgetDraft } from '../../../../shared/records/widget.ts'
import type { WidgetSize } from '../../../../shared/widgetSizes.ts'
import { useWidgetStore } from '../stores/widgets.ts'
import { findWidgetKind } from '../widgetKinds.ts'
import { rectOnDesk } from './readingOrder.ts'
import { looseObstacles } from './sections.ts'
import { fitToView, measureCanvasViewport, measureCoveredSides } from './viewport.ts'

/** The desk's pill floats there, and the headers of new widgets must not lie below it. */
const COVERED_TOP = 40

export const defaultSizeOfKind = (kind: string): WidgetSize | null => {
  const entry = findWidgetKind(kind)
  return entry && { width: entry.defaultWidth, height: entry.defaultHeight }
}

export const fitWidgetToViewport = <T extends Pick<WidgetDraft, 'kind' | 'width' | 'height' | 'x'>>(
  draft: T,
  defaultSizeOf: (kind: string) => WidgetSize | null = defaultSizeOfKind,
): T => fitToView(draft, defaultSizeOf(draft.kind), useWidgetStore.getState().zoom)

const MOST_IN_ROW = 4
const BETWEEN = 20

/** Several that come together stand beside each other from `start` on, and cover nothing that is there. */
export function spotInRow(start: Spot, at: number, { width, height }: WidgetSize): Spot {
  const wanted = {
    x: start.x + (at % MOST_IN_ROW) * (width + BETWEEN),
    y: start.y + Math.floor(at / MOST_IN_ROW) * (height + BETWEEN),
    width,
    height,
  }
  // The first stands where it was put down.
  return at === 0 ? start : findFreeSpot(wanted, looseObstacles(useWidgetStore.getState().widgets))
}

/** For the next of several that come together: a picture beside it may have grown to its own size while this one was being made. */
export function stepClear({ id }: Widget): void {
  const { widgets, update } = useWidgetStore.getState()
  const own = widgets.find((widget) => widget.id === id)
  if (!own || own.parentSectionId) return
  const spot = findFreeSpot(own, looseObstacles(widgets, id))
  if (spot.x !== own.x || spot.y !== own.y) void update(id, spot, { record: false })
}

/** One that has just come and turns out to be larger: it steps aside from what it would newly cover. */
export function spotOfGrown({ id, x, y, width, height, parentSectionId }: Widget, size: WidgetSize): Spot {
  if (parentSectionId) return { x, y }
  const others = looseObstacles(useWidgetStore.getState().widgets, id).filter((other) => !collides({ x, y, width, height }, other, 0))
  const grown = { x, y, ...size }
  return others.some((other) => collides(grown, other, 0)) ? findFreeSpot(grown, others) : { x, y }
}

/** For a widget of that size: `create` fits the size to the view again and moves it accordingly. */
export function chooseNewWidgetSpot(width: number, height: number, kind?: string): Spot {
  const { widgets, activeWidgetId, panX, panY, zoom } = useWidgetStore.getState()
  const fitted = kind ? fitWidgetToViewport({ kind, width, height, x: 0 }) : { width, height, x: 0 }
  const viewport = measureCanvasViewport()
  const active = widgets.find((widget) => widget.id === activeWidgetId && widget.parentSectionId && !widget.archived)
  const spot = chooseSpotNearActive({
    newWidth: fitted.width ?? width,
    newHeight: fitted.height ?? height,
    kind,
    activeWidgetId,
    // All in units of the desk already, sections as large as they are drawn.
    widgets: [...looseObstacles(widgets), ...(active ? [{ id: active.id, kind: active.kind, ...rectOnDesk(active, widgets) }] : [])],
    // What panels cover is no part of the view, neither for its corners nor for its middle.
    panX: panX - measureCoveredSides().left,
    coveredLeft: 0,
    coveredRight: 0,
    panY: panY - COVERED_TOP,
    zoom,
    viewportWidth: viewport.width,
    viewportHeight: viewport.height - COVERED_TOP,
  })
  return { x: spot.x - (fitted.x ?? 0), y: spot.y }
}
