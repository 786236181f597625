// Room for the knife: what reaches the edge of a page runs over it.
import { withPages } from './changes.ts'
import { printedPixelsPerInch } from './sizes.ts'
import type { DesignBody, DesignElement, DesignPage } from './types.ts'

/** An eighth of an inch. */
export const usualBleed = (size: Pick<DesignBody, 'width' | 'height' | 'category'>): number => Math.round(printedPixelsPerInch(size) / 8)

export function bleedOff(design: DesignBody, bleed = usualBleed(design)): DesignBody {
  const { width, height } = design
  const stretch = (element: DesignElement): DesignElement => {
    if (element.type !== 'shape' && element.type !== 'image') return element
    const { x, y, w, h } = element
    const [left, top] = [x <= 0 ? Math.min(x, -bleed) : x, y <= 0 ? Math.min(y, -bleed) : y]
    const right = x + w >= width - 0.5 ? Math.max(x + w, width + bleed) : x + w
    const bottom = y + h >= height - 0.5 ? Math.max(y + h, height + bleed) : y + h
    return { ...element, x: left, y: top, w: right - left, h: bottom - top }
  }
  const pages = design.pages.map((page): DesignPage => ({ ...page, elements: page.elements.map(stretch) }))
  return withPages({ ...design, bleed }, pages)
}
