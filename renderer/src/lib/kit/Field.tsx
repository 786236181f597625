// A label above a control and one sentence below it: a hint, or what to do about a wrong value.
import { type ComponentProps, type ReactNode, useId } from 'react'
import { glyphOf } from '../icons/SymbolIcon.tsx'
import styles from './Field.module.css'
import { join } from './join.ts'

interface FieldTexts {
  /** Without one the control needs an `aria-label`. */
  label?: ReactNode
  hint?: ReactNode
  /** Set it when the user has left the field, never while they type. */
  error?: ReactNode
}
interface ControlIds {
  id: string
  'aria-describedby'?: string
  'aria-invalid'?: true
}

export interface FieldProps extends FieldTexts {
  id?: string
  className?: string
  children: (ids: ControlIds) => ReactNode
}

export function Field({ label, hint, error, id: given, className, children }: FieldProps) {
  const own = useId()
  const id = given ?? own
  const note = error || hint
  return (
    <div className={join(styles.field, className)}>
      {label && (
        <label className={styles.label} htmlFor={id}>
          {label}
        </label>
      )}
      {children({ id, ...(note ? { 'aria-describedby': `${id}-note` } : {}), ...(error ? { 'aria-invalid': true as const } : {}) })}
      {note && (
        <p id={`${id}-note`} className={join(styles.note, error ? styles.bad : undefined)} role={error ? 'alert' : undefined}>
          {note}
        </p>
      )}
    </div>
  )
}

interface Valued<Value extends string = string> {
  value: Value
  onChange: (value: Value) => void
}
type Rest<T extends 'input' | 'textarea' | 'select'> = Omit<ComponentProps<T>, 'value' | 'onChange'> & FieldTexts & Valued

export function TextField({ label, hint, error, id, className, onChange, ...rest }: Rest<'input'>) {
  return (
    <Field {...{ label, hint, error, id, className }}>
      {(ids) => <input type="text" className="zv-field" {...rest} {...ids} onChange={(event) => onChange(event.target.value)} />}
    </Field>
  )
}

export function TextArea({ label, hint, error, id, className, onChange, rows = 3, ...rest }: Rest<'textarea'>) {
  return (
    <Field {...{ label, hint, error, id, className }}>
      {(ids) => <textarea className="zv-field" rows={rows} {...rest} {...ids} onChange={(event) => onChange(event.target.value)} />}
    </Field>
  )
}

export interface SelectOption<Value extends string = string> {
  value: Value
  label: string
  icon?: string
  disabled?: boolean
}

/** `options`, or `<option>` elements as children where they need groups. */
export function SelectField<Value extends string>({
  label,
  hint,
  error,
  id,
  className,
  onChange,
  options,
  children,
  ...rest
}: Omit<Rest<'select'>, keyof Valued> & Valued<Value> & { options?: readonly SelectOption<Value>[] }) {
  return (
    <Field {...{ label, hint, error, id, className }}>
      {(ids) => (
        <select className="zv-field" {...rest} {...ids} onChange={(event) => onChange(event.target.value as Value)}>
          {children}
          {options?.map((option) => (
            <option key={option.value} value={option.value} disabled={option.disabled} data-icon={option.icon && glyphOf(option.icon)}>
              {option.label}
            </option>
          ))}
        </select>
      )}
    </Field>
  )
}
