// The light along an edge of the desk while the view moves that way. Where resting at an edge moves the desk, a faint breath shows it.
import type { CSSProperties } from 'react'
import styles from './EdgeGlow.module.css'
import type { EdgeIntensities } from './edgePan.ts'

const SIDES = ['top', 'right', 'bottom', 'left'] as const
/** From here on the edge itself shows as a line. */
const BRIGHT = 0.15

export function EdgeGlow({ intensity, breathes }: { intensity: EdgeIntensities; breathes: boolean }) {
  return SIDES.map((side) => (intensity[side] > 0 || breathes) && <EdgeGlowStrip key={side} side={side} intensity={intensity[side]} />)
}

function EdgeGlowStrip({ side, intensity }: { side: (typeof SIDES)[number]; intensity: number }) {
  const alpha = intensity > 0 ? 0.04 + 0.34 * intensity : 0.055
  return (
    <i
      className={styles.strip}
      data-side={side}
      data-resting={intensity <= 0 || undefined}
      data-bright={intensity > BRIGHT || undefined}
      style={{ '--alpha': alpha, '--line': 0.35 + 0.4 * intensity, '--depth': `${56 + 24 * intensity}px` } as CSSProperties}
    />
  )
}
