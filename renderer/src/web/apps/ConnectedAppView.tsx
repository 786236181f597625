// One connected application in a session of its own, so that it stays signed in and mixes with no other.
import { useEffect, useRef } from 'react'
import type { ConnectedApp } from '../../../../shared/records/connectedApp.ts'
import { api } from '../../lib/api/index.ts'
import { askToRemoveApp } from '../../lib/connectedApps/askToRemoveApp.ts'
import { ConnectedAppIcon } from '../../lib/connectedApps/ConnectedAppIcon.tsx'
import type { GuestPane } from '../../lib/guests/panes.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { EmptyState } from '../../lib/kit/EmptyState.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { openAddress } from '../../lib/services/openAddress.ts'
import { useAppLivenessStore } from '../../lib/stores/appLiveness.ts'
import { useConnectedAppStore } from '../../lib/stores/connectedApps.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { fillByItself, VaultButtons } from '../../vault/index.ts'
import { SiteSlot } from '../view/SiteSlot.tsx'
import { useBrowser } from '../view/useBrowser.ts'
import styles from './apps.module.css'
import { observeSignIn } from './signIn.ts'

const SETTLE_MS = 1200

export default function ConnectedAppView({ appId }: { appId: string }) {
  const { apps, loaded, refresh } = useConnectedAppStore()
  useEffect(() => {
    if (!loaded) void refresh()
  }, [loaded, refresh])
  const app = apps.find(({ id }) => id === appId)
  if (!app) {
    return (
      loaded && (
        <EmptyState
          icon="apps"
          title="App not found"
          className={styles.missing}
          action={<Button onClick={() => void useViewStore.getState().goHome()}>Go home</Button>}
        >
          This connected app may have been removed. Pick another from the sidebar or add a new one.
        </EmptyState>
      )
    )
  }
  return <Site key={app.id} app={app} />
}

const hostOf = (address: string) => (URL.canParse(address) ? new URL(address).hostname.replace(/^www\./, '') : address)

function Site({ app }: { app: ConnectedApp }) {
  const { touch, remove, setNotifications } = useConnectedAppStore.getState()
  const pane = useRef<GuestPane | null>(null)
  const settle = useRef<ReturnType<typeof setTimeout>>(undefined)
  const latest = useRef(app)
  latest.current = app
  useEffect(() => void touch(app.id), [app.id, touch])
  useEffect(() => () => clearTimeout(settle.current), [])

  const browser = useBrowser({
    surfaceId: `connected-app-${app.id}`,
    src: app.url,
    partition: `persist:connectedapp-${app.id}`,
    linkClicks: 'navigate',
    onPane: async (opened) => {
      pane.current = opened
      if (opened) await api.webMenu.setSurface(await opened.id, 'connected-app')
    },
    onNav({ title }) {
      if (title && latest.current.notifications) useAppLivenessStore.getState().report(app.id, title)
      clearTimeout(settle.current)
      settle.current = setTimeout(() => pane.current && void observeSignIn(pane.current, app.id, title), SETTLE_MS)
    },
  })
  const { address, title, can, loading, go } = browser
  // Each page once, when it stands, and when an entry is bound to the open page.
  const tried = useRef('')
  useEffect(() => {
    const opened = pane.current
    const page = `${app.vaultEntryId} ${opened?.address()}`
    if (loading || !opened || tried.current === page) return
    tried.current = page
    void fillByItself(app, opened)
  }, [loading, app])
  async function forget() {
    if (!(await askToRemoveApp(app))) return
    await remove(app.id)
    await useViewStore.getState().goHome()
  }
  return (
    <section className={styles.app} aria-label={app.title}>
      <header>
        <ConnectedAppIcon app={app} size={28} glyphSize={16} />
        <div>
          <h1>{app.title}</h1>
          <p>
            {hostOf(address || app.url)}
            {title && ` · ${title}`}
          </p>
        </div>
        <IconButton icon="arrow_back" label="Back" disabled={!can.back} onClick={() => go('back')} />
        <IconButton icon="arrow_forward" label="Forward" disabled={!can.forward} onClick={() => go('forward')} />
        <IconButton icon="refresh" label="Reload" className={loading ? styles.turning : undefined} onClick={() => go('reload')} />
        <IconButton icon="open_in_new" label="Open in system browser" onClick={() => void openAddress(app.url)} />
        <IconButton
          icon={app.notifications ? 'notifications_active' : 'notifications_off'}
          filled={app.notifications}
          on={app.notifications}
          label={
            app.notifications
              ? 'Unread count shown in the side menu — click to stop showing it'
              : 'Show this app’s unread count in the side menu'
          }
          data-testid="connected-app-notifications"
          onClick={() => void setNotifications(app.id, !app.notifications)}
        />
        <VaultButtons app={app} guest={() => pane.current} />
        <IconButton icon="delete" label="Remove this app" onClick={() => void forget()} />
      </header>
      <SiteSlot browser={browser} />
    </section>
  )
}
