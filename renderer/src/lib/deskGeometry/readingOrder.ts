// How the keyboard walks through a desk: row by row, or to the nearest widget in a direction.
import type { Rect, Spot } from '../../../../shared/placement/types.ts'
import type { Widget } from '../../../../shared/records/widget.ts'
import { SECTION_INSET } from './sections.ts'

export type DeskWidget = Pick<
  Widget,
  'id' | 'kind' | 'x' | 'y' | 'width' | 'height' | 'pinned' | 'archived' | 'parentSectionId' | 'createdAt'
>
export type Direction = 'left' | 'right' | 'up' | 'down'

const ROW_OVERLAP = 0.35

/** Where it stands on the canvas; a widget in a section keeps its place relative to that. */
export function rectOnDesk(widget: DeskWidget, widgets: readonly DeskWidget[]): Rect {
  const section = widget.parentSectionId ? widgets.find(({ id }) => id === widget.parentSectionId) : undefined
  return {
    x: widget.x + (section ? section.x + SECTION_INSET : 0),
    y: widget.y + (section ? section.y + SECTION_INSET : 0),
    width: Math.max(1, widget.width),
    height: Math.max(1, widget.height),
  }
}

function flow<T extends DeskWidget>(widgets: readonly T[]) {
  const sections = widgets.filter((widget) => widget.kind === 'section')
  return widgets
    .filter((widget) => !widget.archived && !widget.pinned && widget.kind !== 'section')
    .map((widget) => ({ widget, rect: rectOnDesk(widget, sections) }))
}
type Placed<T> = { widget: T; rect: Rect }
const older = (a: Placed<DeskWidget>, b: Placed<DeskWidget>) => a.widget.createdAt - b.widget.createdAt

export function sortWidgetsInReadingOrder<T extends DeskWidget>(widgets: readonly T[]): T[] {
  const rows: { top: number; bottom: number; placed: Placed<T>[] }[] = []
  for (const placed of flow(widgets).sort((a, b) => a.rect.y - b.rect.y || older(a, b))) {
    const { y, height } = placed.rect
    const row = rows.at(-1)
    const overlap = row ? Math.min(row.bottom, y + height) - Math.max(row.top, y) : -1
    // The row's span grows with each widget, so the share is taken of the smaller of the two.
    if (row && overlap >= ROW_OVERLAP * Math.min(height, row.bottom - row.top)) {
      row.placed.push(placed)
      row.top = Math.min(row.top, y)
      row.bottom = Math.max(row.bottom, y + height)
    } else rows.push({ top: y, bottom: y + height, placed: [placed] })
  }
  return rows.flatMap((row) => row.placed.sort((a, b) => a.rect.x - b.rect.x || older(a, b)).map(({ widget }) => widget))
}

const centreOf = ({ x, y, width, height }: Rect): Spot => ({ x: x + width / 2, y: y + height / 2 })

function lowest<T extends DeskWidget>(placed: readonly Placed<T>[], score: (centre: Spot) => number | null): T | null {
  let best: { placed: Placed<T>; score: number } | null = null
  for (const one of placed) {
    const own = score(centreOf(one.rect))
    if (own === null) continue
    if (!best || own < best.score || (own === best.score && older(one, best.placed) < 0)) best = { placed: one, score: own }
  }
  return best?.placed.widget ?? null
}

export function findWidgetInDirection<T extends DeskWidget>(widgets: readonly T[], currentId: string, direction: Direction): T | null {
  const placed = flow(widgets)
  const current = placed.find(({ widget }) => widget.id === currentId)
  if (!current) return null
  const from = centreOf(current.rect)
  const upright = direction === 'up' || direction === 'down'
  const sign = direction === 'right' || direction === 'down' ? 1 : -1
  return lowest(placed, (to) => {
    const along = (upright ? to.y - from.y : to.x - from.x) * sign
    const across = Math.abs(upright ? to.x - from.x : to.y - from.y)
    return along > 0 ? along + 2 * across : null
  })
}

export const nearestWidgetToPoint = <T extends DeskWidget>(widgets: readonly T[], point: Spot): T | null =>
  lowest(flow(widgets), (centre) => (centre.x - point.x) ** 2 + (centre.y - point.y) ** 2)
