// The one rule for dates in cells. A column without a time holds the UTC midnight of its day and is read by its UTC day;
// a column with a time holds the moment itself and is read by the local day and clock.
import { readCellDate } from '../cellValues.ts'
import { formatFullDay, formatFullMoment } from '../dates.ts'
import type { TableColumn } from '../records/table.ts'
import type { Region } from '../sheets/region.ts'

type Dated = Pick<TableColumn, 'config'>
const withTime = (column: Dated) => column.config?.withTime === true
const two = (value: number) => String(value).padStart(2, '0')

/** The local midnight of the day that the cell shows, or with a time the moment itself; null when it holds no date. */
export function cellDate(column: Dated, value: unknown): Date | null {
  if (typeof value !== 'number' || Number.isNaN(new Date(value).getTime())) return null
  const date = new Date(value)
  if (withTime(column)) return date
  const day = new Date(date.getUTCFullYear(), date.getUTCMonth(), date.getUTCDate())
  // The constructor takes the years 0 to 99 for those of the last century.
  day.setFullYear(date.getUTCFullYear())
  return day
}

/** The day that the cell shows, as one number for comparing and grouping: its UTC midnight. */
export function cellDay(column: Dated, value: unknown): number | null {
  const date = cellDate(column, value)
  return date && utcDay(date)
}
const utcDay = (date: Date) => new Date(0).setUTCFullYear(date.getFullYear(), date.getMonth(), date.getDate())

/** What a cell holds for a day that was picked in a calendar. */
export const valueOfDay = (column: Dated, day: Date): number =>
  withTime(column) ? new Date(day.getFullYear(), day.getMonth(), day.getDate()).getTime() : utcDay(day)

/** "2026-03-01", or "2026-03-01T10:00" with a time; empty without a date. This is also the text of a date field. */
export function dateCellText(column: Dated, value: unknown): string {
  const date = cellDate(column, value)
  if (!date) return ''
  const day = `${String(date.getFullYear()).padStart(4, '0')}-${two(date.getMonth() + 1)}-${two(date.getDate())}`
  return withTime(column) ? `${day}T${two(date.getHours())}:${two(date.getMinutes())}` : day
}

/** As people read it. */
export function formatDateCell(column: Dated, value: unknown): string {
  const date = cellDate(column, value)
  if (!date) return ''
  return (withTime(column) ? formatFullMoment : formatFullDay)(date.getTime())
}

const DAY = 86_400_000

/** A written date in the column's own form; null when it is none. A time without a zone is local. */
export function readDateCell(column: Dated, text: string, region?: Region): number | null {
  const time = readCellDate(text, column.config, region)
  return time === null || withTime(column) ? time : Math.floor(time / DAY) * DAY
}
