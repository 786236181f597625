// The picture of a connected application: its own, that of its site, or its glyph on its colour.
import type { CSSProperties } from 'react'
import type { ConnectedApp } from '../../../../shared/records/connectedApp.ts'
import { useSiteIcon } from '../icons/SiteIcon.tsx'
import { SymbolIcon } from '../icons/SymbolIcon.tsx'
import { join } from '../kit/join.ts'
import styles from './ConnectedAppIcon.module.css'

export interface ConnectedAppIconProps {
  app: Pick<ConnectedApp, 'icon' | 'color' | 'iconPngBase64'> & Partial<Pick<ConnectedApp, 'url' | 'kind'>>
  size: number
  glyphSize?: number
  className?: string
}

export function ConnectedAppIcon({ app, size, glyphSize = Math.round(size * 0.6), className }: ConnectedAppIconProps) {
  const site = useSiteIcon(app.iconPngBase64 || app.kind === 'local' ? null : app.url)
  const picture = app.iconPngBase64 ? `data:image/png;base64,${app.iconPngBase64}` : site
  if (picture) return <img className={className} src={picture} width={size} height={size} alt="" draggable={false} />
  const style = { width: size, height: size, '--tint': app.color || 'rgb(var(--accent))' } as CSSProperties
  return (
    <span className={join('tinted', styles.ground, className)} style={style}>
      <SymbolIcon name={app.icon || 'apps'} size={glyphSize} />
    </span>
  )
}
