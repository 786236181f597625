// The field that lies over a cell while it is edited.
import { type CSSProperties, type RefObject, useEffect, useRef } from 'react'
import type { TableColumn, TableRow } from '../../../../shared/records/table.ts'
import { FieldEditor } from '../fields/FieldEditor.tsx'
import styles from './table.module.css'

interface GridEditorProps {
  row: TableRow
  column: TableColumn
  typed?: string
  style: CSSProperties
  grid: RefObject<HTMLElement | null>
  onCommit: (value: unknown) => void
  onClose: () => void
}

export function GridEditor({ row, column, typed, style, grid, onCommit, onClose }: GridEditorProps) {
  // The keyboard goes back to the cells at once: a fast writer's next key comes before the next frame.
  const leave = () => {
    grid.current?.focus({ preventScroll: true })
    onClose()
  }
  const close = useRef(leave)
  close.current = leave
  useEffect(() => {
    const onPress = ({ target }: Event) => {
      if (!(target as Element).closest('[data-cell-editor], [role=dialog], [role=menu]')) close.current()
    }
    addEventListener('pointerdown', onPress, true)
    return () => removeEventListener('pointerdown', onPress, true)
  }, [])
  return (
    <div data-cell-editor className={styles.editor} style={style}>
      <FieldEditor
        key={`${row.id} ${column.id}`}
        def={column}
        value={row.cells[column.id]}
        variant="cell"
        autoFocus
        typed={typed}
        onCommit={onCommit}
        onDone={leave}
      />
    </div>
  )
}
