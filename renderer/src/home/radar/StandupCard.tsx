// The day's digest: what was finished, what is worth a look, and what comes next.

import { isPersonalOrg } from '../../../../shared/organisation.ts'
import { cloudEndpoints } from '../../lib/cloud/endpoints.ts'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { join } from '../../lib/kit/join.ts'
import { SectionLabel } from '../../lib/kit/SectionLabel.tsx'
import { Segmented } from '../../lib/kit/Tabs.tsx'
import { useAccountStore } from '../../lib/stores/account.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useOrgStore } from '../../lib/stores/organisations.ts'
import { useWorkItemStore } from '../../lib/stores/workItems.ts'
import { Empty, HomeCard } from '../cards/HomeCard.tsx'
import { RadarSuggestionsList } from './RadarSuggestionsList.tsx'
import styles from './StandupCard.module.css'
import { StandupSaveMenu } from './StandupSaveMenu.tsx'
import { openStandupTarget, stillNext } from './standup.ts'
import { type Standup, useStandup } from './useStandup.ts'

const frame = { icon: 'campaign', tone: 'orange' } as const
const SCOPES = [
  { value: 'personal', label: 'You' },
  { value: 'team', label: 'Team' },
] as const

/** In the name of what is kept, which reads the same in every region. */
const dateLabel = () => new Date().toLocaleDateString('en-GB', { day: 'numeric', month: 'short', year: 'numeric' })

export function StandupCard({ small }: { small?: boolean }) {
  const account = useAccountStore((state) => state.account)
  // Without an account service nobody can sign in, and the digest needs nothing from it.
  if (account || !cloudEndpoints.httpUrl) return <Digest small={small} />
  return (
    <HomeCard title="Your standup" {...frame}>
      <Empty>Sign in to get your daily standup: what you finished, what changed and what is worth a look.</Empty>
    </HomeCard>
  )
}

function Digest({ small }: { small?: boolean }) {
  const { standup, loading, failed, refresh, switchScope } = useStandup()
  const hasTeam = useOrgStore(
    ({ orgs, activeOrgId }) => !isPersonalOrg(activeOrgId) && orgs.some(({ id, personal }) => id === activeOrgId && !personal),
  )
  const buttons = (
    <div className={styles.buttons}>
      {hasTeam && standup && (
        <Segmented label="Whose standup" value={standup.scope} options={SCOPES} onChange={(scope) => void switchScope(scope)} />
      )}
      <StandupSaveMenu input={standup && { ...standup, dateLabel: dateLabel() }} />
      <IconButton
        small
        icon="refresh"
        label="Refresh the standup"
        className={join(loading && styles.turning)}
        disabled={loading}
        onClick={() => void refresh()}
      />
    </div>
  )
  return (
    <HomeCard title="Your standup" {...frame} trailing={buttons}>
      <div className={join(styles.digest, small && styles.small)}>
        {standup && <p className={styles.narrative}>{standup.narrative}</p>}
        {!standup && loading && <Empty>Putting your standup together…</Empty>}
        {failed && <Empty>Your standup could not be put together. Nothing is lost; refresh to try again.</Empty>}
        <RadarSuggestionsList />
        {standup && <Lists standup={standup} />}
      </div>
    </HomeCard>
  )
}

function Lists({ standup: { completed, nextUp, needsApiKey, aiUsed } }: { standup: Standup }) {
  const desks = useNodeStore()
  const focus = useWorkItemStore()
  const next = desks.loaded && focus.loaded ? stillNext(nextUp, desks.nodes, focus.items) : nextUp
  return (
    <>
      {completed.length > 0 && (
        <section>
          <SectionLabel>Completed since last time</SectionLabel>
          <ul className={styles.done}>
            {completed.slice(0, 8).map(({ objectId, title, kind, at }) => (
              <li key={`${objectId} ${at}`}>
                {objectId && kind ? (
                  <button type="button" onClick={() => openStandupTarget(kind, objectId)}>
                    {title || 'A task'}
                  </button>
                ) : (
                  title || 'A task'
                )}
              </li>
            ))}
          </ul>
        </section>
      )}
      {next.length > 0 && (
        <section>
          <SectionLabel>Next up</SectionLabel>
          <div className={styles.next}>
            {next.map(({ id, title, kind }) => (
              <button key={id} type="button" onClick={() => openStandupTarget(kind, id)}>
                {title}
              </button>
            ))}
          </div>
        </section>
      )}
      {needsApiKey && <small>Showing a plain summary. Add an Anthropic key in Settings → AI for a written standup.</small>}
      {!needsApiKey && !aiUsed && <small>Showing a plain summary. The written standup could not be generated just now.</small>}
    </>
  )
}
