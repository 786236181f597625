// Everybody of an organisation, and who is around right now.
import { useMemo, useState } from 'react'
import { Button } from '../../lib/kit/Button.tsx'
import { Chip } from '../../lib/kit/Chip.tsx'
import { SelectField } from '../../lib/kit/Field.tsx'
import { Skeleton } from '../../lib/kit/Skeleton.tsx'
import { findWords } from '../../lib/page/FindField.tsx'
import { MetricTile } from '../../lib/page/MetricTile.tsx'
import { PageHeader } from '../../lib/page/PageHeader.tsx'
import { SectionCard } from '../../lib/page/SectionCard.tsx'
import { useAccountStore } from '../../lib/stores/account.ts'
import { PRESENCE } from '../../lib/stores/presence.ts'
import { useSignInPromptStore } from '../../lib/stores/signInPrompt.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { byStatusAndName, type LivePerson, nameOf, usePeopleMapData } from '../livePeople.ts'
import { LiveAvatar } from '../PersonAvatar.tsx'
import { greeting, useRealOrganisations } from '../useRealOrganisations.ts'
import styles from './home.module.css'
import { PeopleEmptyCard } from './PeopleEmptyCard.tsx'

const MOST_AROUND = 8
const ROW_DELAY_MS = 25
const LONGEST_DELAY_MS = 250

export function findPeople(people: readonly LivePerson[], query: string): readonly LivePerson[] {
  const isSought = findWords(query)
  const told = (person: LivePerson) => [person.handle, nameOf(person), person.title, person.department].filter(Boolean).join(' ')
  return people.filter((person) => isSought(told(person))).sort(byStatusAndName)
}

/** What somebody is here: title and department, else the role. */
export function roleLine({ title, department, role }: Pick<LivePerson, 'title' | 'department' | 'role'>): string {
  return [title, department].filter(Boolean).join(' · ') || role.charAt(0).toUpperCase() + role.slice(1)
}

function DirectoryRow({ person, delay }: { person: LivePerson; delay: number }) {
  const { label } = PRESENCE[person.liveStatus]
  return (
    <li className={styles.row} style={{ animationDelay: `${delay}ms` }}>
      <LiveAvatar person={person} />
      <span className={styles.words}>
        <b>
          {nameOf(person)}
          {person.isSelf && ' (you)'}
        </b>
        <small>{roleLine(person)}</small>
      </span>
      <Chip tone={person.liveStatus === 'online' ? 'good' : undefined} bare={person.liveStatus === 'offline'}>
        {label}
      </Chip>
    </li>
  )
}

export function PeopleHomeView() {
  const account = useAccountStore((state) => state.account)
  const { token, orgs, isLoaded, org, choose } = useRealOrganisations()
  const { data, loading, error, refresh } = usePeopleMapData(org?.id ?? null)
  const [query, setQuery] = useState('')
  const people = data?.people ?? []
  const shown = useMemo(() => findPeople(data?.people ?? [], query), [data, query])
  const { goOrg, goPeopleMap } = useViewStore.getState()
  const count = (...statuses: LivePerson['liveStatus'][]) => people.filter(({ liveStatus }) => statuses.includes(liveStatus)).length
  const online = count('online', 'focus')
  const around = shown.filter(({ liveStatus }) => liveStatus === 'online' || liveStatus === 'focus').slice(0, MOST_AROUND)

  const instead = () => {
    if (!token) {
      return (
        <PeopleEmptyCard
          title="Sign in to see your team"
          body="OmbrixPeople shows everyone in your workspace, who is around, and your organisation structure."
          action={{ label: 'Sign in', onClick: () => useSignInPromptStore.getState().requestOpen() }}
        />
      )
    }
    if (isLoaded && !org) {
      return (
        <PeopleEmptyCard
          title="Create your organisation first"
          body="OmbrixPeople maps a real organisation. Create one and invite your team, then their profiles appear here."
          action={{ label: 'Open Organisations', onClick: goOrg }}
        />
      )
    }
    if (!data && (loading || !isLoaded)) return <Skeleton lines={4} />
    if (error)
      return (
        <PeopleEmptyCard title="Could not load your team" body={error} action={{ label: 'Try again', onClick: () => void refresh() }} />
      )
    if (people.length) return null
    return (
      <PeopleEmptyCard
        title="No teammates yet"
        body="Invite people to your workspace, then give them profiles so they show up in the directory and on the map."
        action={{ label: 'Invite people to your workspace', onClick: goOrg }}
      />
    )
  }
  const other = instead()
  return (
    <div className={styles.page} data-testid="people-home">
      <PageHeader
        title="OmbrixPeople"
        greeting={greeting(Date.now(), account)}
        subtitle={org ? `Your team · ${org.name}` : 'Your team, who is around, and your organisation'}
        actions={
          token && (
            <>
              {orgs.length > 1 && org && (
                <SelectField
                  aria-label="Organisation"
                  value={org.id}
                  options={orgs.map(({ id, name }) => ({ value: id, label: name }))}
                  onChange={choose}
                />
              )}
              <Button icon="public" onClick={goPeopleMap}>
                Organisation map
              </Button>
            </>
          )
        }
      />
      <h2 className="visually-hidden">Your team</h2>
      {token && (
        <div className={styles.figures}>
          <MetricTile icon="groups" label="Total people" value={people.length} tone="sky" />
          <MetricTile icon="circle" label="Online" value={online} tone="emerald" />
          <MetricTile icon="schedule" label="Away or busy" value={count('away', 'busy')} tone="amber" />
          <MetricTile icon="bedtime" label="Offline" value={count('offline')} tone="stone" />
        </div>
      )}
      {other ?? (
        <div className={styles.columns}>
          <SectionCard title="People directory" icon="badge">
            <input
              type="search"
              className="zv-field"
              aria-label="Search people"
              placeholder="Search people by name, role or team"
              value={query}
              onChange={(event) => setQuery(event.target.value)}
            />
            <ul>
              {shown.map((person, index) => (
                <DirectoryRow key={person.accountId} person={person} delay={Math.min(LONGEST_DELAY_MS, index * ROW_DELAY_MS)} />
              ))}
            </ul>
            {!shown.length && <p className={styles.quiet}>No one matches that search.</p>}
          </SectionCard>
          <div className={styles.side}>
            <SectionCard title="Around right now" icon="sensors">
              {online === 0 && <p className={styles.quiet}>No one is online right now.</p>}
              {around.map((person) => (
                <p key={person.accountId} className={styles.near}>
                  <LiveAvatar person={person} size={26} />
                  <span>{person.liveWorkingOn || nameOf(person)}</span>
                </p>
              ))}
            </SectionCard>
            <SectionCard title="Organisation map" icon="public" action={{ label: 'Open the organisation map', onClick: goPeopleMap }}>
              <p className={styles.quiet}>See everyone by office and reporting line, with their local day and who is reachable now.</p>
            </SectionCard>
          </div>
        </div>
      )}
    </div>
  )
}
