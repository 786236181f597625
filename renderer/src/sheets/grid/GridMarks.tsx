// What is marked on a pane: the selection with its handle, the active cell, a fill about to happen, the cell a formula points at.
import { join } from '../../lib/kit/join.ts'
import type { Axis } from './axis.ts'
import type { PaneArea } from './GridPane.tsx'
import styles from './grid.module.css'
import type { Selection } from './types.ts'

interface MarksProps {
  /** What the pane draws; marks end there, since a whole column would be a million pixels high. */
  area: PaneArea
  rows: Axis
  columns: Axis
  top: number
  left: number
  selection: Selection | null
  /** The active cell, grown to the merge it lies in. */
  active: Selection
  fillPreview: Selection | null
  pointCell: Selection | null
  hasHandle: boolean
}

const FILL_TIP = 'Drag to fill. Double-click to fill down to the end of your data.'

export function GridMarks({ area, rows, columns, top, left, selection, active, fillPreview, pointCell, hasHandle }: MarksProps) {
  const placeOf = ({ r0, c0, r1, c1 }: Selection) => {
    const [from, to] = [Math.max(r0, area.r0 - 1), Math.min(r1, area.r1 + 1)]
    const [first, last] = [Math.max(c0, area.c0 - 1), Math.min(c1, area.c1 + 1)]
    if (from > to || first > last) return null
    const [x, y] = [columns.start(first), rows.start(from)]
    return { left: x - left, top: y - top, width: columns.start(last + 1) - x, height: rows.start(to + 1) - y }
  }
  const mark = (range: Selection | null, className: string | undefined) => {
    const place = range && placeOf(range)
    return place?.width && place.height ? <i className={join(styles.mark, className)} style={place} /> : null
  }
  const isWide = selection && (selection.r1 > active.r1 || selection.c1 > active.c1 || selection.r0 < active.r0 || selection.c0 < active.c0)
  const showsHandle =
    hasHandle &&
    selection &&
    rows.size(selection.r1) > 0 &&
    columns.size(selection.c1) > 0 &&
    selection.r1 >= area.r0 &&
    selection.r1 <= area.r1 &&
    selection.c1 >= area.c0 &&
    selection.c1 <= area.c1
  return (
    <>
      {isWide && mark(selection, styles.selected)}
      {mark(fillPreview, styles.preview)}
      {mark(active, styles.active)}
      {mark(pointCell, styles.pointed)}
      {showsHandle && (
        <i
          className={styles.handle}
          style={{ left: columns.start(selection.c1 + 1) - left, top: rows.start(selection.r1 + 1) - top }}
          title={FILL_TIP}
          data-fill-handle=""
        />
      )}
    </>
  )
}
