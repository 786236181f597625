// How a section arranges its widgets in each of its layout modes.
import { LAYOUT_GAP } from './overlaps.ts'
import type { Rect } from './types.ts'

export const ICON_TILE_SIZE = 96
export const LIST_ROW_HEIGHT = 44
const STACK_OFFSET = 22
const LIST_GAP = 6

/** One rectangle per item; an unknown mode lists them. */
export function layoutWidgetsInMode(mode: string, items: readonly Rect[], containerWidth: number): Rect[] {
  switch (mode) {
    case 'free':
      return items.map(({ x, y, width, height }) => ({ x, y, width, height }))
    case 'stacks':
      return items.map(({ width, height }, index) => ({ x: STACK_OFFSET * index, y: STACK_OFFSET * index, width, height }))
    case 'grid': {
      const width = items.reduce((widest, item) => Math.max(widest, item.width), 0)
      const height = items.reduce((highest, item) => Math.max(highest, item.height), 0)
      return inColumns(items, Math.max(1, Math.min(items.length, Math.ceil(Math.sqrt(items.length)), 4)), width, height)
    }
    case 'icons': {
      const columns = Math.max(1, Math.floor((containerWidth + LAYOUT_GAP) / (ICON_TILE_SIZE + LAYOUT_GAP)))
      return inColumns(items, columns, ICON_TILE_SIZE, ICON_TILE_SIZE)
    }
    default:
      return items.map((_, index) => ({ x: 0, y: index * (LIST_ROW_HEIGHT + LIST_GAP), width: containerWidth, height: LIST_ROW_HEIGHT }))
  }
}

function inColumns(items: readonly Rect[], columns: number, width: number, height: number): Rect[] {
  return items.map((_, index) => ({
    x: (index % columns) * (width + LAYOUT_GAP),
    y: Math.floor(index / columns) * (height + LAYOUT_GAP),
    width,
    height,
  }))
}
