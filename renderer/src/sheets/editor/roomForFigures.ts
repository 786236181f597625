// A column that nobody has made narrow grows with the figures that are written into it, so that they are read and not a row of "#".
import { COLUMN_WIDTH } from '../grid/axis.ts'
import { Painter } from '../grid/painter.ts'
import { CELL_PADDING, fittingText, TOO_WIDE, textWidth } from '../grid/textWidth.ts'
import type { Selection } from '../grid/types.ts'
import type { SheetSession } from './session.ts'

const MOST_ROWS = 500
const MOST_COLUMNS = 50
const WIDEST = 400
const SPARE = 4

/** After a change under the name `run`, of which it becomes a part. */
export function makeRoomForFigures(session: SheetSession, { r0, c0, r1, c1 }: Selection, run: string): void {
  const { sheet, calculator, tab } = session
  const painter = new Painter(calculator, tab, sheet)
  const grown: Record<number, number> = {}
  for (let c = c0; c <= Math.min(c1, c0 + MOST_COLUMNS); c++) {
    const own = sheet.colWidths?.[c] ?? COLUMN_WIDTH
    // Somebody wanted it narrow.
    if (own < COLUMN_WIDTH) continue
    for (let r = r0; r <= Math.min(r1, r0 + MOST_ROWS, sheet.rows.length - 1); r++) {
      const look = painter.look(r, c)
      if (look.text === '' || fittingText(look, grown[c] ?? own) !== TOO_WIDE) continue
      grown[c] = Math.min(WIDEST, Math.ceil(textWidth(look.text, look.format)) + CELL_PADDING + SPARE)
    }
  }
  if (Object.keys(grown).length) session.change((now) => ({ ...now, colWidths: { ...now.colWidths, ...grown } }), { run })
  session.endRun()
}
