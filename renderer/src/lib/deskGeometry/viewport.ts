// How much of the canvas the user really sees, and the size at which a new widget fits into that.
import { fitSizeToViewport } from '../../../../shared/placement/newWidget.ts'
import type { WidgetDraft } from '../../../../shared/records/widget.ts'
import type { WidgetSize } from '../../../../shared/widgetSizes.ts'

const surface = () => document.querySelector('[data-canvas-surface="true"]')
const sidebars = '[data-testid="desk-sidebar"], [data-testid="desk-sidebar-collapsed"], [data-testid="files-flyout"]'

/** In a narrow window it lies over the canvas instead of beside it. */
const assistantOver = '[data-assistant-over] [data-testid="assistant-overlay"][data-mode="sidebar"]'

/** Pixels of the canvas that panels lie over. */
export function measureCoveredSides(): { left: number; right: number } {
  const box = surface()?.getBoundingClientRect()
  if (!box) return { left: 0, right: 0 }
  let left = 0
  for (const panel of document.querySelectorAll(sidebars)) {
    const own = panel.getBoundingClientRect()
    if (own.width > 0 && own.left < box.left + box.width / 3) left = Math.max(left, own.right - box.left)
  }
  const assistant = document.querySelector(assistantOver)?.getBoundingClientRect()
  return { left: Math.min(left, box.width), right: assistant?.width ? Math.max(0, box.right - assistant.left) : 0 }
}

export function measureCanvasViewport(): WidgetSize {
  const box = surface()?.getBoundingClientRect()
  if (box?.width && box.height) {
    const covered = measureCoveredSides()
    return { width: Math.max(1, box.width - covered.left - covered.right), height: box.height }
  }
  if (typeof window === 'undefined') return { width: 1328, height: 891 }
  return { width: Math.max(640, innerWidth - 272), height: Math.max(480, innerHeight - 109) }
}

/** A widget of its kind's own size shrinks to what the view shows, around the same middle; a chosen size stays. */
export function fitToView<T extends Pick<WidgetDraft, 'kind' | 'width' | 'height' | 'x'>>(
  draft: T,
  defaultSize: WidgetSize | null,
  zoom: number,
): T {
  if (!defaultSize || draft.width !== defaultSize.width || draft.height !== defaultSize.height) return draft
  const { width, height } = fitSizeToViewport(defaultSize, measureCanvasViewport(), zoom)
  if (width === defaultSize.width && height === defaultSize.height) return draft
  const shift = Math.round((defaultSize.width - width) / 2)
  return { ...draft, width, height, ...(typeof draft.x === 'number' && { x: draft.x + shift }) }
}
