// Where the bars of a timeline lie.
import type { TableColumn, TableRow } from '../../../../../shared/records/table.ts'
import { dateOf } from './columns.ts'

const DAY = 86_400_000
const MOST_TICKS = 24
/** Over a longer time only every so many months are named, at most so many of them. */
const STEPS = [3, 6, 12, 24, 60, 120, 240, 600, 1200, 12_000]
const MOST_LONG_TICKS = 12

export interface Bar {
  row: TableRow
  start: number
  end: number
}
export interface Timeline {
  bars: Bar[]
  /** Percent of the whole width. */
  at(time: number): number
  ticks: { time: number; left: number; width: number }[]
}

/** Counted from the year 0 on. */
function monthOf(time: number): number {
  const date = new Date(time)
  return date.getFullYear() * 12 + date.getMonth()
}

/** Null when no row has both dates. */
export function layTimeline(rows: readonly TableRow[], start: TableColumn, end: TableColumn): Timeline | null {
  const bars = rows.flatMap((row): Bar[] => {
    const times = [start, end].map((column) => dateOf(column, row.cells[column.id])?.getTime())
    const [a, b] = times
    return a === undefined || b === undefined ? [] : [{ row, start: Math.min(a, b), end: Math.max(a, b) }]
  })
  if (!bars.length) return null
  const first = bars.reduce((earliest, bar) => Math.min(earliest, bar.start), Number.POSITIVE_INFINITY)
  const last = bars.reduce((latest, bar) => Math.max(latest, bar.end), Number.NEGATIVE_INFINITY)
  const span = Math.max(last - first, DAY)
  const from = first - 0.05 * span
  const at = (time: number) => ((time - from) / (1.1 * span)) * 100

  const begin = monthOf(from)
  const length = monthOf(from + 1.1 * span) - begin
  const step = length < MOST_TICKS ? 1 : (STEPS.find((one) => length <= one * MOST_LONG_TICKS) ?? 120_000)
  const months: number[] = []
  for (let month = Math.ceil(begin / step) * step; ; month += step) {
    const time = new Date(2000, month % 12, 1).setFullYear(Math.floor(month / 12))
    if (!(at(time) < 99)) break
    months.push(time)
  }
  const ticks = months.map((time, index) => {
    // The month in which the axis begins is named at its edge.
    const left = Math.max(0, at(time))
    return { time, left, width: Math.min(100, at(months[index + 1] ?? Number.POSITIVE_INFINITY)) - left }
  })
  return { bars, at, ticks }
}

/** Calendar days: the night on which clocks change counts as any other. */
export const daysOf = ({ start, end }: Bar): number => Math.round((end - start) / DAY)
