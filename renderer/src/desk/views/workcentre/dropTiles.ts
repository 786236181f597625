// Things dragged in from outside: an outline shows where they land, and the widgets they become take that place.

import { FILE_DRAG_TYPE } from '../../../../../shared/interchange/fileDrag.ts'
import type { Spot } from '../../../../../shared/placement/types.ts'
import type { WidgetSize } from '../../../../../shared/widgetSizes.ts'
import { defaultSizeOfKind } from '../../../lib/deskGeometry/newWidget.ts'
import { CONNECTED_APP_DRAG_TYPE, DOCUMENT_DRAG_TYPE, WIDGET_FILE_KIND_DRAG_TYPE } from '../../../lib/services/dragTypes.ts'
import { useWidgetStore } from '../../../lib/stores/widgets.ts'
import { WIDGET_KIND_DRAG_TYPE } from '../../../lib/widgetKinds.ts'
import { useDeskViewModeStore } from '../../stores/viewMode.ts'
import { isShownInViews } from '../viewParts.ts'
import { type Span, spanOfSize } from './grid.ts'
import { cellAt, tilesNow, toGrid } from './tileGestures.ts'
import { useWorkcentreStore } from './workcentre.ts'

const sizeOr = (kind: string, width: number, height: number): WidgetSize => defaultSizeOfKind(kind) ?? { width, height }

/** While something is dragged, only the names of its forms can be read. Null for what the tiles do not take. */
export function dropSizeForTypes(types: readonly string[]): WidgetSize | null {
  const has = (...wanted: string[]) => wanted.some((type) => types.includes(type))
  if (has(FILE_DRAG_TYPE, 'Files')) return sizeOr('file', 360, 280)
  if (has(CONNECTED_APP_DRAG_TYPE, 'text/uri-list')) return sizeOr('webview', 560, 400)
  if (has(WIDGET_KIND_DRAG_TYPE, WIDGET_FILE_KIND_DRAG_TYPE)) return { width: 320, height: 240 }
  if (has(DOCUMENT_DRAG_TYPE)) return sizeOr('doc', 520, 400)
  return has('text/zv-task-link') ? sizeOr('task-link', 280, 120) : null
}

/** The outline has the pointer in its middle. */
export const wellCellAt = ({ x, y }: Spot, { w }: Span, cols: number): Spot => {
  const width = Math.min(cols, w)
  return { x: Math.max(0, Math.min(cols - width, x - Math.floor(width / 2))), y: Math.max(0, y) }
}

export interface DropClaim {
  cell: Spot
  seen: ReadonlySet<string>
  until: number
}
const FIRST = 15_000
const FURTHER = 2_500

export const startDropClaim = (cell: Spot, ids: Iterable<string>, now: number): DropClaim => ({
  cell,
  seen: new Set(ids),
  until: now + FIRST,
})

export function takeDropClaim(claim: DropClaim | null, ids: readonly string[], now: number): { claimed: string[]; next: DropClaim | null } {
  if (!claim || now > claim.until) return { claimed: [], next: null }
  const claimed = ids.filter((id) => !claim.seen.has(id))
  if (!claimed.length) return { claimed, next: claim }
  return { claimed, next: { ...claim, seen: new Set([...claim.seen, ...claimed]), until: Math.min(claim.until, now + FURTHER) } }
}

/** Returns what ends it. */
export function followDrops(surface: HTMLElement): () => void {
  let claim: DropClaim | null = null
  const clear = () => useWorkcentreStore.getState().drop && useWorkcentreStore.setState({ drop: null })
  const onOver = (event: DragEvent) => {
    const size = event.dataTransfer && dropSizeForTypes([...event.dataTransfer.types])
    if (!size) return clear()
    const { cols, colW } = tilesNow()
    const full = spanOfSize(size, colW)
    const span = { w: Math.min(cols, full.w), h: full.h }
    const cell = wellCellAt(cellAt(toGrid(event), Math.floor), span, cols)
    const { drop } = useWorkcentreStore.getState()
    if (drop?.cell.x !== cell.x || drop.cell.y !== cell.y) useWorkcentreStore.setState({ drop: { cell, span } })
  }
  const onLeave = (event: DragEvent) => {
    if (!surface.contains(event.relatedTarget as Node | null)) clear()
  }
  const onDrop = () => {
    const { drop } = useWorkcentreStore.getState()
    // The desk itself makes the widgets, some of them only after a while.
    if (drop)
      claim = startDropClaim(
        drop.cell,
        useWidgetStore.getState().widgets.map(({ id }) => id),
        Date.now(),
      )
    clear()
  }
  const stop = useWidgetStore.subscribe((state, before) => {
    if (!claim || state.widgets === before.widgets) return
    const { claimed, next } = takeDropClaim(
      claim,
      state.widgets.filter(isShownInViews).map(({ id }) => id),
      Date.now(),
    )
    const { cell } = claim
    claim = next
    for (const id of claimed) useDeskViewModeStore.getState().setPendingTile(id, cell)
  })
  surface.addEventListener('dragover', onOver)
  surface.addEventListener('dragleave', onLeave)
  surface.addEventListener('drop', onDrop, true)
  addEventListener('dragend', clear)
  return () => {
    stop()
    clear()
    surface.removeEventListener('dragover', onOver)
    surface.removeEventListener('dragleave', onLeave)
    surface.removeEventListener('drop', onDrop, true)
    removeEventListener('dragend', clear)
  }
}
