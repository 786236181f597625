// Who an item is assigned to, and the choice of the team's people.
import { useMemo } from 'react'
import { parseAssigneeIds } from '../../../shared/workItems/assignees.ts'
import type { OrgMember } from '../lib/cloud/orgPeople.ts'
import { Avatar, colourOfPerson } from '../lib/kit/Avatar.tsx'
import { Button } from '../lib/kit/Button.tsx'
import { join } from '../lib/kit/join.ts'
import { personName } from '../lib/services/personName.ts'
import { useAccountStore } from '../lib/stores/account.ts'
import { usePeopleStore, useTeamPeople } from '../lib/stores/people.ts'
import { useViewStore } from '../lib/view/viewStore.ts'
import styles from './Assignees.module.css'

const SHOWN = 3

export function AssigneeAvatars({ assigneeIds }: { assigneeIds: string | null }) {
  const people = usePeopleStore((state) => state.people)
  const ids = parseAssigneeIds(assigneeIds)
  if (!ids.length) return null
  const personOf = (id: string) => people.find(({ accountId }) => accountId === id)
  const nameOf = (id: string) => {
    const person = personOf(id)
    return person ? personName(person) : null
  }
  const names = ids.map((id) => nameOf(id) ?? 'someone outside this workspace').join(', ')
  return (
    <span className={styles.avatars} data-tip={`Assigned to ${names}`} role="img" aria-label={`Assigned to ${names}`}>
      {ids.slice(0, SHOWN).map((id) => (
        <Avatar key={id} small named={false} name={nameOf(id) ?? '?'} colour={colourOfPerson(personOf(id)?.handle ?? '?')} />
      ))}
      {ids.length > SHOWN && <span className={styles.more}>+{ids.length - SHOWN}</span>}
    </span>
  )
}

export interface AssigneePickerProps {
  value: readonly string[]
  onChange: (accountIds: string[]) => void
}

export function AssigneePicker({ value, onChange }: AssigneePickerProps) {
  const { people, inTeam, ready, failed, retry } = useTeamPeople()
  const me = useAccountStore((state) => state.account?.id)
  const sorted = useMemo(() => sortPeople(people, me), [people, me])
  if (!inTeam) return null
  const toggle = (id: string) => onChange(value.includes(id) ? value.filter((one) => one !== id) : [...value, id])
  const unknown = value.filter((id) => !people.some(({ accountId }) => accountId === id))
  const chip = (id: string, label: string, tip?: string) => (
    <button
      key={id}
      type="button"
      aria-pressed={value.includes(id)}
      data-tip={tip}
      className={join(styles.choice, value.includes(id) && styles.chosen)}
      onClick={() => toggle(id)}
    >
      {label}
    </button>
  )
  return (
    <fieldset className={styles.picker}>
      <legend>
        Assigned to <small>— it shows in each person’s Focus</small>
      </legend>
      {!ready && <p>Loading this team’s people…</p>}
      {failed && (
        <p>
          Could not load this team’s people. Check your connection.{' '}
          <Button small onClick={retry}>
            Try again
          </Button>
        </p>
      )}
      {ready && !failed && (
        <div className={styles.choices}>
          {sorted.map((person) => {
            const marks = `${person.accountId === me ? ' (you)' : ''}${person.role === 'guest' ? ' · Guest' : ''}`
            return chip(person.accountId, `${personName(person)}${marks}`)
          })}
          {unknown.map((id) => chip(id, 'Someone outside this workspace', 'Assigned, but not in this team’s people list'))}
        </div>
      )}
      {ready && !failed && !people.some(({ accountId }) => accountId !== me) && (
        <p>
          Nobody else has joined this workspace yet. Invite someone to assign tasks to them.{' '}
          <Button small onClick={() => useViewStore.getState().goOrg()}>
            Invite people
          </Button>
        </p>
      )}
    </fieldset>
  )
}

/** The user first, guests last. */
function sortPeople(people: readonly OrgMember[], me: string | undefined): OrgMember[] {
  const rank = ({ accountId, role }: OrgMember) => (accountId === me ? 0 : role === 'guest' ? 2 : 1)
  return [...people].sort((a, b) => rank(a) - rank(b) || personName(a).localeCompare(personName(b)))
}
