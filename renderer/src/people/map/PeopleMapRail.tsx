// Beside the map: who is around, whose day ends and begins, and how large the departments are.
import { useState } from 'react'
import { dayOf } from '../../../../shared/people/team.ts'
import type { PresenceStatus } from '../../../../shared/service/people.ts'
import { PRESENCE } from '../../lib/stores/presence.ts'
import { type LivePerson, nameOf } from '../livePeople.ts'
import { LiveAvatar } from '../PersonAvatar.tsx'
import styles from './map.module.css'
import { hourText, type ViewProps } from './pieces.tsx'

const FIRST = 6
const MOST_NAMES = 4
const MOST_DEPARTMENTS = 6
const ORDER: readonly PresenceStatus[] = ['online', 'focus', 'away', 'busy']

const shortName = (person: LivePerson) => person.firstName || nameOf(person)
export function namesLine(people: readonly LivePerson[]): string {
  if (!people.length) return '—'
  const rest = people.length - MOST_NAMES
  return `${people.slice(0, MOST_NAMES).map(shortName).join(', ')}${rest > 0 ? ` +${rest}` : ''}`
}

export function departments(people: readonly LivePerson[]): [name: string, count: number][] {
  const counts = new Map<string, number>()
  for (const { department } of people) counts.set(department || 'Unassigned', (counts.get(department || 'Unassigned') ?? 0) + 1)
  return [...counts].sort((one, other) => other[1] - one[1]).slice(0, MOST_DEPARTMENTS)
}

export function PeopleMapRail({ data, now }: ViewProps) {
  const [isWhole, setWhole] = useState(false)
  const around = data.people
    .filter(({ liveStatus }) => liveStatus !== 'offline')
    .sort((a, b) => ORDER.indexOf(a.liveStatus) - ORDER.indexOf(b.liveStatus) || nameOf(a).localeCompare(nameOf(b)))
  const withLabel = (label: string) => data.people.filter((person) => dayOf(person, now)?.workLabel === label)
  const ending = withLabel('Wrapping up')
  const starting = withLabel('Early hours')
  const groups = departments(data.people)
  const largest = groups[0]?.[1] ?? 1
  return (
    <aside className={styles.rail}>
      <h2>Around right now</h2>
      {!around.length && <p className={styles.about}>No one is online right now.</p>}
      {around.slice(0, isWhole ? undefined : FIRST).map((person) => {
        const day = dayOf(person, now)
        return (
          <p key={person.accountId} className={styles.person}>
            <LiveAvatar person={person} size={26} />
            <span className={styles.words}>
              <b>
                {nameOf(person)}
                {person.isSelf && ' (you)'}
              </b>
              <small>{person.liveWorkingOn || person.title || PRESENCE[person.liveStatus].label}</small>
            </span>
            {day && <small>{hourText(day.hour)}</small>}
          </p>
        )
      })}
      {around.length > FIRST && (
        <button type="button" className={styles.more} onClick={() => setWhole(!isWhole)}>
          {isWhole ? 'Show less' : `Show ${around.length - FIRST} more online`}
        </button>
      )}
      <h2>Follow the sun</h2>
      {ending.length || starting.length ? (
        <dl>
          <dt>Wrapping up</dt>
          <dd>{namesLine(ending)}</dd>
          <dt>Starting their day</dt>
          <dd>{namesLine(starting)}</dd>
        </dl>
      ) : (
        <p className={styles.about}>No handoffs in motion right now.</p>
      )}
      <h2>By department</h2>
      {groups.map(([name, count]) => (
        <p key={name} className={styles.department}>
          <span>{name}</span>
          <small>{count}</small>
          <i style={{ width: `${(count / largest) * 100}%` }} />
        </p>
      ))}
    </aside>
  )
}
