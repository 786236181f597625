// What the buttons of a frame and the rows of its menu do with the widget.

import { findFreeSpot } from '../../../../shared/placement/overlaps.ts'
import type { Spot } from '../../../../shared/placement/types.ts'
import type { Widget } from '../../../../shared/records/widget.ts'
import { MAX_WIDGET_SIZE, minSizeFor } from '../../../../shared/widgetSizes.ts'
import { looseObstacles, takenAlong } from '../../lib/deskGeometry/sections.ts'
import { flushDrafts } from '../../lib/drafts.ts'
import { copyOntoDesk, looseCopy, syncGroupOf } from '../../lib/stores/widgetCopies.ts'
import { useWidgetStore, widgetById } from '../../lib/stores/widgets.ts'
import { isArrangingBlocked } from '../menus/arrangeGate.ts'
import { followIfMoved, showPlace } from './dropWidget.ts'
import { frameElement, settleFrames } from './frameElements.ts'
import { tellNotSaved } from './moveWidgets.ts'
import { placeOf } from './places.ts'

const GROW = 1.5
const COPY_OFFSET = 30

export const growWidget = (id: string) => scaleWidget(id, GROW)
export const shrinkWidget = (id: string) => scaleWidget(id, 1 / GROW)

export async function scaleWidget(id: string, factor: number) {
  const widget = widgetById(id)
  if (!widget || placeOf(id)?.sectionId || isArrangingBlocked('resize')) return
  const least = minSizeFor(widget.kind)
  const width = Math.max(least.w, Math.min(MAX_WIDGET_SIZE.width, Math.round(widget.width * factor)))
  const height = Math.max(least.h, Math.min(MAX_WIDGET_SIZE.height, Math.round(widget.height * factor)))
  if (width === widget.width && height === widget.height) return
  const { widgets, update } = useWidgetStore.getState()
  const spot = widget.pinned ? {} : findFreeSpot({ x: widget.x, y: widget.y, width, height }, looseObstacles(widgets, id))
  settleFrames([id])
  const saving = update(id, { width, height, ...spot })
  showPlace(id)
  if (!widget.pinned) followIfMoved(id, widget)
  await saving.catch(tellNotSaved)
}

/** Where a copy stands, and how large: in units of the desk, whatever the widget itself is measured in. */
function beside(widget: Widget): Spot & { width: number; height: number } {
  const { zoom, panX, panY } = useWidgetStore.getState()
  const place = placeOf(widget.id)
  if (place) return { x: place.x + COPY_OFFSET, y: place.y + COPY_OFFSET, width: widget.width, height: widget.height }
  const box = frameElement(widget.id)
  const screen = { x: widget.pinnedScreenX ?? box?.offsetLeft ?? 0, y: widget.pinnedScreenY ?? box?.offsetTop ?? 0 }
  // A widget in a corner keeps its own size; one pinned at a spot of the screen was measured there.
  const scale = widget.pinnedZone ? 1 : zoom
  return {
    x: Math.round((screen.x - panX) / zoom) + COPY_OFFSET,
    y: Math.round((screen.y - panY) / zoom) + COPY_OFFSET,
    width: Math.round(widget.width / scale),
    height: Math.round(widget.height / scale),
  }
}

/** A section comes without its widgets. */
export async function duplicateWidget(id: string, keepSynced = false): Promise<Widget | null> {
  await flushDrafts(id)
  const widget = widgetById(id)
  if (!widget) return null
  const inStepWith = keepSynced ? await syncGroupOf(widget) : undefined
  const [copy] = await copyOntoDesk(widget.taskId, [{ ...looseCopy(widget, beside(widget)), inStepWith }], 'Duplicate work widget')
  return copy ?? null
}

/** The copies that stand on the desk itself; sections bring what stands in them. */
export async function duplicateWidgets(ids: readonly string[]): Promise<Widget[]> {
  await flushDrafts()
  const { loose, within } = takenAlong(
    ids.flatMap((id) => widgetById(id) ?? []),
    useWidgetStore.getState().widgets,
  )
  const [first] = loose
  if (!first) return []
  const label = loose.length === 1 ? 'Duplicate work widget' : `Duplicate ${loose.length} work widgets`
  const copies = await copyOntoDesk(first.taskId, [...loose.map((widget) => looseCopy(widget, beside(widget))), ...within], label)
  return copies.slice(0, loose.length)
}
