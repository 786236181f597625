// What is known of an event in somebody else's calendar. It can only be read here.

import type { RefObject } from 'react'
import { counted } from '../../../../shared/counted.ts'
import type { ExternalEvent } from '../../../../shared/records/calendar.ts'
import { formatLongWeekday, formatTime } from '../../lib/dates.ts'
import { daysOfEvent } from '../../lib/daysOfEvent.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { Popover } from '../../lib/kit/Popover.tsx'
import { openAddress } from '../../lib/services/openAddress.ts'
import { useExternalCalendarsStore } from '../../lib/stores/calendars.ts'
import { LinkedText } from '../../mail/index.ts'
import styles from './WeekTimeGrid.module.css'

const ENTITIES: Readonly<Record<string, string>> = { amp: '&', lt: '<', gt: '>', quot: '"', nbsp: ' ', '#39': "'" }
/** Some services send their descriptions as a page. */
const plainWords = (text: string): string =>
  text
    .replace(/<br\s*\/?>|<\/(?:p|div|li|h\d)>/gi, '\n')
    .replace(/<\/?[a-z][^<>]*>/gi, '')
    .replace(/&(amp|lt|gt|quot|nbsp|#39);/g, (_, name: string) => ENTITIES[name] ?? '')
    .replace(/\n{3,}/g, '\n\n')
    .trim()

export function whenOfEvent(event: ExternalEvent): string {
  const { allDay, startMs, endMs } = event
  const days = daysOfEvent(event)
  const [first = startMs, last = first] = [days[0], days.at(-1)]
  if (allDay) return first === last ? `${formatLongWeekday(first)}, all day` : `${formatLongWeekday(first)} – ${formatLongWeekday(last)}`
  const end = first === last ? formatTime(endMs) : `${formatLongWeekday(endMs)}, ${formatTime(endMs)}`
  return `${formatLongWeekday(startMs)}, ${formatTime(startMs)} – ${end}`
}

const ANSWERS: Partial<Record<string, string>> = {
  accepted: 'You are going.',
  declined: 'You have declined.',
  tentative: 'You may come.',
  tentativelyAccepted: 'You may come.',
  needsAction: 'You have not answered yet.',
}

interface Props {
  event: ExternalEvent
  anchor: RefObject<Element | null>
  onClose(): void
}
export function EventDetails({ event, anchor, onClose }: Props) {
  const { title, location, organizer, attendees, selfResponse, description, conferenceUrl, url, calendarId } = event
  const calendar = useExternalCalendarsStore(({ calendars }) => calendars.find(({ id }) => id === calendarId)?.name)
  const answer = ANSWERS[selfResponse ?? '']
  const words = plainWords(description ?? '')
  const link = conferenceUrl ?? (location && /^https?:\/\/\S+$/i.test(location) ? location : null)
  return (
    <Popover anchor={anchor} label={title || 'Event'} className={styles.details} onClose={onClose}>
      <strong>{title || 'Untitled event'}</strong>
      <p>{whenOfEvent(event)}</p>
      {location && (
        <p>
          <LinkedText text={location} />
        </p>
      )}
      {organizer && <p>From {organizer}</p>}
      {attendees.length > 0 && (
        <p>
          {counted(attendees.length, 'guest')}: {attendees.map((one) => one.name || one.email).join(', ')}
        </p>
      )}
      {answer && <p>{answer}</p>}
      {words && (
        <div>
          <LinkedText text={words} />
        </div>
      )}
      {(link || url) && (
        <footer>
          {url && (
            <Button small onClick={() => void openAddress(url)}>
              Open its page
            </Button>
          )}
          {link && (
            <Button small tone="primary" icon="videocam" onClick={() => void openAddress(link)}>
              Join
            </Button>
          )}
        </footer>
      )}
      {calendar && <small>{calendar}</small>}
    </Popover>
  )
}
