// Where margins, columns and the baseline grid of a page lie.
import type { Box } from '../slides/types.ts'
import type { DesignBody, Sides } from './types.ts'

const NONE: Sides = { top: 0, right: 0, bottom: 0, left: 0 }

export function marginBox({ width, height, margins = NONE }: Pick<DesignBody, 'width' | 'height' | 'margins'>): Box {
  return {
    x: margins.left,
    y: margins.top,
    w: Math.max(0, width - margins.left - margins.right),
    h: Math.max(0, height - margins.top - margins.bottom),
  }
}

export function columnBoxes(design: Pick<DesignBody, 'width' | 'height' | 'margins' | 'columns'>): Box[] {
  const { x, y, w, h } = marginBox(design)
  const { count, gutter } = design.columns ?? { count: 1, gutter: 0 }
  const own = (w - gutter * (count - 1)) / count
  if (!(own > 0) || !(h > 0)) return []
  return Array.from({ length: count }, (_, at) => ({ x: x + at * (own + gutter), y, w: own, h }))
}

const LEAST_SPACING = 2

export function baselines(design: Pick<DesignBody, 'width' | 'height' | 'margins' | 'baselineGrid'>): number[] {
  const { spacing = 0, offset = 0 } = design.baselineGrid ?? {}
  if (spacing < LEAST_SPACING) return []
  const { y, h } = marginBox(design)
  const first = Math.ceil((y - offset) / spacing) * spacing + offset
  return Array.from({ length: Math.max(0, Math.floor((y + h - first) / spacing) + 1) }, (_, at) => first + at * spacing)
}

/** What elements catch on beside each other. */
export function layoutLines(design: DesignBody): { x: number[]; y: number[] } {
  const { width, height, guides, bleed = 0, margins } = design
  const columns = margins || design.columns ? columnBoxes(design) : []
  const { y, h } = marginBox(design)
  return {
    x: [...(guides?.v ?? []), ...columns.flatMap((column) => [column.x, column.x + column.w]), ...(bleed ? [-bleed, width + bleed] : [])],
    y: [...(guides?.h ?? []), ...(margins ? [y, y + h] : []), ...(bleed ? [-bleed, height + bleed] : [])],
  }
}
