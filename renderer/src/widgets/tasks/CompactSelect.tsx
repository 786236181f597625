// A small drop-down for a field among others.
import { SelectField, type SelectOption } from '../../lib/kit/Field.tsx'
import { join } from '../../lib/kit/join.ts'
import styles from './fields.module.css'

export interface CompactSelectProps {
  value: string
  onChange: (value: string) => void
  options: readonly SelectOption[]
  title: string
  fullWidth?: boolean
}

export const CompactSelect = ({ value, onChange, options, title, fullWidth }: CompactSelectProps) => (
  <SelectField
    className={join(styles.select, fullWidth && styles.full)}
    aria-label={title}
    data-tip={title}
    value={value}
    options={options}
    onChange={onChange}
  />
)
