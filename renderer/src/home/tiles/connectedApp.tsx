// One connected application, with how much waits in it.
import { useState } from 'react'
import { AddApp } from '../../lib/connectedApps/AddApp.tsx'
import { ConnectedAppIcon } from '../../lib/connectedApps/ConnectedAppIcon.tsx'
import { Badge } from '../../lib/kit/Badge.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { Row } from '../../lib/kit/Row.tsx'
import { useAppLivenessStore } from '../../lib/stores/appLiveness.ts'
import { useConnectedAppStore } from '../../lib/stores/connectedApps.ts'
import { HomeActionTile } from '../actions/HomeActionTile.tsx'
import { Empty, HomeCard } from '../cards/HomeCard.tsx'
import { openConnectedApp } from '../shortcuts/openShortcut.ts'
import type { TileProps } from '../types.ts'

export default function ConnectedAppTile({ size, config, setConfig }: TileProps) {
  const { apps, loaded } = useConnectedAppStore()
  const counts = useAppLivenessStore((state) => state.counts)
  const [adding, setAdding] = useState(false)
  const app = apps.find(({ id }) => id === config.appId)
  const rows = app ? [app] : apps
  const add = () => setAdding(true)
  const dialog = adding && <AddApp onClose={() => setAdding(false)} onAdded={(appId) => setConfig({ appId })} />
  // There is no room to choose in: the one that is connected, or the way to connect one.
  const [only] = rows
  if (size === 'icon') {
    return (
      <HomeActionTile
        name={only?.title ?? 'Add app'}
        icon="hub"
        tone="cyan"
        entity={{ kind: 'action', id: '' }}
        picture={only && <ConnectedAppIcon app={only} size={26} glyphSize={15} />}
        onPress={() => (only ? openConnectedApp(only.id) : add())}
      >
        {dialog}
      </HomeActionTile>
    )
  }
  return (
    <HomeCard title={app ? 'Connected app' : 'Which app?'} icon="hub" tone="cyan">
      {rows.map((one) => {
        const waiting = one.notifications ? (counts[one.id]?.count ?? 0) : 0
        return (
          <Row
            key={one.id}
            lead={<ConnectedAppIcon app={one} size={22} glyphSize={13} />}
            label={one.title}
            end={waiting > 0 && <Badge count={waiting} />}
            onClick={() => (app ? void openConnectedApp(one.id) : setConfig({ appId: one.id }))}
          />
        )
      })}
      {loaded && !rows.length && (
        <>
          <Empty>An app you connect can stand here.</Empty>
          <Button icon="add" style={{ alignSelf: 'start', marginTop: 'auto' }} onClick={add}>
            Add app
          </Button>
        </>
      )}
      {dialog}
    </HomeCard>
  )
}
