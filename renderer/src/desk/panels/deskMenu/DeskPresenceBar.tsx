// The people who are on a desk right now.
import { useMemo } from 'react'
import { SymbolIcon } from '../../../lib/icons/SymbolIcon.tsx'
import { Avatar } from '../../../lib/kit/Avatar.tsx'
import { useAccountStore } from '../../../lib/stores/account.ts'
import { PRESENCE, usePresenceStore } from '../../../lib/stores/presence.ts'
import styles from './deskMenu.module.css'
import { peersOnDesk, presenceList } from './presence.ts'

const MOST = 5

export function usePeopleHere(deskId: string) {
  const peers = usePresenceStore((state) => state.peers)
  const me = useAccountStore((state) => state.account?.id ?? null)
  return useMemo(() => presenceList(peersOnDesk(peers, deskId), me), [peers, deskId, me])
}

export function DeskPresenceBar({ deskId }: { deskId: string }) {
  const people = usePeopleHere(deskId)
  if (!people.length) return null
  return (
    <div className={styles.people} data-testid="desk-presence-bar" data-tip="On this desk now">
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
    </div>
  )
}

export function WhoIsHereSection({ deskId }: { deskId: string }) {
  const count = usePeopleHere(deskId).length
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
