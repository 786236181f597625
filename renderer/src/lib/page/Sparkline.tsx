// A small line of how a figure went.
import { type Accent, accentStyle } from './accents.ts'

export interface SparklineProps {
  points: readonly number[]
  width?: number
  height?: number
  tone?: Accent
}

export function sparklinePath(points: readonly number[], width: number, height: number): string {
  const least = Math.min(...points)
  const range = Math.max(...points) - least || 1
  return points
    .map((value, k) => {
      const x = (k / (points.length - 1)) * width
      const y = height - ((value - least) / range) * (height - 4) - 2
      return `${k ? 'L' : 'M'}${x.toFixed(1)} ${y.toFixed(1)}`
    })
    .join(' ')
}

export function Sparkline({ points, width = 84, height = 28, tone }: SparklineProps) {
  if (points.length < 2) return null
  return (
    <svg width={width} height={height} viewBox={`0 0 ${width} ${height}`} aria-hidden="true" style={accentStyle(tone)}>
      <path
        d={sparklinePath(points, width, height)}
        fill="none"
        stroke="currentColor"
        strokeWidth="1.5"
        strokeLinecap="round"
        strokeLinejoin="round"
      />
    </svg>
  )
}
