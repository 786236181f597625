// What plans need of days beside the words for them.
import { dayOf, startOfDay } from '../../../shared/plans/days.ts'
import { readDateField as readDate } from '../lib/dates.ts'

/** The day a field names; nothing while the year is still being typed. */
export function readDateField(text: string): number | null {
  const time = readDate(text)
  return time === null ? null : dayOf(time)
}

export const today = (now = Date.now()): number => startOfDay(dayOf(now))
export const amount = new Intl.NumberFormat(undefined, { maximumFractionDigits: 2 })
