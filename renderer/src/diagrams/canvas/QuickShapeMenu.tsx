// Shapes to choose from where a line was dropped on nothing.
import { useEffect, useState } from 'react'
import { getShape, searchShapes } from '../../../../shared/diagram/registry.ts'
import styles from './canvas.module.css'
import { ShapeThumbnail } from './ShapeThumbnail.tsx'

const USUAL = ['process', 'decision', 'terminator', 'data', 'database', 'circle', 'note', 'sticky-yellow']
const MOST = 16

interface QuickShapeMenuProps {
  x: number
  y: number
  themeId?: string | undefined
  onPick: (shape: string) => void
  onClose: () => void
}

export function QuickShapeMenu({ x, y, themeId, onPick, onClose }: QuickShapeMenuProps) {
  const [query, setQuery] = useState('')
  const shapes = query.trim() ? searchShapes(query).slice(0, MOST) : USUAL.map(getShape)
  useEffect(() => {
    const onKey = (event: KeyboardEvent) => {
      if (event.key !== 'Escape') return
      event.preventDefault()
      event.stopPropagation()
      onClose()
    }
    addEventListener('keydown', onKey, true)
    return () => removeEventListener('keydown', onKey, true)
  }, [onClose])
  return (
    <div role="dialog" aria-label="Add a connected shape" className={styles.quick} style={{ left: x, top: y }} data-own-pointer="">
      <input
        className="zv-field"
        // biome-ignore lint/a11y/noAutofocus: it opens for typing, and goes with Escape
        autoFocus
        placeholder="Add a connected shape…"
        value={query}
        onChange={(event) => setQuery(event.target.value)}
        onKeyDown={(event) => {
          event.stopPropagation()
          const [first] = shapes
          if (event.key === 'Enter' && !event.nativeEvent.isComposing && first) onPick(first.id)
        }}
      />
      <div>
        {shapes.map((shape) => (
          <button key={shape.id} type="button" aria-label={shape.label} data-tip={shape.label} onClick={() => onPick(shape.id)}>
            <ShapeThumbnail shape={shape} size={30} themeId={themeId} />
          </button>
        ))}
      </div>
    </div>
  )
}
