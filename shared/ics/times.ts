// Times, lengths and repetition rules as calendar files write them.
import { localZone, wallToUtc, type Zone } from './zones.ts'

export interface IcsTime {
  ms: number
  /** A date without a time, as midnight in UTC. */
  date: boolean
}
interface Property {
  value: string
  params: ReadonlyMap<string, string>
}
type FindZone = (name: string) => Zone

const TIME = /^(\d{4})(\d{2})(\d{2})(?:T(\d{2})(\d{2})(\d{2})?(Z)?)?$/i

/** Without any zone the time is one of this computer. `find` tells what the names of zones mean in this feed. */
export function parseIcsTime({ value, params }: Property, fallbackTz?: Zone | null, find: FindZone = (name) => name): IcsTime | null {
  const match = TIME.exec(value.trim())
  if (!match) return null
  const [year = 0, month = 0, day = 0, hour = 0, minute = 0, second = 0] = match.slice(1, 7).map((part) => Number(part ?? 0))
  const date = params.get('VALUE')?.toUpperCase() === 'DATE' || match[4] === undefined
  if (date) return { ms: Date.UTC(year, month - 1, day), date }
  const wall = Date.UTC(year, month - 1, day, hour, minute, second)
  if (match[7]) return { ms: wall, date }
  const named = params.get('TZID')
  return { ms: wallToUtc(wall, named ? find(named) : (fallbackTz ?? localZone())), date }
}

const DURATION = /^([+-])?P(?:(\d+)W)?(?:(\d+)D)?(?:T(?:(\d+)H)?(?:(\d+)M)?(?:(\d+)S)?)?$/
const UNITS = [604_800_000, 86_400_000, 3_600_000, 60_000, 1000]

export function parseDuration(value: string): number | null {
  const match = DURATION.exec(value.trim())
  if (!match) return null
  const length = UNITS.reduce((sum, unit, index) => sum + Number(match[index + 2] ?? 0) * unit, 0)
  return match[1] === '-' ? -length : length
}

export interface RecurrenceRule {
  freq: string
  interval: number
  count?: number
  until?: number
  /** The end names a day only, and so holds that whole day. */
  untilDate?: boolean
  /** Such as MO, 2TU or -1FR. */
  byDay: string[]
  byMonthDay: number[]
  byMonth: number[]
  bySetPos: number[]
  byYearDay: number[]
  byWeekNo: number[]
  byHour: number[]
  byMinute: number[]
  bySecond: number[]
  wkst?: string
}

export function parseRRule(value: string, fallbackTz?: Zone | null): RecurrenceRule | null {
  const parts = new Map<string, string>()
  for (const piece of value.split(';')) {
    const equals = piece.indexOf('=')
    if (equals > 0) parts.set(piece.slice(0, equals).trim().toUpperCase(), piece.slice(equals + 1))
  }
  const freq = parts.get('FREQ')
  if (!freq) return null
  const list = (name: string) => (parts.get(name) ?? '').split(',').filter((piece) => piece.trim())
  const numbers = (name: string) => list(name).map(Number).filter(Number.isFinite)
  const until = parts.has('UNTIL') ? parseIcsTime({ value: parts.get('UNTIL') ?? '', params: new Map() }, fallbackTz) : null
  const count = Number(parts.get('COUNT'))
  const wkst = parts.get('WKST')
  return {
    freq,
    interval: Math.max(1, Math.trunc(Number(parts.get('INTERVAL'))) || 1),
    ...(parts.has('COUNT') && Number.isFinite(count) && { count }),
    ...(until && { until: until.ms, untilDate: until.date }),
    byDay: list('BYDAY').map((day) => day.trim().toUpperCase()),
    byMonthDay: numbers('BYMONTHDAY'),
    byMonth: numbers('BYMONTH'),
    bySetPos: numbers('BYSETPOS'),
    byYearDay: numbers('BYYEARDAY'),
    byWeekNo: numbers('BYWEEKNO'),
    byHour: numbers('BYHOUR'),
    byMinute: numbers('BYMINUTE'),
    bySecond: numbers('BYSECOND'),
    ...(wkst && { wkst: wkst.trim().toUpperCase() }),
  }
}
