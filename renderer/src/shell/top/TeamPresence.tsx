// Who of the team is here, and what the team sees of the user.
import { useRef, useState } from 'react'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Avatar, colourOfPerson } from '../../lib/kit/Avatar.tsx'
import { Badge } from '../../lib/kit/Badge.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { Popover } from '../../lib/kit/Popover.tsx'
import { toneStyle } from '../../lib/kit/tones.ts'
import { accountName, personName } from '../../lib/services/personName.ts'
import { useAccountStore } from '../../lib/stores/account.ts'
import { PRESENCE, type PresencePeer, type PresenceStatus, usePresenceStore } from '../../lib/stores/presence.ts'
import styles from './TeamPresence.module.css'

export function TeamPresence() {
  const [open, setOpen] = useState(false)
  const button = useRef<HTMLButtonElement>(null)
  const count = usePresenceStore((state) => Object.keys(state.peers).length)
  const signedIn = useAccountStore((state) => state.account !== null)
  // Without an account there is no team, and nobody who could see the user.
  if (!signedIn) return null
  return (
    <>
      <IconButton
        ref={button}
        icon="group"
        label="Team presence"
        data-tip="Team — who’s online right now"
        aria-expanded={open}
        aria-haspopup="dialog"
        on={open || undefined}
        badge={<Badge count={count} look="soft" />}
        onClick={() => setOpen(!open)}
      />
      {open && (
        <Popover anchor={button} onClose={() => setOpen(false)} align="end" gap={8} label="Team" className={styles.panel}>
          <Team />
        </Popover>
      )}
    </>
  )
}

const ranks: Partial<Record<PresenceStatus, number>> = { away: 1, busy: 2, offline: 3 }
const rank = (peer: PresencePeer) => ranks[peer.status] ?? 0

export const sortPeers = (peers: readonly PresencePeer[]) =>
  [...peers].sort((a, b) => rank(a) - rank(b) || personName(a).localeCompare(personName(b)))

function Team() {
  const { peers, myStatus, myInvisible, setStatus, setInvisible } = usePresenceStore()
  const account = useAccountStore((state) => state.account)
  const others = sortPeers(Object.values(peers))
  const busy = myStatus === 'busy'
  const me = (account && accountName(account)) || 'You'
  return (
    <>
      <header className={styles.head}>
        <h2>Team</h2>
        <span>{others.length ? `${others.length} online` : 'No one else online'}</span>
      </header>
      <div className={styles.person}>
        <Disc name={me} handle={account?.email ?? me} status={myInvisible ? 'offline' : myStatus} hidden={myInvisible} />
        <span className={styles.words}>
          <span className={styles.name}>{me}</span>
          {myInvisible ? (
            <span data-testid="presence-self-invisible">Appearing offline to others</span>
          ) : (
            <span style={toneStyle(PRESENCE[myStatus].tone)}>You · {PRESENCE[myStatus].label}</span>
          )}
        </span>
      </div>
      <div className={styles.choices}>
        <Button small data-tip="Toggle do-not-disturb" disabled={myInvisible} onClick={() => setStatus(busy ? 'online' : 'busy')}>
          {busy ? 'Available' : 'Busy'}
        </Button>
        <Button
          small
          data-testid="presence-appear-offline"
          data-tip={myInvisible ? 'Go back online to your team' : 'Hide yourself from the People Map and team presence'}
          onClick={() => setInvisible(!myInvisible)}
        >
          {myInvisible ? 'Go visible' : 'Appear offline'}
        </Button>
      </div>
      <p className={styles.note}>
        {myInvisible
          ? 'Your team sees you as offline and you can still see everyone. No admin can override this, and appearing offline is never recorded. Actively using features still counts toward anonymous team totals, but never as a personal last-seen time.'
          : 'Your team can see you are online. Appear offline any time, it is your call and no admin can override it.'}
      </p>
      <ul className={styles.peers}>
        {others.map((peer) => (
          <li key={peer.accountId} className={styles.person}>
            <Disc name={personName(peer)} handle={peer.handle} status={peer.status} />
            <span className={styles.words}>
              <span className={styles.name}>{personName(peer)}</span>
              <span>{peer.workingOn || PRESENCE[peer.status].label}</span>
            </span>
            <span style={toneStyle(PRESENCE[peer.status].tone)}>{PRESENCE[peer.status].label}</span>
          </li>
        ))}
      </ul>
      {others.length === 0 && (
        <p className={styles.note}>No teammates online right now. They’ll appear here the moment they open OmbrixDesk.</p>
      )}
    </>
  )
}

function Disc({ name, handle, status, hidden }: { name: string; handle: string; status: PresenceStatus; hidden?: boolean }) {
  return (
    <span className={styles.disc}>
      <Avatar name={name} colour={colourOfPerson(handle)} named={false} />
      {hidden ? (
        <span className={styles.hidden} data-tip="Appearing offline">
          <SymbolIcon name="visibility_off" size={10} />
        </span>
      ) : (
        <i className={styles.dot} style={toneStyle(PRESENCE[status].tone)} />
      )}
    </span>
  )
}
