import { useRef } from 'react'
import { useKeptCaret } from '../kit/useKeptCaret.ts'
import type { CustomBlockField } from './formBlock.ts'
import styles from './sketch.module.css'

interface Props {
  field: CustomBlockField
  disabled?: boolean
  onValue(value: string | boolean): void
}

export function CustomBlockFieldView({ field, disabled, onValue }: Props) {
  const { type, label, required, options = [] } = field
  const value = typeof field.value === 'string' ? field.value : ''
  const box = useRef<HTMLInputElement & HTMLTextAreaElement>(null)
  useKeptCaret(box, value)
  if (type === 'heading') return <strong>{label}</strong>
  if (type === 'divider') return <hr />
  const name = label + (required ? ' *' : '')
  if (type === 'checkbox') {
    return (
      <label className={styles.tick}>
        <input type="checkbox" disabled={disabled} checked={field.value === true} onChange={(event) => onValue(event.target.checked)} />
        {name}
      </label>
    )
  }
  const own = { className: 'zv-field', disabled, required, value }
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: one of the three stands inside
    <label className={styles.entry}>
      <span>{name}</span>
      {type === 'textarea' ? (
        <textarea ref={box} {...own} onChange={(event) => onValue(event.target.value)} />
      ) : type === 'select' ? (
        <select {...own} onChange={(event) => onValue(event.target.value)}>
          <option value="">—</option>
          {options.map((option) => (
            <option key={option}>{option}</option>
          ))}
        </select>
      ) : (
        <input ref={box} {...own} type={type} onChange={(event) => onValue(event.target.value)} />
      )}
    </label>
  )
}
