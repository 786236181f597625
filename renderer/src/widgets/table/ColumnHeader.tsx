// biome-ignore-all lint/a11y/useSemanticElements: rows that are drawn only where they are seen cannot be a table element
// The head of a column: its name opens a panel with everything that can be set about it; its edges move and resize it.
import { type MouseEvent, type PointerEvent, useEffect, useRef, useState } from 'react'
import { FIELD_TYPE_CHOICES } from '../../../../shared/fieldTypes.ts'
import type { ColumnConfig, FieldType, TableColumn } from '../../../../shared/records/table.ts'
import { useUnmountFlush } from '../../lib/drafts.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { SelectField, TextField } from '../../lib/kit/Field.tsx'
import { join } from '../../lib/kit/join.ts'
import { Popover } from '../../lib/kit/Popover.tsx'
import { openMenu } from '../../lib/menu/openMenu.ts'
import { useSavePause } from '../../lib/savePause.ts'
import { asOneStep } from '../../lib/undo/undo.ts'
import { FieldSettings } from '../fields/FieldSettings.tsx'
import { iconOfType } from '../fields/fieldContent.ts'
import styles from './table.module.css'

export interface ColumnHeaderProps {
  col: TableColumn
  index: number
  tableId: string
  editable: boolean
  isDragging: boolean
  isDragOver: boolean
  /** The dragged column comes from the left, and would come to lie on the right. */
  isDragAfter: boolean
  isLast: boolean
  onRename: (label: string) => void
  onRemove: () => void
  onSetConfig: (config: ColumnConfig) => void
  onSetType: (type: FieldType) => void
  onContextMenu: (event: MouseEvent | { clientX: number; clientY: number }) => void
  onResizeStart: (event: PointerEvent) => void
  onReorderDown: (event: PointerEvent) => void
  /** Opens the panel each time it grows. */
  openRequest: number
}

export function ColumnHeader(props: ColumnHeaderProps) {
  const { col, index, editable, isDragging, isDragOver, isDragAfter, onContextMenu, onResizeStart, onReorderDown, openRequest } = props
  const title = useRef<HTMLButtonElement>(null)
  const [isOpen, setIsOpen] = useState(openRequest > 0)
  const [seen, setSeen] = useState(openRequest)
  if (seen !== openRequest) {
    setSeen(openRequest)
    // It falls to 0 when another column is asked for.
    if (openRequest > 0) setIsOpen(true)
  }
  return (
    <div
      role="columnheader"
      tabIndex={-1}
      aria-colindex={index + 1}
      data-col-index={index}
      className={join(
        styles.column,
        isDragging && styles.dragged,
        isDragOver && (isDragAfter ? styles.dropAfter : styles.dropBefore),
        col.type === 'number' && styles.figures,
      )}
      onContextMenu={(event) => {
        if ((event.target as Element).closest('input, textarea, [role=dialog]')) return
        onContextMenu(event)
      }}
    >
      {editable && (
        <button type="button" tabIndex={-1} className={styles.grip} title="Drag to reorder column" onPointerDown={onReorderDown}>
          <SymbolIcon name="drag_indicator" size={14} />
        </button>
      )}
      <button
        ref={title}
        type="button"
        className={styles.title}
        title="Click to edit · right-click for more"
        aria-expanded={isOpen}
        onClick={() => setIsOpen(!isOpen)}
        onKeyDown={(event) => {
          if (event.key !== 'ContextMenu' && !(event.key === 'F10' && event.shiftKey)) return
          event.preventDefault()
          const { left, bottom } = event.currentTarget.getBoundingClientRect()
          onContextMenu({ clientX: left, clientY: bottom + 2 })
        }}
      >
        <SymbolIcon name={iconOfType(col.type)} size={14} />
        <span>{col.label || 'Untitled'}</span>
      </button>
      <span className={styles.resize} title="Drag to resize column" onPointerDown={onResizeStart} />
      {isOpen && <ColumnPanel {...props} anchor={title} onClose={() => setIsOpen(false)} />}
    </div>
  )
}

interface ColumnPanelProps extends ColumnHeaderProps {
  anchor: React.RefObject<Element | null>
  onClose: () => void
}
function ColumnPanel({ col, tableId, isLast, anchor, onClose, onRename, onRemove, onSetConfig, onSetType }: ColumnPanelProps) {
  // Own copies: an answer to an older save would take back letters typed since.
  const [label, setLabel] = useState(col.label)
  const [config, setConfig] = useState(col.config)
  const [type, setType] = useState(col.type)
  // Another type has other settings; the panel stays, and with it the keyboard in the list of types.
  if (type !== col.type) {
    setType(col.type)
    setConfig(col.config)
  }
  const pending = useRef<{ label?: string; config?: ColumnConfig }>({})
  const [step] = useState(() => Symbol('typing'))
  const save = () => {
    const { label: newLabel, config: newConfig } = pending.current
    pending.current = {}
    if (newLabel !== undefined && newLabel !== col.label) asOneStep(step, () => onRename(newLabel))
    if (newConfig) onSetConfig(newConfig)
  }
  useUnmountFlush(`column ${col.id}`, save)
  const pause = useSavePause(save)
  // biome-ignore lint/correctness/useExhaustiveDependencies: each change starts the pause anew
  useEffect(() => pause.touch(), [label, config])
  const field = useRef<HTMLDivElement>(null)
  useEffect(() => field.current?.querySelector('input')?.select(), [])
  return (
    <Popover anchor={anchor} onClose={onClose} label={`Settings of “${col.label}”`} className={styles.panel}>
      <div ref={field}>
        <TextField
          aria-label="Column name"
          placeholder="Column name"
          value={label}
          onChange={(next) => {
            pending.current.label = next
            setLabel(next)
          }}
          onKeyDown={(event) => {
            if (event.key !== 'Enter' || event.nativeEvent.isComposing) return
            // The keyboard goes back to the name above, which the same key would press.
            event.preventDefault()
            onClose()
          }}
        />
      </div>
      <SelectField
        label="Type"
        title="Change this column’s field type"
        value={col.type}
        onChange={(next) => {
          save()
          onSetType(next as FieldType)
        }}
        options={FIELD_TYPE_CHOICES.map(({ type, label: name, icon }) => ({ value: type, label: name, icon }))}
      />
      <FieldSettings
        def={{ id: col.id, type: col.type, config }}
        excludeTableId={tableId}
        onChange={(next) => {
          pending.current.config = next
          setConfig(next)
        }}
      />
      <Button
        tone="plain"
        icon="delete"
        className={styles.deleteColumn}
        disabled={isLast}
        title={isLast ? 'A table needs at least one column' : undefined}
        onClick={() => {
          pending.current = {}
          onClose()
          onRemove()
        }}
      >
        Delete column
      </Button>
    </Popover>
  )
}

export function AddColumnMenu({ onAdd }: { onAdd: (type: FieldType) => void }) {
  const items = () => FIELD_TYPE_CHOICES.map(({ type, label, icon }) => ({ label, icon, onClick: () => onAdd(type) }))
  return (
    <button
      type="button"
      className={styles.addColumn}
      title="Add column"
      aria-label="Add column"
      aria-haspopup="menu"
      onClick={({ currentTarget }) => openMenu(currentTarget, items(), { label: 'Add column' })}
    >
      <SymbolIcon name="add" size={16} />
    </button>
  )
}
