// What the hours of the people suggest: who is reachable, who hands over to whom, who could meet, and who is alone.
import { useMemo } from 'react'
import { counted } from '../../../../shared/counted.ts'
import { dayOf, findTimezoneIsolated, followTheSunHandoffs, suggestConnections } from '../../../../shared/people/team.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { SectionCard } from '../../lib/page/SectionCard.tsx'
import { writeTo } from '../../messages/index.ts'
import { type LivePerson, nameOf } from '../livePeople.ts'
import { LiveAvatar } from '../PersonAvatar.tsx'
import styles from './map.module.css'
import type { ViewProps } from './pieces.tsx'

const MOST_REACHABLE = 10

export function CollabPersonButton({ person, context }: { person: LivePerson; context?: string | null }) {
  const words = (
    <>
      <LiveAvatar person={person} size={24} />
      <span className={styles.words}>
        <b>{nameOf(person)}</b>
        {context && <small>{context}</small>}
      </span>
    </>
  )
  if (person.isSelf) return <span className={styles.chip}>{words}</span>
  return (
    <button type="button" className={styles.chip} data-tip={`Message ${nameOf(person)}`} onClick={() => void writeTo(person.handle)}>
      {words}
    </button>
  )
}

function Coverage({ data, now }: ViewProps) {
  const days = data.people.map((person) => dayOf(person, now)).filter((day) => day !== null)
  if (!days.length) return <p>No one has a location set, so working hours are not known.</p>
  const working = days.filter((day) => day.working).length
  return (
    <p>
      {working} of {days.length} {days.length === 1 ? 'person is' : 'people are'} inside their working hours right now. The rest are before
      or after their day where they are.
    </p>
  )
}

export function CollaborationView({ data, now }: ViewProps) {
  const { people } = data
  const { handoffs, connections, isolated } = useMemo(
    () => ({
      handoffs: followTheSunHandoffs(people, now),
      connections: suggestConnections(people),
      isolated: findTimezoneIsolated(people),
    }),
    [people, now],
  )
  const reachable = people.filter(({ liveStatus, isSelf }) => !isSelf && (liveStatus === 'online' || liveStatus === 'away'))
  return (
    <div className={styles.hints}>
      <SectionCard title="Reachable right now" icon="sensors">
        <p>
          {reachable.length
            ? `${counted(reachable.length, 'person is', 'people are')} around and reachable.`
            : 'No one is online right now.'}
        </p>
        <div className={styles.chips}>
          {reachable.slice(0, MOST_REACHABLE).map((person) => (
            <CollabPersonButton key={person.accountId} person={person} />
          ))}
        </div>
      </SectionCard>
      <SectionCard title="Working-hours coverage" icon="schedule">
        <Coverage data={data} now={now} />
      </SectionCard>
      <SectionCard title="Follow-the-sun handoffs" icon="sunny">
        {!handoffs.length && <p>No handoffs to make right now. No one is wrapping up while a teammate is just coming online.</p>}
        {handoffs.map(({ from, to, sameTeam }) => (
          <div key={from.accountId} className={styles.pair}>
            <CollabPersonButton person={from} context="wrapping up" />
            <SymbolIcon name="arrow_forward" size={16} />
            <CollabPersonButton person={to} context={sameTeam ? 'starting, same team' : 'starting'} />
          </div>
        ))}
      </SectionCard>
      <SectionCard title="Suggested connections" icon="handshake">
        {!connections.length && <p>No new cross-team connections to suggest. The people whose hours overlap already share a team.</p>}
        {connections.map(({ a, b, overlapHours }) => (
          <div key={`${a.accountId} ${b.accountId}`} className={styles.pair}>
            <CollabPersonButton person={a} context={a.department} />
            <small>{overlapHours}h overlap</small>
            <CollabPersonButton person={b} context={b.department} />
          </div>
        ))}
      </SectionCard>
      <SectionCard title="Isolated by time zone" icon="nightlight">
        {isolated.length ? (
          <p>
            These teammates share only a little of their day with the rest of the team. A check-in or an async ritual keeps them in the
            loop.
          </p>
        ) : (
          <p>No one is isolated by time zone. The team overlaps well.</p>
        )}
        <div className={styles.chips}>
          {isolated.map(({ person, medianOverlap }) => (
            <CollabPersonButton key={person.accountId} person={person} context={`${medianOverlap}h overlap`} />
          ))}
        </div>
      </SectionCard>
    </div>
  )
}
