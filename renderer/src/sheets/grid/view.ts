// Which cells are in view, and how much room there is for them.
import { type RefObject, useCallback, useLayoutEffect, useRef, useState } from 'react'
import { COLUMN_HEADER, ROW_HEADER } from './axis.ts'
import type { PaneArea } from './GridPane.tsx'
import type { GridGeometry } from './gridPointer.ts'

/** Rows and columns drawn beyond the visible ones, so that a scroll has something to show at once. */
const MARGIN = { rows: 8, columns: 2 }
/** As many always are, or a scroll would show bare ground; more after a jump would only come late. */
const LEAST_ROWS = 4

/** `shift`: a row is drawn with the elements of the row so far above it. After a jump they take the new texts: that is half the work of new ones. */
export type DrawnArea = PaneArea & { shift: number }

export function useVisibleArea(scroller: RefObject<HTMLDivElement | null>, geometry: GridGeometry): [DrawnArea, () => void] {
  const { rows, columns, frozenRows, frozenColumns } = geometry
  const look = useCallback(
    (before?: DrawnArea, isSameSheet = true): DrawnArea => {
      const element = scroller.current
      const { scrollTop = 0, scrollLeft = 0, clientHeight = 900, clientWidth = 1600 } = element ?? {}
      const seen = {
        r0: Math.max(frozenRows, rows.at(scrollTop + rows.start(frozenRows))),
        r1: rows.at(scrollTop + clientHeight - COLUMN_HEADER),
        c0: Math.max(frozenColumns, columns.at(scrollLeft + columns.start(frozenColumns))),
        c1: columns.at(scrollLeft + clientWidth - ROW_HEADER),
      }
      const rowsAround = (margin: number) => ({
        r0: Math.max(frozenRows, seen.r0 - margin),
        r1: Math.min(rows.count - 1, seen.r1 + margin),
      })
      const columnsAround = {
        c0: Math.max(frozenColumns, seen.c0 - MARGIN.columns),
        c1: Math.min(columns.count - 1, seen.c1 + MARGIN.columns),
      }
      const shift = before?.shift ?? 0
      if (!before || !isSameSheet) return { ...rowsAround(MARGIN.rows), ...columnsAround, shift }
      const least = rowsAround(LEAST_ROWS)
      const hasRows = least.r0 >= before.r0 && least.r1 <= before.r1 && before.r1 < rows.count
      if (hasRows && seen.c0 >= before.c0 && seen.c1 <= before.c1 && before.c1 < columns.count) return before
      const isJump = Math.abs(least.r0 - before.r0) > (before.r1 - before.r0) / 2
      if (isJump) return { ...least, ...columnsAround, shift: shift + least.r0 - before.r0 }
      return { ...rowsAround(MARGIN.rows), ...columnsAround, shift }
    },
    [scroller, rows, columns, frozenRows, frozenColumns],
  )
  const [area, setArea] = useState(() => look())
  const update = useCallback(() => setArea((before) => look(before)), [look])
  // Another geometry has another area, drawn with the same picture.
  const known = useRef(look)
  let current = area
  if (known.current !== look) {
    known.current = look
    current = look(area, false)
  }
  useLayoutEffect(() => {
    setArea((before) => look(before, false))
    const element = scroller.current
    if (!element) return
    const observer = new ResizeObserver(() => update())
    observer.observe(element)
    return () => observer.disconnect()
  }, [look, update, scroller])
  return [current, update]
}

/** The room for cells; without end until it is known. */
export function useRoom(scroller: RefObject<HTMLDivElement | null>): { width: number; height: number } {
  const [room, setRoom] = useState({ width: Number.POSITIVE_INFINITY, height: Number.POSITIVE_INFINITY })
  useLayoutEffect(() => {
    const element = scroller.current
    if (!element) return
    const measure = () => {
      // Not laid out, as in a hidden tab.
      if (!element.clientHeight) return
      const next = { width: element.clientWidth - ROW_HEADER, height: element.clientHeight - COLUMN_HEADER }
      setRoom((before) => (before.width === next.width && before.height === next.height ? before : next))
    }
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(element)
    return () => observer.disconnect()
  }, [scroller])
  return room
}
