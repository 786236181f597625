// The web applications to choose from when the user connects one.
import type { CSSProperties } from 'react'
import { toHttpUrl } from '../../../../shared/webAddress/toHttpUrl.ts'
import { SymbolIcon } from '../icons/SymbolIcon.tsx'
import { join } from '../kit/join.ts'
import { EntityIcon } from './EntityIcon.tsx'
import { resolveEntityVisual } from './entityVisual.ts'
import styles from './PresetGrid.module.css'
import type { ConnectedAppPreset } from './presets.ts'

export interface PresetGridProps {
  presets: readonly ConnectedAppPreset[]
  /** Addresses that are connected already. */
  existingUrls: ReadonlySet<string>
  /** The preset that is being added. */
  busyId: string | null
  onAdd: (preset: ConnectedAppPreset) => void
}

export function PresetGrid({ presets, existingUrls, busyId, onAdd }: PresetGridProps) {
  return (
    <div className={styles.grid}>
      {presets.map((preset) => {
        const added = existingUrls.has(preset.url)
        const busy = busyId === preset.id
        const host = toHttpUrl(preset.url)?.hostname.replace(/^www\./, '')
        return (
          <button
            key={preset.id}
            type="button"
            disabled={added || busy}
            className={join(styles.preset, added && styles.added)}
            onClick={() => onAdd(preset)}
          >
            {resolveEntityVisual('connected', preset.id).asset ? (
              <EntityIcon kind="connected" id={preset.id} size={32} fallback={preset.icon} />
            ) : (
              <span className={join('tinted', styles.tile)} style={{ '--tint': preset.color } as CSSProperties}>
                <SymbolIcon name={preset.icon} size={16} />
              </span>
            )}
            <span className={styles.words}>
              <b>{preset.title}</b>
              <small>{added ? 'already added' : busy ? 'adding…' : host}</small>
            </span>
            {added && <SymbolIcon name="check_circle" size={18} filled className={styles.check} />}
          </button>
        )
      })}
    </div>
  )
}
