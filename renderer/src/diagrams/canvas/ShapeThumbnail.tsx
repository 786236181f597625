// A shape in small, for lists to choose from.
import { useMemo } from 'react'
import { fmt } from '../../../../shared/diagrams/boxes.ts'
import type { ShapeDefinition } from '../../../../shared/diagrams/shapes/kit.ts'
import { resolveNodeStyle } from '../../../../shared/diagrams/styles.ts'
import { partPaint } from '../../../../shared/diagrams/svg/node.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import styles from './canvas.module.css'

const GREY = '#475569'

export function ShapeThumbnail({ shape, size = 34, themeId }: { shape: ShapeDefinition; size?: number; themeId?: string | undefined }) {
  const { w, h, parts } = useMemo(() => {
    const scale = Math.min(size / shape.w, (0.82 * size) / shape.h)
    const node = { id: '', x: 0, y: 0, label: '', shape: shape.id, color: shape.color ?? GREY }
    const style = { ...resolveNodeStyle(node, themeId), strokeWidth: 1.4 / scale, shadow: false }
    const geometry = shape.draw(shape.w, shape.h)
    const painted = geometry.parts.flatMap(({ d, paint }) => {
      const attributes = partPaint(paint, style)
      if (!attributes) return []
      const { fill, stroke } = attributes
      return [{ d, fill, stroke, width: attributes['stroke-width'], opacity: attributes['fill-opacity'] }]
    })
    return { w: Math.max(10, shape.w * scale), h: Math.max(10, shape.h * scale), parts: painted }
  }, [shape, size, themeId])
  if (!parts.length || shape.special === 'icon')
    return <SymbolIcon name={shape.icon ?? (shape.special === 'text' ? 'title' : 'crop_free')} size={Math.round(size * 0.65)} />
  return (
    <svg
      className={styles.thumbnail}
      width={w + 4}
      height={h + 4}
      viewBox={`${fmt((-2 * shape.w) / w)} ${fmt((-2 * shape.h) / h)} ${fmt(shape.w * (1 + 4 / w))} ${fmt(shape.h * (1 + 4 / h))}`}
      aria-hidden="true"
    >
      {parts.map(({ d, fill, stroke, width, opacity }) => (
        <path
          key={d}
          d={d}
          fill={String(fill)}
          stroke={stroke ? String(stroke) : undefined}
          strokeWidth={width}
          fillOpacity={opacity}
          strokeLinejoin="round"
        />
      ))}
    </svg>
  )
}
