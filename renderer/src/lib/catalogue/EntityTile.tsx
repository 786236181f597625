// A catalogue picture in a 44-pixel square, as hubs and galleries show it.
import { SymbolIcon } from '../icons/SymbolIcon.tsx'
import { solidIcon } from '../icons/solidIcon.ts'
import { join } from '../kit/join.ts'
import { ASSETS } from './assets.ts'
import { EntityIcon } from './EntityIcon.tsx'
import styles from './EntityTile.module.css'
import { resolveEntityVisual } from './entityVisual.ts'

export interface EntityTileProps {
  kind: string
  id: string
  fallback?: string
  /** A class that sets the colour. */
  tone?: string
  size?: number
}

export function EntityTile({ kind, id, fallback, tone, size = 40 }: EntityTileProps) {
  const visual = resolveEntityVisual(kind, id)
  if (visual.asset && ASSETS[visual.asset]) {
    return (
      <span className={styles.tile}>
        <EntityIcon kind={kind} id={id} size={size} fallback={fallback} />
      </span>
    )
  }
  return (
    <span className={join(styles.tile, styles.tinted, tone)}>
      <SymbolIcon name={solidIcon(fallback ?? visual.fallback)} size={22} />
    </span>
  )
}
