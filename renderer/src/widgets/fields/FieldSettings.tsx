// What can be set about a field beside its name and type, in a field widget and in the panel of a column.
import type { ColumnConfig, TableColumn } from '../../../../shared/records/table.ts'
import { Check } from '../../lib/kit/Check.tsx'
import { TextField } from '../../lib/kit/Field.tsx'
import { ButtonSetupEditor } from './ButtonSetupEditor.tsx'
import styles from './fields.module.css'
import { OptionListEditor } from './options.tsx'
import { RelationConfigEditor } from './relations.tsx'

export interface FieldSettingsProps {
  def: Pick<TableColumn, 'id' | 'type' | 'config'>
  excludeTableId?: string
  onChange: (config: ColumnConfig) => void
}

export function FieldSettings({ def: { id, type, config = {} }, excludeTableId, onChange }: FieldSettingsProps) {
  switch (type) {
    case 'single-select':
    case 'multi-select':
      return <OptionListEditor id={id} options={config.options ?? []} onChange={(options) => onChange({ ...config, options })} />
    case 'button':
      return <ButtonSetupEditor config={config} onChange={onChange} />
    case 'relation':
      return <RelationConfigEditor config={config} excludeTableId={excludeTableId} onChange={onChange} />
    case 'date':
      return (
        <div className={styles.settings}>
          <Check label="With a time" checked={!!config.withTime} onChange={(withTime) => onChange({ ...config, withTime })} />
        </div>
      )
    case 'number':
      return (
        <div className={styles.pair}>
          <TextField label="Before it" placeholder="£" value={config.prefix ?? ''} onChange={(prefix) => onChange({ ...config, prefix })} />
          <TextField label="After it" placeholder="kg" value={config.suffix ?? ''} onChange={(suffix) => onChange({ ...config, suffix })} />
        </div>
      )
    default:
      return null
  }
}
