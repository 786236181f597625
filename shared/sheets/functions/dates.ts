// Dates and times. A date is a text such as 2024-03-05; functions that give one give it so.
import type { Run } from '../engine/run.ts'
import { DAY, dateText, fail, isoDate, parseDateText, readTime, timeText, toText, type Value } from '../values.ts'
import { type Arguments, block, count, define, type FunctionTable, text } from './define.ts'

const time = (value: Value): number => parseDateText(toText(value)) ?? fail('#VALUE!')
const moment = (args: Arguments, run: Run, at: number): number => time(args[at]?.value(run) ?? '')
const dayOf = (when: number) => Math.floor(when / DAY)
const day = (args: Arguments, run: Run, at: number) => dayOf(moment(args, run, at))
const dayText = (dayNumber: number) => dateText(dayNumber * DAY)

const part = (about: string, read: (date: Date) => number) => define('date', about, (args, run) => read(new Date(moment(args, run, 0))))
/** A time may stand without a day, as "17:30" or as the number that formulas make of it. */
const timePart = (about: string, read: (date: Date) => number) =>
  define('time', about, (args, run) => {
    const given = args[0]?.value(run) ?? ''
    const days = typeof given === 'number' ? given : readTime(toText(given))
    return read(new Date(days === undefined ? time(given) : Math.round(days * 86_400) * 1000))
  })

/** The same day so many months away, or the last one of a shorter month. */
function addMonths(when: number, months: number): number {
  const date = new Date(when)
  const [year, month] = [date.getUTCFullYear(), date.getUTCMonth() + months]
  const last = new Date(Date.UTC(year, month + 1, 0)).getUTCDate()
  return Date.UTC(year, month, Math.min(date.getUTCDate(), last))
}

function makeDate(args: Arguments, run: Run): string {
  const year = count(args, run, 0)
  if (year < 0 || year > 9999) return fail('#NUM!')
  const date = new Date(0)
  // Two digits mean the last century, as in other spreadsheets. Older years are their own: days before 1900 are known here.
  date.setUTCFullYear(year < 100 ? year + 1900 : year, count(args, run, 1) - 1, count(args, run, 2))
  return dateText(date.getTime())
}

/** 0 is Monday. */
const weekdayOf = (dayNumber: number) => (((dayNumber + 3) % 7) + 7) % 7

/** The first day of the week by the codes of WEEKDAY and WEEKNUM, 0 for Monday. */
function weekStart(code: number): number {
  if (code === 1 || code === 17) return 6
  if (code === 2) return 0
  return code >= 11 && code <= 16 ? code - 11 : fail('#NUM!')
}

function weekday(args: Arguments, run: Run): number {
  const code = count(args, run, 1, 1)
  const today = weekdayOf(day(args, run, 0))
  return code === 3 ? today : ((today - weekStart(code) + 7) % 7) + 1
}

function weekNumber(args: Arguments, run: Run): number {
  const code = count(args, run, 1, 1)
  const today = day(args, run, 0)
  if (code === 21) {
    // The week belongs to the year of its Thursday.
    const thursday = today - weekdayOf(today) + 3
    return Math.floor((thursday - dayOf(Date.UTC(new Date(thursday * DAY).getUTCFullYear(), 0, 1))) / 7) + 1
  }
  const newYear = dayOf(Date.UTC(new Date(today * DAY).getUTCFullYear(), 0, 1))
  return Math.floor((today - newYear + ((weekdayOf(newYear) - weekStart(code) + 7) % 7)) / 7) + 1
}

function difference(args: Arguments, run: Run): number {
  const [from, to] = [day(args, run, 0), day(args, run, 1)]
  if (from > to) return fail('#NUM!')
  const [start, end] = [new Date(from * DAY), new Date(to * DAY)]
  const months =
    (end.getUTCFullYear() - start.getUTCFullYear()) * 12 +
    end.getUTCMonth() -
    start.getUTCMonth() -
    (end.getUTCDate() < start.getUTCDate() ? 1 : 0)
  switch (text(args, run, 2).trim().toUpperCase()) {
    case 'D':
      return to - from
    case 'M':
      return months
    case 'Y':
      return Math.floor(months / 12)
    case 'YM':
      return months % 12
    case 'MD':
      return to - dayOf(addMonths(from * DAY, months))
    case 'YD':
      return to - dayOf(addMonths(from * DAY, Math.floor(months / 12) * 12))
    default:
      return fail('#NUM!')
  }
}

function holidays(args: Arguments, run: Run, at: number): Set<number> {
  const days = new Set<number>()
  if (args[at])
    block(args, run, at).each((element) => {
      if (element !== null && element !== '' && typeof element !== 'object') days.add(dayOf(time(element)))
    })
  return days
}

const isWorkday = (dayNumber: number, free: ReadonlySet<number>) => weekdayOf(dayNumber) < 5 && !free.has(dayNumber)

function addWorkdays(args: Arguments, run: Run): string {
  const [start, days, free] = [day(args, run, 0), count(args, run, 1), holidays(args, run, 2)]
  const step = days < 0 ? -1 : 1
  if (Math.abs(days) > 3_000_000) return fail('#NUM!')
  run.spend(Math.abs(days))
  let current = start
  for (let left = Math.abs(days); left > 0; ) {
    current += step
    if (isWorkday(current, free)) left -= 1
  }
  return dayText(current)
}

function countWorkdays(args: Arguments, run: Run): number {
  const [one, other, free] = [day(args, run, 0), day(args, run, 1), holidays(args, run, 2)]
  const [from, to] = one <= other ? [one, other] : [other, one]
  run.spend(to - from)
  let days = 0
  for (let current = from; current <= to; current++) if (isWorkday(current, free)) days += 1
  return one <= other ? days : -days
}

/** The user's own clock, as a text without a zone. */
function localMoment(now: Date): number {
  const moment = new Date(0)
  moment.setUTCFullYear(now.getFullYear(), now.getMonth(), now.getDate())
  moment.setUTCHours(now.getHours(), now.getMinutes(), now.getSeconds())
  return moment.getTime()
}

export const dateFunctions: FunctionTable = {
  TODAY: define('', 'The date of today.', (_, run) => isoDate(localMoment(run.now()))),
  NOW: define('', 'Date and time of the last change.', (_, run) => new Date(localMoment(run.now())).toISOString().slice(0, 19)),
  DATE: define('year, month, day', 'A date from its parts.', makeDate),
  TIME: define('hour, minute, second', 'A time of day from its parts.', (args, run) => {
    const seconds = count(args, run, 0) * 3600 + count(args, run, 1) * 60 + count(args, run, 2)
    return seconds < 0 ? fail('#NUM!') : timeText((seconds % 86_400) / 86_400)
  }),
  DATEVALUE: define('text', 'A text read as a date.', (args, run) => isoDate(moment(args, run, 0))),
  YEAR: part('The year of a date.', (date) => date.getUTCFullYear()),
  MONTH: part('The month of a date, 1 to 12.', (date) => date.getUTCMonth() + 1),
  DAY: part('The day of the month.', (date) => date.getUTCDate()),
  HOUR: timePart('The hour of a time, 0 to 23.', (date) => date.getUTCHours()),
  MINUTE: timePart('The minute of a time.', (date) => date.getUTCMinutes()),
  SECOND: timePart('The second of a time.', (date) => date.getUTCSeconds()),
  WEEKDAY: define('date, [first day]', 'The day of the week; 1 is Sunday, or Monday with 2 as second argument.', weekday),
  WEEKNUM: define('date, [first day]', 'The week of the year; 21 as second argument gives ISO weeks.', weekNumber),
  DAYS: define('end, start', 'The days between two dates.', (args, run) => day(args, run, 0) - day(args, run, 1)),
  DATEDIF: define('start, end, unit', 'Whole years, months or days between two dates: "Y", "M" or "D".', difference),
  EDATE: define('date, months', 'The same day some months away.', (args, run) =>
    isoDate(addMonths(moment(args, run, 0), count(args, run, 1))),
  ),
  EOMONTH: define('date, months', 'The last day of a month some months away.', (args, run) => {
    const date = new Date(moment(args, run, 0))
    return isoDate(Date.UTC(date.getUTCFullYear(), date.getUTCMonth() + count(args, run, 1) + 1, 0))
  }),
  WORKDAY: define('date, days, [holidays]', 'The date so many working days away.', addWorkdays),
  NETWORKDAYS: define('start, end, [holidays]', 'The working days from one date to another.', countWorkdays),
}
