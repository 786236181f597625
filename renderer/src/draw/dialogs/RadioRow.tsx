// A few choices in one row.
import { useId } from 'react'
import { Radio } from '../../lib/kit/Check.tsx'
import styles from './dialogs.module.css'

interface RadioRowProps<Value extends string> {
  name: string
  value: Value
  options: readonly (readonly [value: Value, label: string])[]
  onChange: (value: Value) => void
  /** When the dialog opens. */
  takesFocus?: boolean
}
export function RadioRow<Value extends string>({ name, value, options, onChange, takesFocus = false }: RadioRowProps<Value>) {
  const group = useId()
  return (
    <div role="radiogroup" aria-label={name} className={styles.choices}>
      {options.map(([own, label]) => (
        <Radio
          key={own}
          name={group}
          autoFocus={takesFocus && own === value}
          label={label}
          checked={own === value}
          onChange={() => onChange(own)}
        />
      ))}
    </div>
  )
}
