// A day that is stored as it is chosen.
import type { ComponentProps } from 'react'
import { Field, type TextField } from './Field.tsx'
import { useTypedDay } from './useTypedDay.ts'

type Props = Omit<ComponentProps<typeof TextField>, 'onChange' | 'type'> & { onChange: (day: string) => unknown }

export function DateField({ label, hint, error, id, className, value, onChange, ...rest }: Props) {
  const typed = useTypedDay(value, onChange)
  return (
    <Field {...{ label, hint, error, id, className }}>
      {(ids) => <input type="date" className="zv-field" {...rest} {...ids} {...typed} />}
    </Field>
  )
}
