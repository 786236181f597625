// Draws the lines of the grid that can be seen. Scrolling draws this part alone.
import { memo, type RefObject, useEffect, useState } from 'react'
import type { TableColumn, TableRow } from '../../../../shared/records/table.ts'
import { GroupHeader } from './filters/GroupHeader.tsx'
import { GridRow, type RowActions } from './GridRow.tsx'
import type { GridLine } from './gridLines.ts'
import styles from './table.module.css'

interface GridRowsProps {
  scroller: RefObject<HTMLDivElement | null>
  lines: readonly GridLine[]
  rows: readonly TableRow[]
  rowHeight: number
  columns: readonly TableColumn[]
  actions: RowActions
  editable: boolean
  canReorder: boolean
  draggedRow: string | null
  dropIndex: number | null
  toggleGroup: (key: string) => void
}

const OVERSCAN = 8
const FIRST_LINES = 24

/** The first line to draw, and how many. The number only grows, so that scrolling changes lines but neither adds nor removes any. */
function useVisibleLines(scroller: RefObject<HTMLDivElement | null>, count: number, rowHeight: number) {
  const [{ first, slots }, setSeen] = useState({ first: 0, slots: FIRST_LINES })
  // After the element around the rows is known, which at the first layout it is not.
  useEffect(() => {
    const own = scroller.current
    if (!own) return
    const look = () =>
      setSeen((before) => {
        const next = {
          first: Math.max(0, Math.floor(own.scrollTop / rowHeight) - OVERSCAN),
          slots: Math.max(before.slots, Math.ceil(own.clientHeight / rowHeight) + 2 * OVERSCAN),
        }
        return next.first === before.first && next.slots === before.slots ? before : next
      })
    look()
    const observer = new ResizeObserver(look)
    observer.observe(own)
    own.addEventListener('scroll', look, { passive: true })
    return () => {
      observer.disconnect()
      own.removeEventListener('scroll', look)
    }
  }, [scroller, rowHeight])
  return { first: Math.max(0, Math.min(first, count - slots)), slots: Math.min(slots, count) }
}

export const GridRows = memo(function GridRows(props: GridRowsProps) {
  const { scroller, lines, rows, rowHeight, columns, actions, editable, canReorder, draggedRow, dropIndex, toggleGroup } = props
  const { first, slots } = useVisibleLines(scroller, lines.length, rowHeight)
  const from = draggedRow === null ? -1 : rows.findIndex(({ id }) => id === draggedRow)
  const dropAt = (index: number) => (dropIndex !== index || from === index ? undefined : from < index ? 'below' : 'above')
  // A line that leaves at one end comes back at the other as the same element: adding and removing elements makes the browser
  // look at all their neighbours again.
  return Array.from({ length: slots }, (_, slot) => {
    const index = first + ((((slot - first) % slots) + slots) % slots)
    const line = lines[index]
    if (!line) return null
    const top = index * rowHeight
    if ('group' in line) {
      return (
        // biome-ignore lint/suspicious/noArrayIndexKey: as below
        <div key={slot} className={styles.group} style={{ top }}>
          <GroupHeader {...line} onToggle={() => toggleGroup(line.group.key)} />
        </div>
      )
    }
    const row = rows[line.row]
    if (!row) return null
    return (
      <GridRow
        // biome-ignore lint/suspicious/noArrayIndexKey: the element is the same, whichever row it shows
        key={slot}
        {...{ row, columns, actions, editable, canReorder, top }}
        index={line.row}
        isDragged={draggedRow === row.id}
        drop={dropAt(line.row)}
      />
    )
  })
})
