// The options of select fields: how they look, and the one editor for their list.
import { type CSSProperties, useContext } from 'react'
import type { SelectOption } from '../../../../shared/records/table.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { join } from '../../lib/kit/join.ts'
import { useKeptWords } from '../../lib/kit/keptWords.ts'
import { SectionLabel } from '../../lib/kit/SectionLabel.tsx'
import { FieldOwnerContext } from './fieldProps.ts'
import styles from './fields.module.css'

export const FIELD_OPTION_COLOURS = ['#ef4444', '#f97316', '#eab308', '#22c55e', '#06b6d4', '#3b82f6', '#a855f7', '#ec4899'] as const
export const PLAIN_OPTION_COLOUR = '#78716c'

export const randomText = (length: number) => Array.from({ length }, () => Math.floor(Math.random() * 36).toString(36)).join('')
/** `o-` for an option, `c-` for a column. */
export const newPartId = (prefix: 'o' | 'c') => `${prefix}-${Date.now().toString(36)}-${randomText(4)}`

export const newOption = (label: string, count: number): SelectOption => ({
  id: newPartId('o'),
  label,
  color: FIELD_OPTION_COLOURS[count % FIELD_OPTION_COLOURS.length],
})

interface OptionChipProps {
  option: SelectOption
  onRemove?: () => void
}
export const OptionChip = ({ option: { label, color }, onRemove }: OptionChipProps) => (
  <span className={join('tinted', styles.chip)} style={{ '--tint': color || PLAIN_OPTION_COLOUR } as CSSProperties}>
    <span>{label}</span>
    {onRemove && <RemoveButton label="Remove" onClick={onRemove} />}
  </span>
)

export const RemoveButton = ({ label, onClick }: { label: string; onClick: () => void }) => (
  <button
    type="button"
    className={styles.remove}
    title={label}
    aria-label={label}
    onClick={(event) => {
      event.stopPropagation()
      onClick()
    }}
  >
    <SymbolIcon name="close" size={12} />
  </button>
)

export interface OptionListEditorProps {
  /** Of the column or field whose options they are. */
  id: string
  options: readonly SelectOption[]
  onChange: (options: SelectOption[]) => void
}

export function OptionListEditor({ id, options, onChange }: OptionListEditorProps) {
  const [label, setLabel] = useKeptWords(`option ${useContext(FieldOwnerContext)} ${id}`, '')
  const add = () => {
    const wanted = label.trim()
    if (!wanted) return
    onChange([...options, newOption(wanted, options.length)])
    setLabel('')
  }
  return (
    <div className={styles.settings}>
      <SectionLabel>Options</SectionLabel>
      {options.length > 0 && (
        <div className={styles.chips}>
          {options.map((option) => (
            <OptionChip key={option.id} option={option} onRemove={() => onChange(options.filter(({ id }) => id !== option.id))} />
          ))}
        </div>
      )}
      <div className={styles.line}>
        <input
          className="zv-field"
          placeholder="New option…"
          aria-label="New option"
          value={label}
          onChange={(event) => setLabel(event.target.value)}
          onKeyDown={(event) => {
            if (event.key !== 'Enter' || event.nativeEvent.isComposing) return
            event.preventDefault()
            event.stopPropagation()
            add()
          }}
          // It reads like an option already, and the panel around it may close. Whoever looks at another window goes on writing it.
          onBlur={({ target }) => document.activeElement !== target && add()}
        />
        <Button icon="add" aria-label="Add option" disabled={!label.trim()} onClick={add}>
          Add
        </Button>
      </div>
    </div>
  )
}
