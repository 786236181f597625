// Where something dragged over the panes would land.
import { type RefObject, useEffect, useMemo, useState } from 'react'
import type { ClusterLayout, PaneSource } from '../../../../../shared/records/focus.ts'
import { previewDropWells, sameSource } from './layout.ts'
import { usePaneDrag } from './paneDrag.tsx'

/** Screen pixels around the panes in which a drag already counts as over them. */
const MARGIN = 24

function cellAt(grid: HTMLElement, x: number, y: number): string | null {
  for (const cell of grid.querySelectorAll<HTMLElement>('[data-split-cell]')) {
    const { left, right, top, bottom } = cell.getBoundingClientRect()
    if (x >= left && x < right && y >= top && y < bottom) return cell.dataset.splitCell ?? null
  }
  return null
}

/** Screen pixels left of the middle that still mean the middle. A drop there comes behind what is shown. */
const MIDDLE = 8
const sideAt = ({ left, right }: DOMRect, x: number) => (x > (left + right) / 2 - MIDDLE ? 'right' : 'left')

export function useSplitDropTarget(
  gridRef: RefObject<HTMLElement | null>,
  layout: ClusterLayout,
  onDrop: (source: PaneSource, cell: string) => void,
) {
  const { active, source, x, y, setDropResolver } = usePaneDrag()
  const [side, setSide] = useState<'left' | 'right'>('right')
  const [hovered, setHovered] = useState<{ inside: boolean; cell: string | null }>({ inside: false, cell: null })
  const preview = useMemo(() => previewDropWells(layout, side), [layout, side])

  useEffect(() => {
    const grid = gridRef.current
    if (!active || !grid) return setHovered({ inside: false, cell: null })
    const box = grid.getBoundingClientRect()
    const { left, right, top, bottom } = box
    const inside = x >= left - MARGIN && x <= right + MARGIN && y >= top - MARGIN && y <= bottom + MARGIN
    if (inside) setSide(sideAt(box, x))
    setHovered({ inside, cell: inside ? cellAt(grid, x, y) : null })
  }, [active, x, y, gridRef])

  useEffect(() => {
    setDropResolver((atX, atY, held) => {
      const grid = gridRef.current
      if (!grid) return
      // The place that opens for it there, even if a quick hand lets go before it is drawn. Where all are taken, the pane below.
      const [opened] = previewDropWells(layout, sideAt(grid.getBoundingClientRect(), atX)).wells
      const cell = opened ?? cellAt(grid, atX, atY)
      if (cell) onDrop(held, cell)
    })
    return () => setDropResolver(null)
  }, [gridRef, layout, onDrop, setDropResolver])

  // What is shown already only becomes active.
  const isShown = !!source && layout.panes.some((pane) => sameSource(pane.source, source))
  return { insideBody: active && hovered.inside && !isShown, hoveredCell: hovered.cell, preview }
}
