// Everybody of an organisation by office, on the map, by reporting line, and by what their hours suggest.
import { useEffect, useState } from 'react'
import { dayOf } from '../../../../shared/people/team.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { EmptyState } from '../../lib/kit/EmptyState.tsx'
import { SelectField } from '../../lib/kit/Field.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { Tabs } from '../../lib/kit/Tabs.tsx'
import { useAccountStore } from '../../lib/stores/account.ts'
import { useSignInPromptStore } from '../../lib/stores/signInPrompt.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { usePeopleMapData } from '../livePeople.ts'
import { greeting, useRealOrganisations } from '../useRealOrganisations.ts'
import { CollaborationView } from './CollaborationView.tsx'
import { GlobalMapView } from './GlobalMapView.tsx'
import { HierarchyView } from './HierarchyView.tsx'
import styles from './map.module.css'
import { OfficesView } from './OfficesView.tsx'
import { PeopleMapRail } from './PeopleMapRail.tsx'

const CLOCK_MS = 30_000
const TABS = [
  { value: 'offices', label: 'Offices' },
  { value: 'global', label: 'Global' },
  { value: 'hierarchy', label: 'Hierarchy' },
  { value: 'collaboration', label: 'Collaboration' },
] as const
type Tab = (typeof TABS)[number]['value']

function useClock(): number {
  const [now, setNow] = useState(Date.now)
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), CLOCK_MS)
    return () => clearInterval(timer)
  }, [])
  return now
}

export default function PeopleMapView() {
  const account = useAccountStore((state) => state.account)
  const { token, orgs, isLoaded, org, choose } = useRealOrganisations()
  const { data, loading, error, refresh } = usePeopleMapData(org?.id ?? null)
  const [tab, setTab] = useState<Tab>('offices')
  const now = useClock()
  const { goOrg } = useViewStore.getState()
  const openOrgs = <Button onClick={goOrg}>Open Organizations</Button>

  const instead = () => {
    if (!token) {
      return (
        <EmptyState
          icon="public"
          title="Sign in to see your team"
          action={<Button onClick={() => useSignInPromptStore.getState().requestOpen()}>Sign in</Button>}
        >
          The People Map shows everyone in your organization, where they are, and who's around right now.
        </EmptyState>
      )
    }
    if (isLoaded && !org) {
      return (
        <EmptyState icon="public" title="Create an organization first" action={openOrgs}>
          The People Map maps a real organization. Create one and invite your team, then set up offices and profiles.
        </EmptyState>
      )
    }
    if (!data && (loading || !isLoaded)) return <p className={styles.about}>Loading the map…</p>
    if (error) {
      return (
        <EmptyState icon="cloud_off" title="Couldn't load the map" action={<Button onClick={() => void refresh()}>Try again</Button>}>
          {error}
        </EmptyState>
      )
    }
    if (data?.people.length) return null
    return (
      <EmptyState icon="public" title="No teammates yet" action={openOrgs}>
        Invite people to this organization, then give them offices and profiles so they appear on the map.
      </EmptyState>
    )
  }
  // Also while one of them cannot be read: the others can.
  const picker = orgs.length > 1 && org && (
    <SelectField
      aria-label="Organisation"
      value={org.id}
      options={orgs.map(({ id, name }) => ({ value: id, label: name }))}
      onChange={choose}
    />
  )
  const other = instead()
  if (other || !data)
    return (
      <div className={styles.alone}>
        {picker}
        {other}
      </div>
    )

  const { people, offices } = data
  const around = people.filter(({ liveStatus }) => liveStatus !== 'offline').length
  const working = people.filter((person) => dayOf(person, now)?.working).length
  const counts: [number, string][] = [
    [people.length, people.length === 1 ? 'Person' : 'People'],
    [around, 'Around now'],
    [working, 'In working hours'],
    [offices.length, offices.length === 1 ? 'Office' : 'Offices'],
  ]
  return (
    <div className={styles.page} data-testid="people-map">
      <header className={styles.top}>
        <div>
          <h1>{greeting(now, account)}</h1>
          <p>OmbrixTeam · {org?.name}</p>
        </div>
        <Tabs label="Views" value={tab} options={TABS} onChange={setTab} />
        <span>
          {picker}
          <IconButton icon="refresh" label="Refresh" onClick={() => void refresh()} />
        </span>
      </header>
      <div className={styles.content}>
        <div className={styles.main}>
          <h2 className="visually-hidden">{TABS.find(({ value }) => value === tab)?.label}</h2>
          {tab === 'offices' && <OfficesView data={data} now={now} />}
          {tab === 'global' && <GlobalMapView data={data} now={now} />}
          {tab === 'hierarchy' && <HierarchyView data={data} now={now} refresh={refresh} />}
          {tab === 'collaboration' && <CollaborationView data={data} now={now} />}
          <div className={styles.counts}>
            {counts.map(([count, label]) => (
              <p key={label}>
                <b>{count}</b> {label}
              </p>
            ))}
            <p>
              Company hours {data.defaultHours.start}:00–{data.defaultHours.end}:00
            </p>
          </div>
        </div>
        <PeopleMapRail data={data} now={now} />
      </div>
    </div>
  )
}
