// A date field that stores a day with its hour.
import type { ComponentProps } from 'react'
import { join } from '../../lib/kit/join.ts'
import { useTypedDay } from '../../lib/kit/useTypedDay.ts'
import { dayOf, timeOfDay } from './dates.ts'

export interface DayFieldProps extends Omit<ComponentProps<'input'>, 'value' | 'onChange'> {
  value: number | null
  /** The hour that the chosen day is stored with. */
  hour: number | 'end'
  onChange: (time: number | null) => void
}

export function DayField({ value, hour, onChange, className, ...rest }: DayFieldProps) {
  const typed = useTypedDay(dayOf(value), (day) => {
    const time = timeOfDay(day, hour)
    if (time !== undefined) onChange(time)
  })
  return <input type="date" className={join('zv-field', className)} {...rest} {...typed} data-empty={!typed.value || undefined} />
}
