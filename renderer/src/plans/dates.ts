// What plans need of days beside the words for them.
import { dayOf, startOfDay } from '../../../shared/plans/days.ts'
import { readDateField as readDate } from '../lib/dates.ts'

/** The day a field names; nothing while the year is still being typed. */
export function readDateField(text: string): number | null {
  const time = readDate(text)
  return time === null ? null : dayOf(time)
}

export const today = (now = Date.now()): number => startOfDay(dayOf(now))
const whole = new Intl.NumberFormat(undefined, { maximumFractionDigits: 0 })
const exact = new Intl.NumberFormat(undefined, { minimumFractionDigits: 2, maximumFractionDigits: 2 })
/** Money: without cents, or with both places of them. */
export const amount = { format: (value: number): string => (Number.isInteger(value) ? whole : exact).format(value) }
