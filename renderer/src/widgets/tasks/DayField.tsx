// A date field that stores only whole dates: while a year is typed, it reports 0002, 0020 and 0202 first.
import { type ComponentProps, useState } from 'react'
import { join } from '../../lib/kit/join.ts'
import { dayOf, timeOfDay } from './dates.ts'

export interface DayFieldProps extends Omit<ComponentProps<'input'>, 'value' | 'onChange'> {
  value: number | null
  /** The hour that the chosen day is stored with. */
  hour: number
  onChange: (time: number | null) => void
}

export function DayField({ value, hour, onChange, className, ...rest }: DayFieldProps) {
  const stored = dayOf(value)
  const [day, setDay] = useState(stored)
  const [shown, setShown] = useState(stored)
  if (shown !== stored) {
    setShown(stored)
    setDay(stored)
  }
  return (
    <input
      type="date"
      className={join('zv-field', className)}
      {...rest}
      value={day}
      data-empty={!day || undefined}
      onChange={({ target }) => {
        setDay(target.value)
        // A day or month that is being typed anew: the date is neither gone nor another one yet.
        if (target.validity.badInput) return
        const time = timeOfDay(target.value, hour)
        if (time !== undefined && target.value !== stored) onChange(time)
      }}
      onBlur={({ target }) => {
        // Half a date is not kept, so it must not stay in the field either.
        if (target.validity.badInput) target.value = stored
        setDay(stored)
      }}
    />
  )
}
