// From an ordered list of cards to places on the grid, and from a point of the window back to a place in the list.
import { HOME_SIZES, type HomeGridGeometry, type HomeSize, type HomeWidgetSlot } from '../types.ts'

export interface Cell {
  col: number
  row: number
}
type Placed = Pick<HomeWidgetSlot, 'key' | 'size'>

/** Every card takes the first place that is free for all of it; the ones before it never move. Icons fill bands of two rows, column by column. */
export function packHomeGrid(slots: readonly Placed[], cols: number): Map<string, Cell> {
  const rows: boolean[][] = []
  const rowAt = (row: number) => {
    while (rows.length <= row) rows.push(Array.from({ length: cols }, () => false))
    return rows[row] as boolean[]
  }
  const isFree = (col: number, row: number, w: number, h: number) => {
    for (let y = row; y < row + h; y++) {
      const cells = rowAt(y)
      for (let x = col; x < col + w; x++) if (cells[x]) return false
    }
    return true
  }
  const firstIconCell = (): Cell => {
    for (let band = 0; ; band += 2) {
      for (let col = 0; col < cols; col++) for (const row of [band, band + 1]) if (isFree(col, row, 1, 1)) return { col, row }
    }
  }
  const firstCell = (w: number, h: number): Cell => {
    for (let row = 0; ; row++) for (let col = 0; col <= cols - w; col++) if (isFree(col, row, w, h)) return { col, row }
  }
  return new Map(
    slots.map(({ key, size }) => {
      const { w, h } = HOME_SIZES[size]
      const width = Math.min(w, cols)
      const cell = size === 'icon' ? firstIconCell() : firstCell(width, h)
      for (let y = cell.row; y < cell.row + h; y++) rowAt(y).fill(true, cell.col, cell.col + width)
      return [key, cell]
    }),
  )
}

export const homeGridRows = (slots: readonly Placed[], cells: ReadonlyMap<string, Cell>): number =>
  Math.max(0, ...slots.map(({ key, size }) => (cells.get(key)?.row ?? -HOME_SIZES[size].h) + HOME_SIZES[size].h))

export function homeSlotRect({ col, row }: Cell, size: HomeSize, { originX, originY, cellW, cellH, gap, cols }: HomeGridGeometry) {
  const { w, h } = HOME_SIZES[size]
  const width = Math.min(w, cols)
  return {
    left: originX + col * (cellW + gap),
    top: originY + row * (cellH + gap),
    width: width * cellW + (width - 1) * gap,
    height: h * cellH + (h - 1) * gap,
  }
}

export function homeCellAt(x: number, y: number, { originX, originY, cellW, cellH, gap, cols }: HomeGridGeometry): Cell {
  const col = Math.floor((x - originX) / (cellW + gap))
  const row = Math.floor((y - originY) / (cellH + gap))
  return { col: Math.min(cols - 1, Math.max(0, col)), row: Math.max(0, row) }
}

/** Where among the others the dragged card has to stand to come nearest to the pointer. */
export function homeInsertIndex(others: readonly Placed[], dragged: Placed, x: number, y: number, geometry: HomeGridGeometry): number {
  let best = 0
  let least = Number.POSITIVE_INFINITY
  for (let index = 0; index <= others.length; index++) {
    const cell = packHomeGrid(others.toSpliced(index, 0, dragged), geometry.cols).get(dragged.key)
    if (!cell) continue
    const { left, top, width, height } = homeSlotRect(cell, dragged.size, geometry)
    const distance = (left + width / 2 - x) ** 2 + (top + height / 2 - y) ** 2
    if (distance < least - 1) {
      best = index
      least = distance
    }
  }
  return best
}
