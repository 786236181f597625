// biome-ignore-all lint/a11y/useSemanticElements: rows that are drawn only where they are seen cannot be a table element
// One row of the grid at rest. What is selected or edited lies over the rows, so that a row is drawn again only when its cells change.
import { memo } from 'react'
import type { SelectOption, TableColumn, TableRow } from '../../../../shared/records/table.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { join } from '../../lib/kit/join.ts'
import { AttachmentDropZone } from '../fields/AttachmentEditor.tsx'
import { FieldEditor } from '../fields/FieldEditor.tsx'
import { FieldValue } from '../fields/FieldValue.tsx'
import { isTyped } from './gridKeys.ts'
import styles from './table.module.css'

export interface RowActions {
  commitCell: (rowId: string, columnId: string, value: unknown, added?: SelectOption) => void
  readCell: (rowId: string, columnId: string) => unknown
  deleteRow: (rowId: string) => void
}

interface GridRowProps {
  row: TableRow
  index: number
  top: number
  columns: readonly TableColumn[]
  actions: RowActions
  editable: boolean
  canReorder: boolean
  isDragged: boolean
  /** Where a dragged row would come to lie. */
  drop?: 'above' | 'below'
}

export const GridRow = memo(function GridRow(props: GridRowProps) {
  const { row, index, top, columns, actions, editable, canReorder, isDragged, drop } = props
  return (
    <div
      role="row"
      tabIndex={-1}
      aria-rowindex={index + 2}
      data-row-index={index}
      className={join(
        styles.row,
        index % 2 === 1 && styles.odd,
        isDragged && styles.dragged,
        drop === 'above' && styles.dropAbove,
        drop === 'below' && styles.dropBelow,
      )}
      style={{ top }}
    >
      <div role="rowheader" tabIndex={-1} className={styles.gutter}>
        {editable && canReorder && (
          <button type="button" tabIndex={-1} className={styles.tool} data-row-grip={row.id} title="Drag to reorder row">
            <SymbolIcon name="drag_indicator" size={14} />
          </button>
        )}
        <button
          type="button"
          tabIndex={-1}
          className={styles.number}
          data-row-select={index}
          title="Select row (Shift-click to select rows)"
        >
          {index + 1}
        </button>
        {editable && (
          <button
            type="button"
            tabIndex={-1}
            className={styles.tool}
            title="Delete row"
            aria-label={`Delete row ${index + 1}`}
            onClick={() => actions.deleteRow(row.id)}
          >
            <SymbolIcon name="close" size={14} />
          </button>
        )}
      </div>
      {columns.map((column, c) => (
        <GridCell key={column.id} rowId={row.id} value={row.cells[column.id]} column={column} r={index} c={c} actions={actions} />
      ))}
    </div>
  )
})

interface GridCellProps {
  rowId: string
  value: unknown
  column: TableColumn
  r: number
  c: number
  actions: RowActions
}

const GridCell = memo(function GridCell({ rowId, value, column, r, c, actions }: GridCellProps) {
  const { id, type } = column
  const commit = (next: unknown) => actions.commitCell(rowId, id, next)
  const isLive = type === 'checkbox' || type === 'button'
  const shown = isLive ? (
    // What a button answered belongs to its row, not to the element that shows another row after scrolling.
    <FieldEditor key={type === 'button' ? rowId : type} def={column} value={value} variant="cell" onCommit={commit} />
  ) : (
    <FieldValue def={column} value={value} />
  )
  return (
    <div
      role="gridcell"
      tabIndex={-1}
      aria-colindex={c + 1}
      data-testid={`table-cell-${r}-${c}`}
      data-cell={`${r} ${c}`}
      className={join(styles.cell, type === 'number' && styles.figures, !isTyped(type) && type !== 'date' && styles.parts)}
    >
      {type === 'attachment' ? (
        <AttachmentDropZone key={rowId} className={styles.zone} current={() => actions.readCell(rowId, id)} commit={commit}>
          {shown}
        </AttachmentDropZone>
      ) : (
        shown
      )}
    </div>
  )
})
