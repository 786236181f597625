// One connected application, with how much waits in it.
import { ConnectedAppIcon } from '../../lib/connectedApps/ConnectedAppIcon.tsx'
import { Badge } from '../../lib/kit/Badge.tsx'
import { Row } from '../../lib/kit/Row.tsx'
import { useAppLivenessStore } from '../../lib/stores/appLiveness.ts'
import { useConnectedAppStore } from '../../lib/stores/connectedApps.ts'
import { Empty, HomeCard } from '../cards/HomeCard.tsx'
import { openConnectedApp } from '../shortcuts/openShortcut.ts'
import type { TileProps } from '../types.ts'

export default function ConnectedAppTile({ config, setConfig }: TileProps) {
  const { apps, loaded } = useConnectedAppStore()
  const counts = useAppLivenessStore((state) => state.counts)
  const app = apps.find(({ id }) => id === config.appId)
  const rows = app ? [app] : apps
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
      {loaded && !rows.length && <Empty>Connect an app in the sidebar, and it can stand here.</Empty>}
    </HomeCard>
  )
}
