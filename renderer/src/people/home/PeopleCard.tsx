// The people of an organisation as a card of the people dashboard: whoever is here comes first.
import { Button } from '../../lib/kit/Button.tsx'
import { Card } from '../../lib/kit/Card.tsx'
import { Row } from '../../lib/kit/Row.tsx'
import { PRESENCE } from '../../lib/stores/presence.ts'
import { useSignInPromptStore } from '../../lib/stores/signInPrompt.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { byStatusAndName, nameOf, usePeopleMapData } from '../livePeople.ts'
import { LiveAvatar } from '../PersonAvatar.tsx'
import { useRealOrganisations } from '../useRealOrganisations.ts'
import styles from './home.module.css'

const MOST = 12

interface Instead {
  text: string
  action?: { label: string; run: () => void }
}

export function PeopleCard() {
  const { token, isLoaded, org } = useRealOrganisations()
  const { data, error, refresh } = usePeopleMapData(org?.id ?? null)
  const { goOmbriPeople, goOrg } = useViewStore.getState()
  const openDirectory = () => goOmbriPeople('directory')
  const people = data?.people ?? []

  const instead = (): Instead | null => {
    if (!token) {
      const signIn = () => useSignInPromptStore.getState().requestOpen()
      return { text: 'Sign in to see who is in your team, and who is around.', action: { label: 'Sign in', run: signIn } }
    }
    if (isLoaded && !org) {
      return { text: 'Create an organisation and invite your team. They appear here.', action: { label: 'Open Organisations', run: goOrg } }
    }
    if (error) return { text: error, action: { label: 'Try again', run: () => void refresh() } }
    return data && !people.length ? { text: 'No teammates yet.', action: { label: 'Invite people', run: goOrg } } : null
  }
  const other = instead()
  return (
    <Card
      title="People"
      icon="groups"
      tone="indigo"
      className={styles.card}
      more={
        people.length > 0 && (
          <button type="button" onClick={openDirectory}>
            Directory
          </button>
        )
      }
    >
      {other && (
        <>
          <p className={styles.quiet}>{other.text}</p>
          {other.action && (
            <div>
              <Button onClick={other.action.run}>{other.action.label}</Button>
            </div>
          )}
        </>
      )}
      {!other && (
        <div className={styles.rows}>
          {people
            .toSorted(byStatusAndName)
            .slice(0, MOST)
            .map((person) => (
              <Row
                key={person.accountId}
                lead={<LiveAvatar person={person} size={26} />}
                label={nameOf(person)}
                detail={person.liveWorkingOn}
                end={PRESENCE[person.liveStatus].label}
                onClick={openDirectory}
              />
            ))}
        </div>
      )}
    </Card>
  )
}
