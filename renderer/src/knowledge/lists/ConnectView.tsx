// The connected applications as tiles: programs start, web apps open here.
import { useEffect, useState } from 'react'
import type { ConnectedApp } from '../../../../shared/records/connectedApp.ts'
import { AddApp } from '../../lib/connectedApps/AddApp.tsx'
import { ConnectedAppIcon } from '../../lib/connectedApps/ConnectedAppIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { EmptyState } from '../../lib/kit/EmptyState.tsx'
import { showNotice } from '../../lib/notice/notices.ts'
import { PageHeader } from '../../lib/page/PageHeader.tsx'
import { useConnectedAppStore } from '../../lib/stores/connectedApps.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import styles from './lists.module.css'

async function open({ id, kind, title }: ConnectedApp) {
  if (kind !== 'local') return useViewStore.getState().goConnectedApp(id)
  const answer = await useConnectedAppStore
    .getState()
    .launchLocal(id)
    .catch(() => ({ ok: false as const, error: `${title} could not be started.` }))
  if (!answer.ok) showNotice({ text: answer.error, icon: 'error' }, 8000)
}

export default function ConnectView() {
  const apps = useConnectedAppStore((state) => state.apps)
  const [adding, setAdding] = useState(false)
  useEffect(() => {
    const { loaded, refresh } = useConnectedAppStore.getState()
    if (!loaded) refresh().catch(() => {})
  }, [])
  const add = (
    <Button tone="primary" icon="add" onClick={() => setAdding(true)}>
      Add an app
    </Button>
  )
  return (
    <div className={styles.page} data-testid="connect-screen">
      <PageHeader title="Connect" subtitle="The apps and services you have connected to your workspace" actions={apps.length > 0 && add} />
      {apps.length ? (
        <ul className={styles.tiles}>
          {apps.map((app) => (
            <li key={app.id}>
              <button type="button" onClick={() => void open(app)}>
                <ConnectedAppIcon app={app} size={32} glyphSize={18} />
                <span>
                  <b>{app.title}</b>
                  <small>{app.kind === 'local' ? 'Local app' : 'Web app'}</small>
                </span>
              </button>
            </li>
          ))}
        </ul>
      ) : (
        <EmptyState icon="hub" title="No connected apps yet" className={styles.empty} action={add}>
          Add the tools you use, like Gmail, Slack, Spotify or ChatGPT, from the Connected Apps panel in the sidebar, and they will show up
          here.
        </EmptyState>
      )}
      {adding && <AddApp onClose={() => setAdding(false)} onAdded={(id) => useViewStore.getState().goConnectedApp(id)} />}
    </div>
  )
}
