// A sheet to be looked at only, inside another document: the cells that hold something, as a table.
import { useLayoutEffect, useMemo, useRef } from 'react'
import { normalizeSheetBody } from '../../../shared/sheets/body.ts'
import { Calculator } from '../../../shared/sheets/engine/calculator.ts'
import { collapsed } from '../../../shared/sheets/structure.ts'
import type { DocumentOutputProps } from '../lib/documents/editors.tsx'
import { inkOn } from './grid/colours.ts'
import { Painter } from './grid/painter.ts'
import { SheetSparkline } from './grid/SheetSparkline.tsx'
import styles from './SheetOutput.module.css'
import { hiddenRows } from './tools/hidden.ts'
import { sheetUsedRange } from './tools/printModel.ts'

/** What stands beyond is seen in the sheet itself. */
const MOST = { rows: 200, columns: 40 }

export default function SheetOutput({ body, onShape }: DocumentOutputProps) {
  const place = useRef<HTMLDivElement>(null)
  const report = useRef(onShape)
  report.current = onShape
  const shown = useMemo(() => {
    const read = normalizeSheetBody(body)
    const sheet = read.sheets[read.activeSheet]
    const used = sheet && sheetUsedRange(sheet)
    if (!sheet || !used) return null
    const calculator = new Calculator(read)
    calculator.compute()
    const painter = new Painter(calculator, read.activeSheet, sheet)
    const hidden = hiddenRows(sheet, (r, c) => calculator.text(read.activeSheet, r, c))
    const hiddenColumns = collapsed(sheet.colGroups)
    const count = (from: number, to: number, most: number, without: ReadonlySet<number>) =>
      Array.from({ length: to - from + 1 }, (_, at) => from + at)
        .filter((index) => !without.has(index))
        .slice(0, most)
    const columns = count(used.c1, used.c2, MOST.columns, hiddenColumns)
    const rows = count(used.r1, used.r2, MOST.rows, hidden)
    return rows.map((r) => ({ r, cells: columns.map((c) => ({ c, look: painter.look(r, c) })) }))
  }, [body])

  useLayoutEffect(() => {
    const own = place.current
    if (!own) return
    const observer = new ResizeObserver(() => report.current({ height: own.offsetHeight }))
    observer.observe(own)
    return () => observer.disconnect()
  }, [])
  return (
    <div ref={place} className={styles.output} inert>
      {shown ? (
        <table>
          <tbody>
            {shown.map(({ r, cells }) => (
              <tr key={r}>
                {cells.map(({ c, look: { text, align, color, bg, format, icon, sparkline } }) => (
                  <td
                    key={c}
                    style={{
                      textAlign: align,
                      ...(bg && { background: bg, color: inkOn(bg) }),
                      ...(color && { color }),
                      ...(format?.bold && { fontWeight: 650 }),
                      ...(format?.italic && { fontStyle: 'italic' }),
                      ...(format?.underline && { textDecoration: 'underline' }),
                    }}
                  >
                    {icon && <b style={{ color: icon.color }}>{icon.char} </b>}
                    {sparkline ? <SheetSparkline sparkline={sparkline} width={84} /> : text}
                  </td>
                ))}
              </tr>
            ))}
          </tbody>
        </table>
      ) : (
        <p>This sheet is still empty.</p>
      )}
    </div>
  )
}
