// What changed from one body of a workbook to the next. Edits share every row they did not touch, so that only rows
// that are another array are looked at.
import type { NamedRanges, SheetBody } from '../body.ts'

export type Workbook = Pick<SheetBody, 'sheets' | 'names'>

export interface ChangedCell {
  tab: number
  r: number
  c: number
}

/** With more changed rows than this, building anew is the shorter way. */
const MANY_ROWS = 2000

const sameNames = (one: NamedRanges = {}, other: NamedRanges = {}) => one === other || JSON.stringify(one) === JSON.stringify(other)

function sameTabs(before: Workbook, after: Workbook): boolean {
  return (
    before.sheets.length === after.sheets.length &&
    after.sheets.every(({ id, name, columns }, k) => {
      const old = before.sheets[k]
      return id === old?.id && name === old.name && columns.length === old.columns.length
    })
  )
}

/** The changed cells; undefined when tabs, columns or names changed, or so much that all must be read again. */
export function findChanges(before: Workbook, after: Workbook): ChangedCell[] | undefined {
  if (!sameTabs(before, after) || !sameNames(before.names, after.names)) return undefined
  const cells: ChangedCell[] = []
  let rows = 0
  for (const [tab, sheet] of after.sheets.entries()) {
    const old = before.sheets[tab]?.rows ?? []
    if (old === sheet.rows) continue
    for (let r = 0; r < Math.max(old.length, sheet.rows.length); r++) {
      const was = old[r]
      const is = sheet.rows[r]
      if (was === is) continue
      rows += 1
      if (rows > MANY_ROWS) return undefined
      const width = Math.min(sheet.columns.length, Math.max(was?.length ?? 0, is?.length ?? 0))
      for (let c = 0; c < width; c++) if ((was?.[c] ?? '') !== (is?.[c] ?? '')) cells.push({ tab, r, c })
    }
  }
  return cells
}
