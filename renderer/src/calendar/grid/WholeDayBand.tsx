// Above the hours: what fills whole days, such as holidays and journeys.
import type { CSSProperties } from 'react'
import type { ExternalEvent } from '../../../../shared/records/calendar.ts'
import { startOfDay } from '../../../../shared/workItems/due.ts'
import { join } from '../../lib/kit/join.ts'
import { shortTime } from './geometry.ts'
import styles from './WeekTimeGrid.module.css'

const DAY_MS = 86_400_000
/** Longer ones would cover all that is between their ends. */
export const fillsDays = ({ allDay, startMs, endMs }: ExternalEvent): boolean => allDay || endMs - startMs >= DAY_MS

function wordsOn(day: number, { title, allDay, startMs, endMs }: ExternalEvent): string {
  const name = title || 'Untitled event'
  if (!allDay && startOfDay(startMs) === day) return `${shortTime(startMs)} ${name}`
  if (!allDay && startOfDay(endMs) === day) return `${name} until ${shortTime(endMs)}`
  return name
}

interface Props {
  events: readonly ExternalEvent[]
  /** Its midnight. */
  day: number
  colours: ReadonlyMap<string | null, string>
  most: number
}
export function WholeDayBand({ events, day, colours, most }: Props) {
  // One line for the rest, unless it would take the place of a single event.
  const shown = events.length > most ? events.slice(0, most - 1) : events
  const rest = events.slice(shown.length)
  return (
    <div className={styles.whole}>
      {shown.map((event) => (
        <span
          key={event.id}
          className={join('tinted', styles.wholeDay)}
          style={{ '--tint': colours.get(event.calendarId) ?? '' } as CSSProperties}
          data-tip={[wordsOn(day, event), event.location].filter(Boolean).join(' — ')}
        >
          {wordsOn(day, event)}
        </span>
      ))}
      {rest.length > 0 && (
        <span className={styles.wholeDay} data-tip={rest.map((event) => wordsOn(day, event)).join(' · ')}>
          +{rest.length} more
        </span>
      )}
    </div>
  )
}
