// One field of a form while it is built.
import { FIELD_TYPE_CHOICES } from '../../../../shared/fieldTypes.ts'
import { newId } from '../../../../shared/newId.ts'
import type { SelectOption, TableColumn } from '../../../../shared/records/table.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { useWorkingCopy } from '../lib/workingCopy.ts'
import styles from './Form.module.css'
import { changeFields } from './formsStore.ts'

/** An option that keeps its name keeps its id: answers refer to it. */
function readOptions(text: string, before: readonly SelectOption[]): SelectOption[] {
  const labels = [...new Set(text.split(',').map((label) => label.trim()))].filter(Boolean)
  return labels.map((label, at) => {
    // One that was renamed in its place, too.
    const renamed = before.length === labels.length && !labels.includes(before[at]?.label ?? '') ? before[at] : undefined
    return { ...(before.find((option) => option.label === label) ?? renamed ?? { id: `o-${newId()}` }), label }
  })
}

export function FieldRow({ tableId, column, onRemove }: { tableId: string; column: TableColumn; onRemove: () => void }) {
  const { id, type, config } = column
  const isSelect = type === 'single-select' || type === 'multi-select'
  const stored = { label: column.label, options: (config.options ?? []).map((option) => option.label).join(', ') }
  const { value, error, change, flush } = useWorkingCopy(`form field ${tableId} ${id}`, stored, ({ label, options }) =>
    changeFields(tableId, (columns) =>
      columns.map((one) => {
        if (one.id !== id) return one
        const named = label === undefined ? one : { ...one, label }
        if (options === undefined) return named
        return { ...named, config: { ...one.config, options: readOptions(options, one.config.options ?? []) } }
      }),
    ),
  )
  const about = FIELD_TYPE_CHOICES.find((choice) => choice.type === type)
  return (
    <li className={styles.row}>
      <SymbolIcon name={about?.icon ?? 'help'} size={18} />
      <input
        type="text"
        aria-label="Field label"
        placeholder="Field label"
        value={value.label}
        onChange={(event) => change({ label: event.target.value })}
        onBlur={() => void flush()}
      />
      <small>{about?.label ?? type}</small>
      <IconButton small icon="close" label="Remove field" onClick={onRemove} />
      {isSelect && (
        <input
          type="text"
          className={styles.options}
          aria-label={`Options of ${value.label}`}
          placeholder="Options, comma-separated"
          value={value.options}
          onChange={(event) => change({ options: event.target.value })}
          onBlur={() => void flush()}
        />
      )}
      {error && <p role="alert">This field could not be saved: {error}</p>}
    </li>
  )
}
