// The people of an organisation by office.
import { counted } from '../../../../shared/counted.ts'
import type { Office } from '../../../../shared/service/orgs.ts'
import { SectionCard } from '../../lib/page/SectionCard.tsx'
import { byStatusAndName, type LivePerson } from '../livePeople.ts'
import styles from './map.module.css'
import { DayBar, PersonRow, type ViewProps } from './pieces.tsx'

function OfficeCard({ office, people, data, now }: ViewProps & { office: Office | null; people: readonly LivePerson[] }) {
  const count = (status: LivePerson['liveStatus']) => people.filter(({ liveStatus }) => liveStatus === status).length
  const { start, end } = data.defaultHours
  return (
    <SectionCard title={office?.name ?? 'No office set'} icon="apartment" trailing={counted(people.length, 'person', 'people')}>
      <p className={styles.about}>
        {office?.kind ?? 'unassigned'}
        {office?.city && ` · ${office.city}`}
      </p>
      {office && office.lat !== null && office.lng !== null && (
        <DayBar
          lat={office.lat}
          lng={office.lng}
          tzOffsetMin={office.tzOffsetMin}
          work={{ start: office.workStart ?? start, end: office.workEnd ?? end }}
          now={now}
          labels
        />
      )}
      <p className={styles.about}>
        {count('online')} online · {count('focus')} focus · {count('busy')} busy
      </p>
      <ul>
        {[...people].sort(byStatusAndName).map((person) => (
          <PersonRow key={person.accountId} person={person} now={now} />
        ))}
      </ul>
      {!people.length && <p className={styles.about}>No one here yet.</p>}
    </SectionCard>
  )
}

export function OfficesView({ data, now }: ViewProps) {
  const known = new Set(data.offices.map(({ id }) => id))
  const without = data.people.filter(({ officeId }) => !officeId || !known.has(officeId))
  return (
    <div className={styles.offices}>
      {data.offices.map((office) => (
        <OfficeCard key={office.id} {...{ office, data, now }} people={data.people.filter(({ officeId }) => officeId === office.id)} />
      ))}
      {without.length > 0 && <OfficeCard office={null} people={without} data={data} now={now} />}
    </div>
  )
}
