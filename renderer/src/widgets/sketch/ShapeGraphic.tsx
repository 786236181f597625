import { CORNERS, isOpen, type ShapeContent } from './shapes.ts'
import styles from './sketch.module.css'

export function ShapeGraphic({ shape, fill, stroke, strokeWidth }: Omit<ShapeContent, 'label'>) {
  const width = isOpen(shape) ? Math.max(2, strokeWidth) : strokeWidth
  const line = { stroke, strokeWidth: width, vectorEffect: 'non-scaling-stroke' } as const
  const closed = { ...line, fill, strokeLinejoin: 'round' } as const
  const corners = CORNERS[shape]
  return (
    <svg className={styles.shape} viewBox="0 0 100 100" preserveAspectRatio="none" aria-hidden="true">
      {corners && <polygon points={corners} {...closed} />}
      {(shape === 'rect' || shape === 'rounded') && (
        <rect x="2" y="2" width="96" height="96" rx={shape === 'rounded' ? 14 : 0} {...closed} />
      )}
      {shape === 'ellipse' && <ellipse cx="50" cy="50" rx="47" ry="47" {...closed} />}
      {isOpen(shape) && <line x1="4" y1="50" x2={shape === 'arrow' ? 88 : 96} y2="50" strokeLinecap="round" {...line} />}
      {shape === 'arrow' && <polygon points="80,38 98,50 80,62" fill={stroke} />}
    </svg>
  )
}
