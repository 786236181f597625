// How wide the columns of a grid are.
import type { TableColumn } from '../../../../shared/records/table.ts'

export const COLUMN_WIDTH = 140
/** A day and its time are read together. */
const MOMENT_WIDTH = 184
export const LEAST_WIDTH = 64

/** Columns share the room that is left over, except those that the user has set. */
export function fitColumns(columns: readonly TableColumn[], widths: Readonly<Record<string, number>>, room: number): number[] {
  const own = columns.map(({ id, type, config }) => {
    if (widths[id] !== undefined) return Math.max(LEAST_WIDTH, widths[id])
    return type === 'date' && config.withTime ? MOMENT_WIDTH : undefined
  })
  const free = own.filter((width) => width === undefined).length
  const taken = own.reduce<number>((sum, width) => sum + (width ?? 0), 0)
  const share = free ? Math.max(COLUMN_WIDTH, Math.floor((room - taken) / free)) : 0
  return own.map((width) => width ?? share)
}
