// Above the hours: what fills whole days, such as holidays and journeys.
import { type CSSProperties, useRef, useState } from 'react'
import type { ExternalEvent } from '../../../../shared/records/calendar.ts'
import { startOfDay } from '../../../../shared/workItems/due.ts'
import { join } from '../../lib/kit/join.ts'
import { EventDetails } from './EventDetails.tsx'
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

function WholeDayEvent({ event, words, tint }: { event: ExternalEvent; words: string; tint: string }) {
  const button = useRef<HTMLButtonElement>(null)
  const [open, setOpen] = useState(false)
  return (
    <>
      <button
        ref={button}
        type="button"
        className={join('tinted', styles.wholeDay)}
        style={{ '--tint': tint } as CSSProperties}
        aria-expanded={open}
        data-tip={open ? undefined : [words, event.location].filter(Boolean).join(' — ')}
        onClick={() => setOpen(!open)}
      >
        {words}
      </button>
      {open && <EventDetails event={event} anchor={button} onClose={() => setOpen(false)} />}
    </>
  )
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
        <WholeDayEvent key={event.id} event={event} words={wordsOn(day, event)} tint={colours.get(event.calendarId) ?? ''} />
      ))}
      {rest.length > 0 && (
        <span className={styles.wholeDay} data-tip={rest.map((event) => wordsOn(day, event)).join(' · ')}>
          +{rest.length} more
        </span>
      )}
    </div>
  )
}
