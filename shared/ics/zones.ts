// Times of day in time zones. Feeds name these in many ways.
import { WINDOWS_ZONES } from './windowsZones.ts'

/** A name the platform knows, or rules of the feed's own. */
export type Zone = string | { offsetAt(utcMs: number): number }

interface KnownZone {
  format: Intl.DateTimeFormat
  offsets: Map<number, number>
}
const QUARTER = 900_000
const DAY = 86_400_000
const known = new Map<string, KnownZone | null>()

function findZone(name: string): KnownZone | null {
  let zone = known.get(name)
  if (zone !== undefined) return zone
  try {
    const parts = { year: 'numeric', month: '2-digit', day: '2-digit', hour: '2-digit', minute: '2-digit', second: '2-digit' } as const
    zone = { format: new Intl.DateTimeFormat('en-US', { timeZone: name, hourCycle: 'h23', ...parts }), offsets: new Map() }
  } catch {
    zone = null
  }
  known.set(name, zone)
  return zone
}

/** Milliseconds east of UTC at that moment; 0 for a name nobody knows. */
export function tzOffsetMs(utcMs: number, tz: Zone): number {
  if (typeof tz !== 'string') return tz.offsetAt(utcMs)
  const zone = findZone(tz)
  if (!zone || !Number.isFinite(utcMs)) return 0
  // Clocks change at quarters of an hour, and asking the formatter each time would take most of a feed's time.
  const quarter = Math.floor(utcMs / QUARTER)
  let offset = zone.offsets.get(quarter)
  if (offset === undefined) {
    offset = askOffset(quarter * QUARTER, zone.format)
    zone.offsets.set(quarter, offset)
  }
  return offset
}

function askOffset(utcMs: number, format: Intl.DateTimeFormat): number {
  try {
    const part = Object.fromEntries(format.formatToParts(utcMs).map(({ type, value }) => [type, Number(value)]))
    const { year = 0, month = 1, day = 1, hour = 0, minute = 0, second = 0 } = part
    return Date.UTC(year, month - 1, day, hour, minute, second) - utcMs
  } catch {
    return 0
  }
}

/** `wall`: a time of day read as if it were UTC. A time that occurs twice is the first; a skipped one takes the offset before the gap. */
export function wallToUtc(wall: number, tz: Zone): number {
  const before = tzOffsetMs(wall - DAY, tz)
  const after = tzOffsetMs(wall + DAY, tz)
  if (before === after || tzOffsetMs(wall - before, tz) === before) return wall - before
  return tzOffsetMs(wall - after, tz) === after ? wall - after : wall - before
}

export const localZone = (): string => Intl.DateTimeFormat().resolvedOptions().timeZone

/** What the name means: as it is, as Windows calls it, or with a registry in front of it. Null when none of these is known. */
export function resolveZoneName(name: string): string | null {
  if (findZone(name)) return name
  const windows = Object.hasOwn(WINDOWS_ZONES, name) ? WINDOWS_ZONES[name] : undefined
  if (windows && findZone(windows)) return windows
  const parts = name.split('/').filter(Boolean)
  return [3, 2].map((count) => parts.slice(-count).join('/')).find((end) => end !== name && findZone(end)) ?? null
}
