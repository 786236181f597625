// The field that lies over a cell while it is edited.
import { type CSSProperties, useEffect, useRef } from 'react'
import type { SelectOption, TableColumn, TableRow } from '../../../../shared/records/table.ts'
import { FieldEditor } from '../fields/FieldEditor.tsx'
import styles from './table.module.css'

/** Whoever looks for something or into the settings goes on in the cell. */
const BESIDE = '[data-cell-editor], [role=dialog], [role=menu], .zv-top-bar [aria-haspopup=dialog]'

interface GridEditorProps {
  row: TableRow
  column: TableColumn
  typed?: string
  style: CSSProperties
  onCommit: (value: unknown, added?: SelectOption) => void
  /**
   * Gives the keyboard back to the cells at once: a fast writer's next key comes before the next frame. `isEntered`: a choice was typed and
   * taken with Enter, as a text is.
   */
  onClose: (isEntered: boolean) => void
}

export function GridEditor({ row, column, typed, style, onCommit, onClose }: GridEditorProps) {
  const close = useRef(onClose)
  close.current = onClose
  const keys = useRef({ last: '', hasLetters: typed !== undefined })
  useEffect(() => {
    const onPress = ({ target }: Event) => {
      if (!(target as Element).closest(BESIDE)) close.current(false)
    }
    addEventListener('pointerdown', onPress, true)
    return () => removeEventListener('pointerdown', onPress, true)
  }, [])
  return (
    <div
      data-cell-editor
      className={styles.editor}
      style={style}
      onKeyDownCapture={({ key }) => {
        keys.current = { last: key, hasLetters: keys.current.hasLetters || key.length === 1 }
      }}
    >
      <FieldEditor
        key={`${row.id} ${column.id}`}
        def={column}
        value={row.cells[column.id]}
        variant="cell"
        autoFocus
        takesOptions
        typed={typed}
        onCommit={onCommit}
        onDone={() => onClose(keys.current.hasLetters && keys.current.last === 'Enter')}
      />
    </div>
  )
}
