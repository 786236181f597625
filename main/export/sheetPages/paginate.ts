// Cuts a tab into pages: across first, then down.
import type { SheetPrintModel } from '../../../shared/printing/sheetModel.ts'

const PX_PER_IN = 96
const MM_PER_IN = 25.4
export type Paper = 'a4' | 'letter'

/** Inches, on both papers. */
export const NORMAL_MARGIN = { top: 0.75, right: 0.7, bottom: 0.75, left: 0.7 } as const

export interface PaperGeometry {
  paper: Paper
  name: 'A4' | 'Letter'
  width: number
  height: number
  margin: typeof NORMAL_MARGIN
}
export function paperGeometry(paper: Paper): PaperGeometry {
  const margin = NORMAL_MARGIN
  if (paper === 'letter') return { paper, name: 'Letter', width: 8.5 * PX_PER_IN, height: 11 * PX_PER_IN, margin }
  return { paper, name: 'A4', width: (210 / MM_PER_IN) * PX_PER_IN, height: (297 / MM_PER_IN) * PX_PER_IN, margin }
}

export const printableSize = ({ width, height, margin }: PaperGeometry) => ({
  width: width - (margin.left + margin.right) * PX_PER_IN,
  height: height - (margin.top + margin.bottom) * PX_PER_IN,
})

/** First and last place in a list, both included. */
export interface Band {
  start: number
  end: number
}
export interface SheetPage {
  columns: Band
  rows: Band
}

/** What is longer than the limit has a band of its own. */
export function bands(sizes: readonly number[], limit: number): Band[] {
  const found: Band[] = []
  let sum = 0
  sizes.forEach((size, at) => {
    const length = Math.max(0, size)
    const last = found.at(-1)
    if (last && sum + length <= limit) {
      last.end = at
      sum += length
    } else {
      found.push({ start: at, end: at })
      sum = length
    }
  })
  return found
}

export const total = (sizes: readonly number[]): number => sizes.reduce((sum, size) => sum + size, 0)

export function paginateSheet({ cols, rows, repeatRows = [] }: SheetPrintModel, geometry: PaperGeometry): SheetPage[] {
  if (!cols.length || !rows.length) return []
  const { width, height } = printableSize(geometry)
  const columnBands = bands(
    cols.map(({ w }) => w),
    width,
  )
  const room = Math.max(1, height - total(repeatRows.map(({ h }) => h)))
  const rowBands = bands(
    rows.map(({ h }) => h),
    room,
  )
  return rowBands.flatMap((down) => columnBands.map((across) => ({ columns: across, rows: down })))
}
