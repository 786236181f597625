// What stands beside the user's blocks: events of other calendars, which are only read, and proposals, which are not booked yet.

import { type CSSProperties, useRef, useState } from 'react'
import type { PlanGhost } from '../../../../shared/planner/place.ts'
import type { ExternalEvent } from '../../../../shared/records/calendar.ts'
import { formatTime } from '../../lib/dates.ts'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { join } from '../../lib/kit/join.ts'
import { openAddress } from '../../lib/services/openAddress.ts'
import { EventDetails } from './EventDetails.tsx'
import { type BoxSize, type Lane, laneStyle } from './geometry.ts'
import styles from './WeekTimeGrid.module.css'

const PROVIDERS: Partial<Record<string, string>> = { meet: 'Google Meet', zoom: 'Zoom', teams: 'Teams' }
const GOING: Partial<Record<string, string>> = {
  accepted: ' · going',
  declined: ' · declined',
  tentative: ' · maybe',
  tentativelyAccepted: ' · maybe',
}
const guests = (count: number) => `${count} ${count === 1 ? 'guest' : 'guests'}`

export interface OutsideEventCardProps {
  event: ExternalEvent
  tint: string
  box: BoxSize
  lane?: Lane
  justDragged: () => boolean
}
/** A press shows all that is known of it; a drag over it draws new time, as everywhere. */
export function OutsideEventCard({ event, tint, box, lane, justDragged }: OutsideEventCardProps) {
  const card = useRef<HTMLDivElement>(null)
  const [open, setOpen] = useState(false)
  const { title, location, organizer, attendees, selfResponse, conferenceUrl, conferenceKind } = event
  const name = title || 'Untitled event'
  const tip = [
    name,
    `${formatTime(event.startMs)} – ${formatTime(event.endMs)}`,
    location,
    organizer,
    attendees.length && `${guests(attendees.length)}: ${attendees.map((one) => one.name || one.email).join(', ')}`,
    selfResponse && selfResponse !== 'needsAction' && `You: ${selfResponse}`,
  ]
  const provider = PROVIDERS[conferenceKind ?? '']
  return (
    <div
      ref={card}
      className={join('tinted', styles.event, box.tight && styles.tight, selfResponse === 'declined' && styles.past)}
      style={{ '--tint': tint, top: box.top, height: box.height, ...laneStyle(lane) } as CSSProperties}
      data-tip={open ? undefined : tip.filter(Boolean).join(' — ')}
    >
      <button
        type="button"
        className={styles.read}
        aria-label={`${name}: details`}
        aria-expanded={open}
        data-draws=""
        onClick={() => justDragged() || setOpen(!open)}
      />
      <b>{name}</b>
      {box.height >= 34 && location && <small>{location}</small>}
      {box.height >= 46 && attendees.length > 0 && (
        <small>
          {guests(attendees.length)}
          {GOING[selfResponse ?? '']}
        </small>
      )}
      {conferenceUrl && (
        <div className={styles.tools}>
          <IconButton
            small
            icon="videocam"
            label={provider ? `Join this ${provider} call` : 'Join this call'}
            onClick={() => void openAddress(conferenceUrl)}
          />
        </div>
      )}
      {open && <EventDetails event={event} anchor={card} onClose={() => setOpen(false)} />}
    </div>
  )
}

export interface GhostCardProps {
  ghost: PlanGhost
  box: BoxSize
  lane?: Lane
  onRemove?: (itemId: string) => void
}

export function GhostCard({ ghost: { itemId, title, reason }, box, lane, onRemove }: GhostCardProps) {
  return (
    <div
      className={join(styles.ghost, box.tight && styles.tight)}
      style={{ top: box.top, height: box.height, ...laneStyle(lane) }}
      data-tip={`${title} — ${reason} (proposed; accept to book)`}
    >
      <b>{title}</b>
      {box.height >= 34 && <small>{reason}</small>}
      {onRemove && (
        <div className={styles.tools} onPointerDown={(event) => event.stopPropagation()}>
          <IconButton small icon="close" label="Drop this proposal" onClick={() => onRemove(itemId)} />
        </div>
      )}
    </div>
  )
}
