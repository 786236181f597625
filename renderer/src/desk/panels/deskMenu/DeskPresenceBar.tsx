// The people who are on a desk right now, and those who belong to it and are not there.
import { useMemo, useRef, useState } from 'react'
import { SymbolIcon } from '../../../lib/icons/SymbolIcon.tsx'
import { Avatar } from '../../../lib/kit/Avatar.tsx'
import { Popover } from '../../../lib/kit/Popover.tsx'
import { useInvitedPeople } from '../../../lib/services/invitedPeople.ts'
import { personName } from '../../../lib/services/personName.ts'
import { useAccountStore } from '../../../lib/stores/account.ts'
import { PRESENCE, usePresenceStore } from '../../../lib/stores/presence.ts'
import styles from './deskMenu.module.css'
import { peersOnDesk, personColor, presenceList } from './presence.ts'

const MOST = 5

export function usePeopleHere(deskId: string) {
  const peers = usePresenceStore((state) => state.peers)
  const me = useAccountStore((state) => state.account?.id ?? null)
  return useMemo(() => presenceList(peersOnDesk(peers, deskId), me), [peers, deskId, me])
}

/** Members of the desk's conversation who are elsewhere. */
function useInvitedElsewhere(deskId: string) {
  const invited = useInvitedPeople('desk', deskId)
  const here = usePeopleHere(deskId)
  const me = useAccountStore((state) => state.account?.id)
  return invited.filter(({ accountId }) => accountId !== me && !here.some((person) => person.accountId === accountId))
}

function InvitedPeople({ deskId }: { deskId: string }) {
  const people = useInvitedElsewhere(deskId)
  const button = useRef<HTMLButtonElement>(null)
  const [isOpen, setOpen] = useState(false)
  if (!people.length) return null
  return (
    <>
      <button
        ref={button}
        type="button"
        className={styles.invited}
        aria-expanded={isOpen}
        data-tip={`${people.length} invited, not here now`}
        data-testid="desk-invited-button"
        onClick={() => setOpen(!isOpen)}
      >
        <SymbolIcon name="group_add" size={14} /> {people.length}
      </button>
      {isOpen && (
        <Popover anchor={button} label="Invited, not here" layer="menu" className={styles.absent} onClose={() => setOpen(false)}>
          <div data-testid="desk-invited-popover">
            <p className={styles.caption}>Invited, not here</p>
            {people.map((person) => (
              <p key={person.accountId}>
                <Avatar small named={false} name={personName(person) || 'Member'} colour={personColor(person.accountId)} />
                {personName(person) || 'Member'}
              </p>
            ))}
          </div>
        </Popover>
      )}
    </>
  )
}

export function DeskPresenceBar({ deskId }: { deskId: string }) {
  const people = usePeopleHere(deskId)
  const isAnybodyInvited = useInvitedElsewhere(deskId).length > 0
  if (!people.length && !isAnybodyInvited) return null
  return (
    <div className={styles.people} data-testid="desk-presence-bar" data-tip={people.length ? 'On this desk now' : undefined}>
      {people.slice(0, MOST).map(({ accountId, name, color, status, workingOn }) => (
        <span
          key={accountId}
          className={styles.person}
          style={{ '--ring': `var(--tone-${PRESENCE[status]?.tone ?? 'emerald'})` } as object}
          data-tip={`${name} · ${workingOn || status}`}
          data-testid={`desk-present-${accountId}`}
        >
          <Avatar name={name} colour={color} />
        </span>
      ))}
      {people.length > MOST && <span className={styles.further}>+{people.length - MOST}</span>}
      <InvitedPeople deskId={deskId} />
    </div>
  )
}

export function WhoIsHereSection({ deskId }: { deskId: string }) {
  const here = usePeopleHere(deskId).length
  const count = useInvitedElsewhere(deskId).length + here
  return (
    <section data-testid="desk-context-presence">
      <p className={styles.caption}>Who’s here</p>
      {count ? (
        <DeskPresenceBar deskId={deskId} />
      ) : (
        <p className={styles.alone}>
          <SymbolIcon name="person" size={16} /> Only you
        </p>
      )}
    </section>
  )
}
