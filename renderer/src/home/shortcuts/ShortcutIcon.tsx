import { ConnectedAppIcon } from '../../lib/connectedApps/ConnectedAppIcon.tsx'
import { useSiteIcon } from '../../lib/icons/SiteIcon.tsx'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { type Tone, toneStyle } from '../../lib/kit/tones.ts'
import { useConnectedAppStore } from '../../lib/stores/connectedApps.ts'
import styles from './ShortcutIcon.module.css'
import type { HomeShortcut } from './types.ts'

interface Props {
  target: HomeShortcut
  icon: string
  tone: Tone
  chipSize: number
  glyphSize: number
}

export function ShortcutIcon({ target, icon, tone, chipSize, glyphSize }: Props) {
  const app = useConnectedAppStore(({ apps }) => (target.kind === 'connected-app' ? apps.find(({ id }) => id === target.appId) : undefined))
  const site = useSiteIcon(target.kind === 'url' ? target.url : null)
  if (app) return <ConnectedAppIcon app={app} size={chipSize - 4} />
  return (
    <span className={styles.chip} style={{ width: chipSize, height: chipSize }}>
      {site ? (
        <img src={site} width={glyphSize} height={glyphSize} alt="" draggable={false} />
      ) : (
        <SymbolIcon name={icon} size={glyphSize} style={toneStyle(tone)} />
      )}
    </span>
  )
}
