import { formatFullMoment, formatTimeOrDay } from '../lib/dates.ts'

/** As short as the list has room for; nothing for a letter without a date. */
export const mailDate = (date: number): string => (date ? formatTimeOrDay(date) : '')
export const fullMailDate = (date: number): string => (date ? formatFullMoment(date) : '')
