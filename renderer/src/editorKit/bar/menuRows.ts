// Lines of a menu stand between rows only, whatever a document lacks.
import type { OfficeMenuEntry } from './types.ts'

export const MENU_LINE: OfficeMenuEntry = { kind: 'sep' }

/** No line at an end, none beside another. */
export const withoutLooseLines = (entries: readonly OfficeMenuEntry[]): OfficeMenuEntry[] =>
  entries.filter(({ kind }, index) => {
    const next = entries[index + 1]
    return kind !== 'sep' || (next !== undefined && next.kind !== 'sep' && entries.slice(0, index).some((before) => before.kind !== 'sep'))
  })
