// The field that lies over a cell while it is edited.
import { type CSSProperties, useEffect, useRef } from 'react'
import type { TableColumn, TableRow } from '../../../../shared/records/table.ts'
import { FieldEditor } from '../fields/FieldEditor.tsx'
import styles from './table.module.css'

interface GridEditorProps {
  row: TableRow
  column: TableColumn
  typed?: string
  style: CSSProperties
  onCommit: (value: unknown) => void
  /** Gives the keyboard back to the cells at once: a fast writer's next key comes before the next frame. */
  onClose: () => void
}

export function GridEditor({ row, column, typed, style, onCommit, onClose }: GridEditorProps) {
  const close = useRef(onClose)
  close.current = onClose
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
        onDone={onClose}
      />
    </div>
  )
}
