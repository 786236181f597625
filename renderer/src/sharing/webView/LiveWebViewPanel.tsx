// In the share dialog: a public page that follows the desk.
import { useState } from 'react'
import { formatMoment } from '../../../../shared/dates.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { LinkBox } from '../dialog/LinkBox.tsx'
import styles from '../dialog/ShareDialog.module.css'
import { useCopied } from '../dialog/useCopied.ts'
import { publicAddress } from '../links/shareServiceClient.ts'
import { type PublisherStatus, useLiveDeskPublisher } from './publisher.ts'

const STATES = { off: 'Off', live: 'Live', paused: 'Paused', failed: 'Publish failed' } as const
function stateOf({ token, lastError, paused }: PublisherStatus): keyof typeof STATES {
  if (!token) return 'off'
  if (lastError) return 'failed'
  return paused ? 'paused' : 'live'
}

export function LiveWebViewPanel({ deskId }: { deskId: string }) {
  const { status, start, stop, setPaused, publishNow } = useLiveDeskPublisher(deskId)
  const [fault, setFault] = useState('')
  const [copied, copy] = useCopied()
  const { token, revision, lastPublishedAt, lastError, paused, busy } = status
  const run = (work: () => Promise<void>) => () => {
    setFault('')
    work().catch((error: unknown) => setFault(error instanceof Error ? error.message : String(error)))
  }
  const problem = fault || (lastError && (token ? `Last publish failed: ${lastError}` : lastError))
  const address = token && publicAddress('live', token)
  return (
    <section className={styles.linkPart}>
      <div className={styles.row}>
        <h3>Live web view</h3>
        <span className={styles.quiet}>{STATES[stateOf(status)]}</span>
      </div>
      <p className={styles.note}>
        A public page that updates as you work. Visitors cannot change it, but anyone can download a copy of it on Ombrix.
      </p>
      {address ? (
        <>
          <LinkBox address={address} isCopied={copied === token} copy={() => copy(token, address)} />
          <p className={styles.quiet}>
            Revision {revision}
            {lastPublishedAt !== null && ` · published ${formatMoment(lastPublishedAt)}`}
          </p>
          <div className={styles.actions}>
            <Button small onClick={run(() => setPaused(!paused))}>
              {paused ? 'Resume publishing' : 'Pause publishing'}
            </Button>
            <Button small disabled={busy || paused} onClick={run(publishNow)}>
              Publish now
            </Button>
            <Button small disabled={busy} onClick={run(stop)}>
              Stop sharing
            </Button>
          </div>
          <p className={styles.note}>
            Pausing keeps the link working and stops updating it. Stopping revokes the link, disconnects anyone viewing, and deletes the
            published copy.
          </p>
        </>
      ) : (
        <Button className={styles.make} disabled={busy} onClick={run(start)}>
          {busy ? 'Publishing…' : 'Publish this desk to the web'}
        </Button>
      )}
      {problem && (
        <p role="alert" className={styles.bad}>
          {problem}
        </p>
      )}
    </section>
  )
}
