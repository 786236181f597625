// Tables of slides: merged and shaded cells, widths of columns, and what keeps them right when rows and columns come and go.
import type { CellLook, TableElement } from './types.ts'

/** A block of cells shown as one, by its first. */
export interface CellBlock {
  r: number
  c: number
  rows: number
  cols: number
}
export interface ShownCell {
  r: number
  c: number
  text: string
  rowSpan: number
  colSpan: number
  fill?: string
  look?: CellLook
}

const keyOf = (r: number, c: number) => `${r},${c}`

/** Row by row what is drawn: cells that lie under another one are left out. */
export function shownCells({ cells, merges = [], fills = {}, looks = {} }: TableElement): ShownCell[][] {
  const hidden = new Set<string>()
  const blocks = new Map<string, CellBlock>()
  for (const block of merges) {
    if (hidden.has(keyOf(block.r, block.c))) continue
    blocks.set(keyOf(block.r, block.c), block)
    for (let r = block.r; r < block.r + block.rows; r++) {
      for (let c = block.c; c < block.c + block.cols; c++) if (r !== block.r || c !== block.c) hidden.add(keyOf(r, c))
    }
  }
  return cells.map((row, r) =>
    row.flatMap((text, c): ShownCell[] => {
      const key = keyOf(r, c)
      if (hidden.has(key)) return []
      const block = blocks.get(key)
      const [fill, look] = [fills[key], looks[key]]
      return [
        {
          r,
          c,
          text,
          rowSpan: Math.min(block?.rows ?? 1, cells.length - r),
          colSpan: Math.min(block?.cols ?? 1, row.length - c),
          ...(fill && { fill }),
          ...(look && { look }),
        },
      ]
    }),
  )
}

/** Of the whole width, in percent; none when all are the same. */
export function columnShares({ columnWidths, cells }: TableElement): number[] | null {
  const count = cells[0]?.length ?? 0
  if (!columnWidths || columnWidths.length !== count) return null
  const sum = columnWidths.reduce((total, width) => total + width, 0)
  return sum > 0 ? columnWidths.map((width) => (100 * width) / sum) : null
}

/** With other cells, as rows and columns were added or taken away at the end. Each row keeps its height. */
/** Rows that are pasted into one cell fill as many; the table grows with them. */
export function fillCells(cells: readonly (readonly string[])[], rows: readonly (readonly string[])[], r: number, c: number): string[][] {
  const height = Math.max(cells.length, r + rows.length)
  const width = Math.max(cells[0]?.length ?? 1, c + Math.max(...rows.map((row) => row.length)))
  return Array.from({ length: height }, (_, at) =>
    Array.from({ length: width }, (_, column) => rows[at - r]?.[column - c] ?? cells[at]?.[column] ?? ''),
  )
}

export function withCells(element: TableElement, cells: string[][]): TableElement {
  const height = cells.length
  const width = cells[0]?.length ?? 0
  const { merges, fills, looks, columnWidths, ...rest } = element
  const keptMerges = merges
    ?.map((block) => ({ ...block, rows: Math.min(block.rows, height - block.r), cols: Math.min(block.cols, width - block.c) }))
    .filter(({ rows, cols }) => rows > 0 && cols > 0 && rows * cols > 1)
  const isThere = ([key]: readonly [string, unknown]) => {
    const [r = 0, c = 0] = key.split(',').map(Number)
    return r < height && c < width
  }
  const [keptFills, keptLooks] = [Object.entries(fills ?? {}).filter(isThere), Object.entries(looks ?? {}).filter(isThere)]
  const usual = columnWidths?.length ? columnWidths.reduce((sum, one) => sum + one, 0) / columnWidths.length : 0
  return {
    ...rest,
    cells,
    h: element.cells.length ? (element.h * height) / element.cells.length : element.h,
    ...(keptMerges?.length && { merges: keptMerges }),
    ...(keptFills.length > 0 && { fills: Object.fromEntries(keptFills) }),
    ...(keptLooks.length > 0 && { looks: Object.fromEntries(keptLooks) }),
    ...(columnWidths && { columnWidths: Array.from({ length: width }, (_, c) => columnWidths[c] ?? usual) }),
  }
}
