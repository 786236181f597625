// What the pages of the map share: a day as a bar, a person as a row, and the ways to reach them.
import { dayBarGradient, type LocalDay, localDay } from '../../../../shared/people/daylight.ts'
import { dayOf } from '../../../../shared/people/team.ts'
import type { WorkWindow } from '../../../../shared/service/orgs.ts'
import { formatTime } from '../../lib/dates.ts'
import { Chip } from '../../lib/kit/Chip.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { join } from '../../lib/kit/join.ts'
import { usePeopleCalls } from '../../lib/services/callPeople.ts'
import { PRESENCE } from '../../lib/stores/presence.ts'
import { writeTo } from '../../messages/index.ts'
import { type LivePerson, nameOf } from '../livePeople.ts'
import { LiveAvatar } from '../PersonAvatar.tsx'
import styles from './map.module.css'

/** A local hour as the user's clock writes it. */
export function hourText(hour: number | null): string {
  if (hour === null) return '—'
  const minutes = Math.floor(hour * 60 + 1e-6)
  return formatTime(new Date(2000, 0, 3, Math.floor(minutes / 60) % 24, minutes % 60).getTime())
}

interface DayBarProps {
  lat: number
  lng: number
  tzOffsetMin: number
  work: WorkWindow
  now: number
  labels?: boolean
  height?: number
}
export function DayBar({ lat, lng, tzOffsetMin, work, now, labels = false, height = 8 }: DayBarProps) {
  const day = localDay({ lat, lng }, tzOffsetMin, now, work)
  const percent = (hour: number) => `${(hour / 24) * 100}%`
  return (
    <div className={styles.day}>
      <div className={styles.bar} style={{ height, background: dayBarGradient(day) }}>
        <span style={{ left: percent(work.start), width: percent(Math.max(0, work.end - work.start)) }} />
        <i style={{ left: percent(day.hour) }} />
      </div>
      {labels && (
        <p>
          <span>↑ {hourText(day.sunrise)}</span>
          <span>
            {day.label} · {hourText(day.hour)}
          </span>
          <span>↓ {hourText(day.sunset)}</span>
        </p>
      )}
    </div>
  )
}

interface ActionsProps {
  person: LivePerson
  afterHours: boolean
  className?: string
}
export function PersonActions({ person, afterHours, className }: ActionsProps) {
  const { call, knock } = usePeopleCalls()
  if (person.isSelf || person.liveStatus === 'offline') return null
  const { accountId, handle } = person
  const name = nameOf(person)
  // The row beneath has a meaning of its own.
  const run = (work: () => unknown) => (event: React.MouseEvent) => {
    event.stopPropagation()
    work()
  }
  return (
    <span className={join(styles.actions, className)}>
      <IconButton icon="forum" label={`Message ${name}`} onClick={run(() => writeTo(handle))} />
      {knock && (
        <IconButton
          icon={afterHours ? 'bedtime' : 'door_front'}
          label={`Knock ${name}${afterHours ? ' (it is after hours for them)' : ''}`}
          onClick={run(() => knock({ accountId, handle }))}
        />
      )}
      {call && <IconButton icon="videocam" label={`Call ${name}`} onClick={run(() => call({ accountId, handle }, 'video'))} />}
    </span>
  )
}

export const isAfterHours = (day: LocalDay | null): boolean => day !== null && !day.working

interface PersonProps {
  person: LivePerson
  now: number
}
export function PersonRow({ person, now }: PersonProps) {
  const day = dayOf(person, now)
  const words = person.liveWorkingOn || person.title || PRESENCE[person.liveStatus].label
  return (
    <li className={styles.person}>
      <LiveAvatar person={person} size={28} />
      <span className={styles.words}>
        <b>
          {nameOf(person)}
          {person.isSelf && ' (you)'} {person.role === 'guest' && <Chip>Guest</Chip>}
        </b>
        <small>
          {words}
          {person.department && ` · ${person.department}`}
        </small>
      </span>
      {day && (
        <span className={styles.clock}>
          {hourText(day.hour)}
          <small className={join(day.working && styles.working)}>{day.workLabel}</small>
        </span>
      )}
      <PersonActions person={person} afterHours={isAfterHours(day)} />
    </li>
  )
}

export function PersonCard({ person, now }: PersonProps) {
  const day = dayOf(person, now)
  const { lat, lng, tzOffsetMin, workWindow, title, department, city } = person
  return (
    <>
      <header>
        <LiveAvatar person={person} size={34} />
        <span className={styles.words}>
          <b>{nameOf(person)}</b>
          <small>
            {title || PRESENCE[person.liveStatus].label}
            {department && ` · ${department}`}
          </small>
        </span>
      </header>
      {day && lat !== null && lng !== null && tzOffsetMin !== null && (
        <>
          <DayBar {...{ lat, lng, tzOffsetMin, now }} work={workWindow} />
          <p className={styles.when}>
            <b>{hourText(day.hour)}</b> local · {day.workLabel}
            {city && ` · ${city}`}
          </p>
        </>
      )}
      <PersonActions person={person} afterHours={isAfterHours(day)} />
    </>
  )
}

export interface ViewProps {
  data: import('../livePeople.ts').LivePeople
  now: number
}
