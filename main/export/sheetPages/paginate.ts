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
  /** The paper lies on its long side. */
  landscape?: true
  /** How much smaller the cells are printed. */
  scale?: number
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

/** A sheet that is hardly too wide stays upright; below the other size nobody could read it, and its columns are cut. */
const SMALLEST = { upright: 0.85, lying: 0.5 }

/** Wide sheets lie on the paper, and are made smaller until their rows stay whole. */
export function geometryFor({ cols }: SheetPrintModel, paper: Paper): PaperGeometry {
  const upright = paperGeometry(paper)
  const wide = total(cols.map(({ w }) => w))
  // With the line behind the last column.
  const fits = ({ width }: { width: number }) => Math.min(1, (width - 1) / Math.max(1, wide))
  const scale = fits(printableSize(upright))
  if (scale >= SMALLEST.upright) return { ...upright, scale }
  const lying = { ...upright, width: upright.height, height: upright.width, landscape: true as const }
  return { ...lying, scale: Math.max(SMALLEST.lying, fits(printableSize(lying))) }
}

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
  const { scale = 1 } = geometry
  const { width, height } = printableSize(geometry)
  const columnBands = bands(
    cols.map(({ w }) => w),
    // Whatever was made smaller to fit must not fail by a rounding.
    width / scale + 0.01,
    // Words end with their page: one that has only free columns would be blank.
  ).filter(({ start }) => !cols[start]?.isFree)
  const room = Math.max(1, height / scale - total(repeatRows.map(({ h }) => h)))
  const rowBands = bands(
    rows.map(({ h }) => h),
    room,
  )
  return rowBands.flatMap((down) => columnBands.map((across) => ({ columns: across, rows: down })))
}
