// A few large tiles in one card.
import { EntityIcon } from '../../lib/catalogue/EntityIcon.tsx'
import type { EntityRef } from '../../lib/catalogue/entityVisual.ts'
import { join } from '../../lib/kit/join.ts'
import { type Tone, toneStyle } from '../../lib/kit/tones.ts'
import styles from './ActionTiles.module.css'

export interface ActionTile {
  label: string
  /** What it does, for the tooltip. */
  tip?: string
  icon: string
  tone: Tone
  entity?: EntityRef
  testid?: string
  run: () => unknown
}

export const ActionTiles = ({ tiles, wide }: { tiles: readonly ActionTile[]; wide: boolean }) => (
  <div
    className={join(styles.tiles, !wide && styles.narrow)}
    style={{ gridTemplateColumns: `repeat(${wide ? Math.max(2, tiles.length) : 2}, 1fr)` }}
  >
    {tiles.map(({ label, tip, icon, tone, entity = { kind: 'action', id: '' }, testid, run }) => (
      <button key={label} type="button" data-tip={tip} data-testid={testid} onClick={run}>
        <EntityIcon {...entity} size={22} fallback={icon} style={toneStyle(tone)} />
        {label}
      </button>
    ))}
  </div>
)
