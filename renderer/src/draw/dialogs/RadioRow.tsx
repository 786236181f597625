// A few choices in one row.
import { useId } from 'react'
import { Radio } from '../../lib/kit/Check.tsx'
import styles from './dialogs.module.css'

interface RadioRowProps<Value extends string> {
  name: string
  value: Value
  options: readonly (readonly [value: Value, label: string])[]
  onChange: (value: Value) => void
}
export function RadioRow<Value extends string>({ name, value, options, onChange }: RadioRowProps<Value>) {
  const group = useId()
  return (
    <div role="radiogroup" aria-label={name} className={styles.choices}>
      {options.map(([own, label]) => (
        <Radio key={own} name={group} label={label} checked={own === value} onChange={() => onChange(own)} />
      ))}
    </div>
  )
}
