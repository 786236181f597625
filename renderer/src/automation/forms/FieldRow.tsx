// One field of a form while it is built.
import { useEffect, useRef } from 'react'
import { FIELD_TYPE_CHOICES } from '../../../../shared/fieldTypes.ts'
import type { TableColumn } from '../../../../shared/records/table.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { useWorkingCopy } from '../lib/workingCopy.ts'
import styles from './Form.module.css'
import { changeFields } from './formsStore.ts'
import { OptionsLine } from './OptionsLine.tsx'

interface FieldRowProps {
  tableId: string
  column: TableColumn
  /** It was added just now, under the name of its kind: the next words typed are its own. */
  isNew: boolean
  onRemove: () => void
}

export function FieldRow({ tableId, column, isNew, onRemove }: FieldRowProps) {
  const { id, type } = column
  const isSelect = type === 'single-select' || type === 'multi-select'
  const { value, error, change, flush } = useWorkingCopy(`form field ${tableId} ${id}`, { label: column.label }, ({ label = '' }) =>
    changeFields(tableId, (columns) => columns.map((one) => (one.id === id ? { ...one, label } : one))),
  )
  const name = useRef<HTMLInputElement>(null)
  useEffect(() => {
    if (isNew) name.current?.select()
  }, [isNew])
  const about = FIELD_TYPE_CHOICES.find((choice) => choice.type === type)
  return (
    <li className={styles.row}>
      <SymbolIcon name={about?.icon ?? 'help'} size={18} />
      <input
        ref={name}
        type="text"
        aria-label="Field label"
        placeholder="Field label"
        value={value.label}
        onChange={(event) => change({ label: event.target.value })}
        onBlur={() => void flush()}
      />
      <small>{about?.label ?? type}</small>
      {/* Before the button: whoever goes on from the name by Tab writes the options, and a blank would press it. */}
      {isSelect && <OptionsLine tableId={tableId} column={column} />}
      <IconButton small icon="close" label="Remove field" onClick={onRemove} />
      {error && <p role="alert">This field could not be saved: {error}</p>}
    </li>
  )
}
