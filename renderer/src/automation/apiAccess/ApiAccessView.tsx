// The local API: its switch, its tokens, and how to call it.
import { API_HOST, addressOf, DEFAULT_API_PORT } from '../../../../shared/localApi/access.ts'
import { Card } from '../../lib/kit/Card.tsx'
import { Switch } from '../../lib/kit/Check.tsx'
import { Chip } from '../../lib/kit/Chip.tsx'
import { Skeleton } from '../../lib/kit/Skeleton.tsx'
import { PageHeader } from '../../lib/page/PageHeader.tsx'
import styles from './ApiAccess.module.css'
import { Endpoints } from './Endpoints.tsx'
import { HowToConnect } from './HowToConnect.tsx'
import { Tokens } from './Tokens.tsx'
import { type ApiAccess, useApiAccess } from './useApiAccess.ts'

function Server({ status, port, setPort, applyPort, setEnabled }: ApiAccess) {
  if (!status) return null
  return (
    <Card className={styles.server}>
      <div>
        <h2>
          Local server
          <Chip tone={status.running ? 'good' : undefined}>{status.running ? 'Running' : 'Stopped'}</Chip>
        </h2>
        <p>Binds to 127.0.0.1 only. Off until you enable it.</p>
      </div>
      {status.running && <code>{addressOf(status)}</code>}
      <label className={styles.port}>
        Port
        <input
          className="zv-field"
          inputMode="numeric"
          value={port}
          onChange={(event) => setPort(event.target.value)}
          onBlur={applyPort}
          onKeyDown={(event) => event.key === 'Enter' && event.currentTarget.blur()}
        />
      </label>
      <Switch aria-label="Enabled" checked={status.enabled} onChange={setEnabled} />
    </Card>
  )
}

export default function ApiAccessView() {
  const access = useApiAccess()
  const { status, error } = access
  const address = addressOf(status ?? { host: API_HOST, port: DEFAULT_API_PORT })
  return (
    <div className={styles.page} data-testid="api-access">
      <PageHeader title="API access" subtitle="A local REST API over your workspace, for your own scripts and tools" />
      <Server {...access} />
      {error && (
        <p role="alert" className={styles.error}>
          {error}
        </p>
      )}
      {status || error ? (
        <>
          <Tokens {...access} />
          <Endpoints />
          <HowToConnect address={address} />
        </>
      ) : (
        <Skeleton lines={8} />
      )}
    </div>
  )
}
