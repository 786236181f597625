// The picture of a connected application: its own, that of its site, or its glyph on its colour.
import type { CSSProperties } from 'react'
import type { ConnectedApp } from '../../../../shared/records/connectedApp.ts'
import { SymbolIcon } from '../icons/SymbolIcon.tsx'
import { join } from '../kit/join.ts'
import styles from './ConnectedAppIcon.module.css'

export interface ConnectedAppIconProps {
  app: Pick<ConnectedApp, 'icon' | 'color' | 'iconPngBase64'>
  size: number
  glyphSize?: number
  className?: string
}

export function ConnectedAppIcon({ app, size, glyphSize = Math.round(size * 0.6), className }: ConnectedAppIconProps) {
  if (app.iconPngBase64) {
    return (
      <img className={className} src={`data:image/png;base64,${app.iconPngBase64}`} width={size} height={size} alt="" draggable={false} />
    )
  }
  const style = { width: size, height: size, '--tint': app.color || 'rgb(var(--accent))' } as CSSProperties
  return (
    <span className={join('tinted', styles.ground, className)} style={style}>
      <SymbolIcon name={app.icon || 'apps'} size={glyphSize} />
    </span>
  )
}
