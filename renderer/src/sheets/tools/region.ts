// The block that somebody means who chose a cell of it, or whole columns.
import type { Sheet } from '../../../../shared/sheets/body.ts'
import type { Selection } from '../grid/types.ts'

/** One cell stands for the filled cells around it; whole rows and columns end where the data does. */
export function dataRegion({ rows, columns }: Sheet, selection: Selection, shown: (r: number, c: number) => string): Selection {
  const [lastRow, lastColumn] = [rows.length - 1, columns.length - 1]
  const isFilled = ({ r0, c0, r1, c1 }: Selection) => {
    for (let r = Math.max(0, r0); r <= Math.min(r1, lastRow); r++)
      for (let c = Math.max(0, c0); c <= Math.min(c1, lastColumn); c++) if (shown(r, c) !== '') return true
    return false
  }
  let { r0, c0, r1, c1 } = selection
  if (r0 !== r1 || c0 !== c1) {
    while (r0 === 0 && selection.r1 === lastRow && r1 > r0 && !isFilled({ r0: r1, r1, c0, c1 })) r1 -= 1
    while (c0 === 0 && selection.c1 === lastColumn && c1 > c0 && !isFilled({ r0, r1, c0: c1, c1 })) c1 -= 1
    return { r0, c0, r1, c1 }
  }
  // One direction at a time: a tall table would otherwise be looked through again for each of its rows.
  for (let size = 0; size !== r1 - r0 + c1 - c0 + 1; ) {
    size = r1 - r0 + c1 - c0 + 1
    while (r0 > 0 && isFilled({ r0: r0 - 1, r1: r0 - 1, c0: c0 - 1, c1: c1 + 1 })) r0 -= 1
    while (r1 < lastRow && isFilled({ r0: r1 + 1, r1: r1 + 1, c0: c0 - 1, c1: c1 + 1 })) r1 += 1
    while (c0 > 0 && isFilled({ r0: r0 - 1, r1: r1 + 1, c0: c0 - 1, c1: c0 - 1 })) c0 -= 1
    while (c1 < lastColumn && isFilled({ r0: r0 - 1, r1: r1 + 1, c0: c1 + 1, c1: c1 + 1 })) c1 += 1
  }
  return { r0, c0, r1, c1 }
}
