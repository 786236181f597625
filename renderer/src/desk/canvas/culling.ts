// Which widgets are mounted: those near the view, and a few that must live wherever the view is.
import type { Rect } from '../../../../shared/placement/types.ts'

interface CullingOptions {
  exempt?: ReadonlySet<string>
  extraExempt?: readonly string[]
  /** What was mounted before stays until it has left the wider margin, so that nothing flickers at the edge. */
  before: ReadonlySet<string>
  inner: number
  outer: number
  /** While a gesture lasts, nothing is taken away. */
  freezeUnmounts?: boolean
}

export const meets = (rect: Rect, view: Rect, margin = 0) =>
  rect.x < view.x + view.width + margin &&
  rect.x + rect.width > view.x - margin &&
  rect.y < view.y + view.height + margin &&
  rect.y + rect.height > view.y - margin

export function selectVisibleWidgets(widgets: Iterable<Rect & { id: string }>, view: Rect, options: CullingOptions): Set<string> {
  const { exempt, extraExempt, before, inner, freezeUnmounts } = options
  const outer = Math.max(options.outer, inner)
  const always = new Set([...(exempt ?? []), ...(extraExempt ?? [])])
  const kept = new Set<string>()
  for (const widget of widgets) {
    const { id } = widget
    const wasMounted = before.has(id)
    if (always.has(id) || (wasMounted && freezeUnmounts) || meets(widget, view, wasMounted ? outer : inner)) kept.add(id)
  }
  return kept
}
