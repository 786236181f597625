// Five ways to lay widgets out, from their sizes alone.

export const TIDY_MODES = ['square', 'vertical', 'horizontal', 'mosaic', 'flow'] as const
export type TidyMode = (typeof TIDY_MODES)[number]
export interface TidyOptions {
  mode: TidyMode
  cols?: number
  rows?: number
}
export interface LayoutItem {
  id: string
  w: number
  h: number
}
export interface LaidOut extends LayoutItem {
  x: number
  y: number
}

const MOST_GROWTH = 1.25
/** Never smaller than before, and at most a quarter larger. */
const grow = (base: number, target: number) => Math.round(Math.min(base * MOST_GROWTH, Math.max(base, target)))

export function columnsFor({ cols = 0, rows = 0 }: Pick<TidyOptions, 'cols' | 'rows'>, count: number): number {
  if (cols > 0) return Math.min(cols, count)
  return rows > 0 ? Math.ceil(count / rows) : Math.ceil(Math.sqrt(count))
}

/** The most even grid: empty places count more than being wide or tall. */
export function squareColumns(count: number): number {
  let best = 1
  let lowest = Number.POSITIVE_INFINITY
  for (let columns = 1; columns <= count; columns++) {
    const rows = Math.ceil(count / columns)
    const score = (columns * rows - count) * 2 + Math.abs(columns - rows)
    if (score > lowest) continue
    lowest = score
    best = columns
  }
  return best
}

const sum = (values: readonly number[]) => values.reduce((total, value) => total + value, 0)

function flow(items: readonly LayoutItem[], width: number, gap: number, margin: number): LaidOut[] {
  const rows: LayoutItem[][] = []
  let running = 0
  for (const item of items) {
    const row = rows.at(-1)
    if (row && running + gap + item.w <= width) {
      row.push(item)
      running += gap + item.w
    } else {
      rows.push([item])
      running = item.w
    }
  }
  let y = margin
  return rows.flatMap((row) => {
    const height = Math.max(...row.map(({ h }) => h))
    const spare = Math.max(0, width - sum(row.map(({ w }) => w)) - gap * (row.length - 1)) / row.length
    let x = margin
    const top = Math.round(y)
    y += height + gap
    return row.map(({ id, w, h }) => {
      const placed = { id, x: Math.round(x), y: top, w: grow(w, w + spare), h: grow(h, height) }
      x += placed.w + gap
      return placed
    })
  })
}

/** Every column as wide as its widest item, every row as high as its highest. */
function grid(items: readonly LayoutItem[], columns: number, gap: number, margin: number): LaidOut[] {
  const widths = Array.from({ length: columns }, (_, column) =>
    Math.max(0, ...items.filter((_, index) => index % columns === column).map(({ w }) => w)),
  )
  let y = margin
  const placed: LaidOut[] = []
  for (let start = 0; start < items.length; start += columns) {
    const row = items.slice(start, start + columns)
    let x = margin
    for (const [column, item] of row.entries()) {
      placed.push({ ...item, x, y })
      x += (widths[column] ?? 0) + gap
    }
    y += Math.max(...row.map(({ h }) => h)) + gap
  }
  return placed
}

/** Each item goes to the column that is shortest so far. */
function mosaic(items: readonly LayoutItem[], count: number, gap: number, margin: number): LaidOut[] {
  const columns = Array.from({ length: count }, () => ({ items: [] as LayoutItem[], height: 0 }))
  for (const item of items) {
    const shortest = columns.reduce((best, column) => (column.height < best.height ? column : best))
    shortest.items.push(item)
    shortest.height += item.h + gap
  }
  let x = margin
  return columns.flatMap((column) => {
    let y = margin
    const left = x
    x += Math.max(0, ...column.items.map(({ w }) => w)) + gap
    return column.items.map((item) => {
      const placed = { ...item, x: left, y }
      y += item.h + gap
      return placed
    })
  })
}

export function layoutTidy(items: readonly LayoutItem[], options: TidyOptions, width: number, gap = 40, margin = 60): LaidOut[] {
  const count = items.length
  if (!count) return []
  if (options.mode === 'flow') return flow(items, width, gap, margin)
  if (options.mode === 'mosaic') return mosaic(items, columnsFor(options, count), gap, margin)
  const columns = { vertical: 1, horizontal: count, square: squareColumns(count) }[options.mode] ?? columnsFor(options, count)
  return grid(items, columns, gap, margin)
}
