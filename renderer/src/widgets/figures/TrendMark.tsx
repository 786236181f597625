// An arrow and how much: the newest reading against the one before it.

import type { CSSProperties } from 'react'
import { measureTrend, trendText } from '../../../../shared/charts/trend.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import styles from './figures.module.css'

const ICONS = { up: 'trending_up', down: 'trending_down', flat: 'trending_flat' } as const

/** A figure grows smaller where it has no room. */
export const lettersOf = (figure: string) => ({ '--letters': figure.length }) as CSSProperties

export function TrendMark({ points, digits }: { points: readonly number[]; digits: number }) {
  const trend = measureTrend(points)
  if (!trend) return null
  return (
    <span className={styles.trend} data-direction={trend.direction}>
      <SymbolIcon name={ICONS[trend.direction]} size={14} />
      {trendText(trend, digits)}
    </span>
  )
}
