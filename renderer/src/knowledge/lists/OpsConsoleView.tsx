// The operations console of the agents, a service of its own on this computer. Nothing of it shows while it is down.
import { useCallback, useEffect, useRef, useState } from 'react'
import { api } from '../../lib/api/index.ts'
import type { GuestPane } from '../../lib/guests/panes.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { EmptyState } from '../../lib/kit/EmptyState.tsx'
import { writeStored } from '../../lib/storeKit/stored.ts'
import { SiteSlot, useBrowser } from '../../web/index.ts'
import styles from './lists.module.css'

type Status = { kind: 'checking' } | { kind: 'up'; address: string } | { kind: 'down'; reason: string }

export default function OpsConsoleView() {
  const [status, setStatus] = useState<Status>({ kind: 'checking' })
  const probe = useCallback(async () => {
    setStatus({ kind: 'checking' })
    const answer = await api.opsConsole.probe().catch(() => null)
    if (answer?.reason === null) {
      setStatus({ kind: 'up', address: answer.address })
      // From now on the sidebar shows the way here.
      writeStored('zv.opsConsole.answered', true)
    } else setStatus({ kind: 'down', reason: answer?.reason ?? 'The console could not be asked.' })
  }, [])
  useEffect(() => void probe(), [probe])
  if (status.kind === 'up') {
    return <Console address={status.address} onDown={() => setStatus({ kind: 'down', reason: 'The console stopped responding.' })} />
  }
  return (
    <div className={styles.page} data-testid="ops-screen">
      {status.kind === 'checking' ? (
        <EmptyState icon="smart_toy" title="Reaching your ops console…" className={styles.empty}>
          Checking that it runs on this computer.
        </EmptyState>
      ) : (
        <EmptyState
          icon="smart_toy"
          title="Ops console not reachable"
          className={styles.empty}
          action={<Button onClick={() => void probe()}>Retry</Button>}
        >
          {status.reason} The agentic ops console runs as a local service on this machine. Start it, then retry. Nothing is shown here
          unless the real console is live. It is a program of its own and does not come with OmbrixDesk.
        </EmptyState>
      )}
    </div>
  )
}

function Console({ address, onDown }: { address: string; onDown: () => void }) {
  const down = useRef(onDown)
  down.current = onDown
  const stop = useRef<() => void>(undefined)
  const browser = useBrowser({
    surfaceId: 'ops-console',
    src: address,
    partition: 'persist:agentic-ops',
    linkClicks: 'navigate',
    onPane(pane: GuestPane | null) {
      stop.current?.()
      // Only the main page tells of its failures.
      stop.current = pane?.on('failed', () => down.current())
    },
  })
  useEffect(() => () => stop.current?.(), [])
  return (
    <section className={styles.console} aria-label="Agentic Ops">
      <SiteSlot browser={browser} />
    </section>
  )
}
