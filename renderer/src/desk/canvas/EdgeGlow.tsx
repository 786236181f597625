// The light along an edge of the desk while the view moves that way.
import type { CSSProperties } from 'react'
import styles from './EdgeGlow.module.css'
import { AT_REST, type EdgeIntensities } from './edgePan.ts'

const SIDES = ['top', 'right', 'bottom', 'left'] as const

export function EdgeGlow({ intensity, visible }: { intensity: EdgeIntensities; visible: boolean }) {
  if (!visible || intensity === AT_REST) return null
  return SIDES.map((side) => <EdgeGlowStrip key={side} side={side} intensity={intensity[side]} />)
}

function EdgeGlowStrip({ side, intensity }: { side: (typeof SIDES)[number]; intensity: number }) {
  if (intensity <= 0) return null
  const alpha = 0.04 + 0.34 * intensity
  return (
    <i className={styles.strip} data-side={side} style={{ '--alpha': alpha, '--depth': `${56 + 24 * intensity}px` } as CSSProperties} />
  )
}
