// The rows and columns that are not shown: those of collapsed groups, and those that the filters hide.
import type { Sheet } from '../../../../shared/sheets/body.ts'
import { collapsed } from '../../../../shared/sheets/structure.ts'
import { rowsAboveRecords } from './headings.ts'

const NONE: ReadonlySet<number> = new Set()

export const hasFilters = ({ filters }: Sheet): boolean => Object.values(filters ?? {}).some((hidden) => hidden.length > 0)

type Shown = (r: number, c: number) => string

/** Below it lies the room for more rows. */
export const endOfRecords = ({ rows }: Sheet): number => rows.findLastIndex((row) => row.some((cell) => cell !== '')) + 1

/** A row is filtered out when any filtered column lists what the row shows there. Headings never are, nor what is empty from `end` on. */
export function filteredRows(sheet: Sheet, shown: Shown, end = endOfRecords(sheet)): ReadonlySet<number> {
  const hidden = new Set<number>()
  for (const [column, values] of Object.entries(sheet.filters ?? {})) {
    if (!values.length) continue
    const [c, listed] = [Number(column), new Set(values)]
    for (let r = rowsAboveRecords(sheet, c, shown); r < sheet.rows.length; r++) {
      const text = shown(r, c)
      if (listed.has(text) && (text !== '' || r < end)) hidden.add(r)
    }
  }
  return hidden.size ? hidden : NONE
}

export function hiddenRows(sheet: Sheet, shown: Shown, end?: number): ReadonlySet<number> {
  const [inGroups, filtered] = [collapsed(sheet.rowGroups), filteredRows(sheet, shown, end)]
  return inGroups.size && filtered.size ? new Set([...inGroups, ...filtered]) : inGroups.size ? inGroups : filtered
}
