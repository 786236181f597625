// A sheet to be looked at only, inside another document: the cells that hold something, as a table.
import { useLayoutEffect, useMemo, useRef } from 'react'
import type { DocumentOutputProps } from '../lib/documents/editors.tsx'
import { inkOn } from './grid/colours.ts'
import { SheetSparkline } from './grid/SheetSparkline.tsx'
import styles from './SheetOutput.module.css'
import { shownPlaces } from './shownCells.ts'

/** What stands beyond is seen in the sheet itself. */
const MOST = { rows: 200, columns: 40 }

export default function SheetOutput({ body, onShape }: DocumentOutputProps) {
  const place = useRef<HTMLDivElement>(null)
  const report = useRef(onShape)
  report.current = onShape
  const shown = useMemo(() => {
    const places = shownPlaces(body)
    if (!places) return null
    const { painter } = places
    const [rows, columns] = [places.rows.slice(0, MOST.rows), places.columns.slice(0, MOST.columns)]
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
