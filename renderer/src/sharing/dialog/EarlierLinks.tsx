// The links to one thing that were made before: copied, taken back, or removed from the list.
import { useState } from 'react'
import type { ShareLink } from '../../../../shared/records/desk.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { useAccountStore } from '../../lib/stores/account.ts'
import { remainingTime } from '../links/expiry.ts'
import { useShareLinkStore } from '../links/shareLinksStore.ts'
import { publicAddress } from '../links/shareServiceClient.ts'
import styles from './ShareDialog.module.css'

const STILL_WORKS = 'The link still works: the service could not be told to stop it.'
const whenOver = () =>
  useAccountStore.getState().sessionToken ? 'It is stopped as soon as the service answers.' : 'Sign in, and it is stopped.'

interface Props {
  links: readonly ShareLink[]
  copied: string | null
  copy: (id: string, text: string) => Promise<void>
}
export function EarlierLinks({ links, copied, copy }: Props) {
  const waiting = useShareLinkStore((state) => state.waitingRevokes)
  const [busy, setBusy] = useState<string | null>(null)
  const [fault, setFault] = useState('')
  if (!links.length) return null
  const end = async (id: string, work: (id: string) => Promise<boolean>) => {
    setBusy(id)
    setFault('')
    try {
      if (!(await work(id))) setFault(`${STILL_WORKS} ${whenOver()}`)
    } catch (error) {
      setFault(error instanceof Error ? error.message : String(error))
    } finally {
      setBusy(null)
    }
  }
  const { revoke, remove } = useShareLinkStore.getState()
  return (
    <section>
      <h3>Existing links ({links.length})</h3>
      <ul className={styles.links}>
        {links.map(({ id, token, scope, revoked, viewCount, expiresAt }) => {
          const address = publicAddress('share', token)
          const isOver = revoked || (expiresAt !== null && expiresAt <= Date.now())
          const state = revoked ? 'revoked' : waiting.includes(token) ? 'still works' : remainingTime(expiresAt)
          return (
            <li key={id} className={isOver ? styles.over : undefined}>
              <SymbolIcon name={scope === 'view' ? 'visibility' : 'content_copy'} size={16} />
              <span className={styles.address}>{address.replace(/^https?:\/\//, '')}</span>
              <span className={styles.quiet}>{!isOver && viewCount > 0 ? `${viewCount} views` : state}</span>
              {!isOver && (
                <>
                  <IconButton small icon={copied === id ? 'check' : 'content_copy'} label="Copy" onClick={() => copy(id, address)} />
                  <IconButton
                    small
                    icon="link_off"
                    label="Revoke — link stops working"
                    disabled={busy !== null}
                    onClick={() => end(id, revoke)}
                  />
                </>
              )}
              <IconButton small icon="delete" label="Delete this link" disabled={busy !== null} onClick={() => end(id, remove)} />
            </li>
          )
        })}
      </ul>
      {fault && (
        <p role="alert" className={styles.bad}>
          {fault}
        </p>
      )}
    </section>
  )
}
