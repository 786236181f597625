// Zones that a feed describes itself, for names nobody else knows.
import { type ContentLine, unescapeText } from './lines.ts'
import { expandRecurrence } from './recurrence.ts'
import { parseIcsTime, parseRRule } from './times.ts'
import type { Zone } from './zones.ts'

/** The properties of one period of a zone: standard time or summer time. */
export type Observance = readonly ContentLine[]

const YEAR = 366 * 86_400_000
const propertyOf = (lines: Observance, name: string) => lines.find((line) => line.name === name)?.value ?? ''

function readOffset(value: string): number | null {
  const match = /^([+-])(\d{2})(\d{2})(\d{2})?$/.exec(value.trim())
  if (!match) return null
  const [hours = 0, minutes = 0, seconds = 0] = match.slice(2).map((part) => Number(part ?? 0))
  return (match[1] === '-' ? -1 : 1) * ((hours * 60 + minutes) * 60 + seconds) * 1000
}

/** Null when nothing readable is there. `until`: the last moment anybody will ask about. */
export function zoneFromFeed(observances: readonly Observance[], until: number): Zone | null {
  const changes = observances.flatMap((lines) => {
    const before = readOffset(propertyOf(lines, 'TZOFFSETFROM'))
    const after = readOffset(propertyOf(lines, 'TZOFFSETTO'))
    const start = parseIcsTime({ value: unescapeText(propertyOf(lines, 'DTSTART')), params: new Map() }, 'UTC')
    if (before === null || after === null || !start) return []
    const rule = parseRRule(propertyOf(lines, 'RRULE'), 'UTC')
    const first = Math.max(start.ms, 0)
    const starts = rule ? [start.ms, ...expandRecurrence(start.ms, rule, first, until + YEAR, { tz: 'UTC' })] : [start.ms]
    return starts.map((wall) => ({ at: wall - before, before, after }))
  })
  changes.sort((a, b) => a.at - b.at)
  const [first] = changes
  if (!first) return null
  return { offsetAt: (utcMs) => changes.findLast(({ at }) => at <= utcMs)?.after ?? first.before }
}
