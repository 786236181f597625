// The grid of the workcentre: whole columns and rows, and lengths in pixels.
import type { Rect, Spot } from '../../../../../shared/placement/types.ts'
import type { WidgetSize } from '../../../../../shared/widgetSizes.ts'

export const ROW = 24
export const GAP = 12
export const PITCH = ROW + GAP
export const MARGIN = 16
const NARROWEST_COLUMN = 96
const LEAST_COLUMNS = 4
export const MOST_COLUMNS = 24

export interface Span {
  w: number
  h: number
}
export interface WorkcentreTile extends Span {
  id: string
  x: number
  y: number
  /** The user has set this length by hand, and it does not grow. */
  fixW?: true
  fixH?: true
}

export const columnCount = (width: number): number =>
  Math.max(LEAST_COLUMNS, Math.min(MOST_COLUMNS, Math.floor((Math.max(0, width) + GAP) / (NARROWEST_COLUMN + GAP))))
export const columnWidth = (width: number, cols: number): number => Math.max(1, (width - GAP * (cols - 1)) / cols)

export const spanOfSize = ({ width, height }: WidgetSize, colW: number): Span => ({
  w: Math.max(1, Math.ceil((width + GAP) / (colW + GAP))),
  h: Math.max(1, Math.ceil((height + GAP) / PITCH)),
})
export const sizeOfSpan = ({ w, h }: Span, colW: number): WidgetSize => ({ width: w * colW + (w - 1) * GAP, height: h * PITCH - GAP })
export const tileRect = (tile: Span & Spot, colW: number): Rect => ({
  x: tile.x * (colW + GAP),
  y: tile.y * PITCH,
  ...sizeOfSpan(tile, colW),
})
export const rowsThatFit = (height: number): number =>
  Number.isFinite(height) && height > 0 ? Math.max(0, Math.floor((height + GAP) / PITCH)) : 0

export const tilesOverlap = (a: Span & Spot, b: Span & Spot): boolean =>
  a.x < b.x + b.w && b.x < a.x + a.w && a.y < b.y + b.h && b.y < a.y + a.h
const byCode = (a: string, b: string) => (a < b ? -1 : a > b ? 1 : 0)
export const compareTiles = (a: WorkcentreTile, b: WorkcentreTile): number => a.y - b.y || a.x - b.x || byCode(a.id, b.id)
export const bottomOf = (tiles: readonly (Span & Spot)[]): number => tiles.reduce((bottom, { y, h }) => Math.max(bottom, y + h), 0)
