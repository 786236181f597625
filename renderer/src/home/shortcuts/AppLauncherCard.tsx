import { useState } from 'react'
import { AddApp } from '../../lib/connectedApps/AddApp.tsx'
import { ConnectedAppIcon } from '../../lib/connectedApps/ConnectedAppIcon.tsx'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { useConnectedAppStore } from '../../lib/stores/connectedApps.ts'
import { Empty, HomeCard } from '../cards/HomeCard.tsx'
import styles from './AppLauncherCard.module.css'
import { openConnectedApp } from './openShortcut.ts'

const MOST = 8

export function AppLauncherCard() {
  const { apps, loaded } = useConnectedAppStore()
  const [adding, setAdding] = useState(false)
  const favourites = apps.filter(({ pinned }) => pinned)
  return (
    <HomeCard title="App launcher" icon="apps" tone="violet" data-testid="home-app-launcher">
      {loaded && !apps.length && <Empty>The apps you connect stand here, one press away.</Empty>}
      <div className={styles.apps}>
        {(favourites.length ? favourites : apps).slice(0, MOST).map((app) => (
          <button
            key={app.id}
            type="button"
            aria-label={app.title}
            data-tip={app.title}
            data-testid={`home-app-launch-${app.id}`}
            onClick={() => void openConnectedApp(app.id)}
          >
            <ConnectedAppIcon app={app} size={38} glyphSize={24} />
          </button>
        ))}
        <button
          type="button"
          className={styles.add}
          aria-label="Add app"
          data-tip="Add app"
          data-testid="home-app-launcher-add"
          onClick={() => setAdding(true)}
        >
          <SymbolIcon name="add" size={20} />
        </button>
      </div>
      {adding && <AddApp onClose={() => setAdding(false)} onAdded={(id) => void openConnectedApp(id)} />}
    </HomeCard>
  )
}
