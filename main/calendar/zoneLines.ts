// A time zone as a calendar file describes it: whoever gets a series keeps its hour when the clocks change.
import { tzOffsetMs } from '../../shared/ics/zones.ts'

const WEEK_MS = 604_800_000
/** As far as the series is told in full; programs that know the zone by its name go on from there. */
const AHEAD_MS = 8 * 365 * 86_400_000

const two = (value: number) => String(Math.floor(value)).padStart(2, '0')
function offsetText(ms: number): string {
  const minutes = Math.abs(ms) / 60_000
  return `${ms < 0 ? '-' : '+'}${two(minutes / 60)}${two(minutes % 60)}`
}

/** The time of day that clocks there show, as calendar files write it. */
export const wallStamp = (ms: number, offset: number): string => new Date(ms + offset).toISOString().replace(/[-:]|\.\d+Z/g, '')

function observance(at: number, before: number, after: number): string[] {
  const kind = after > before ? 'DAYLIGHT' : 'STANDARD'
  return [
    `BEGIN:${kind}`,
    `DTSTART:${wallStamp(at, before)}`,
    `TZOFFSETFROM:${offsetText(before)}`,
    `TZOFFSETTO:${offsetText(after)}`,
    `END:${kind}`,
  ]
}

export function zoneLines(zone: string, from: number): string[] {
  const start = from - 2 * WEEK_MS
  const lines = observance(start, tzOffsetMs(start, zone), tzOffsetMs(start, zone))
  for (let at = start; at < from + AHEAD_MS; at += WEEK_MS) {
    const [before, after] = [tzOffsetMs(at, zone), tzOffsetMs(at + WEEK_MS, zone)]
    if (before === after) continue
    let [early, late] = [at, at + WEEK_MS]
    while (late - early > 60_000) {
      const middle = Math.round((early + late) / 120_000) * 60_000
      if (tzOffsetMs(middle, zone) === before) early = middle
      else late = middle
    }
    lines.push(...observance(late, before, after))
  }
  return ['BEGIN:VTIMEZONE', `TZID:${zone}`, ...lines, 'END:VTIMEZONE']
}
