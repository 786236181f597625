// Shapes to choose from where a line was dropped on nothing.
import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { getShape, searchShapes } from '../../../../shared/diagrams/registry.ts'
import styles from './canvas.module.css'
import { ShapeThumbnail } from './ShapeThumbnail.tsx'

const USUAL = ['process', 'decision', 'terminator', 'data', 'database', 'circle', 'note', 'sticky-yellow']
const MOST = 16
const MARGIN = 8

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
  const own = useRef<HTMLDivElement>(null)
  // Near an edge of the canvas it would be cut off.
  // biome-ignore lint/correctness/useExhaustiveDependencies: other shapes may need more room
  useLayoutEffect(() => {
    const { current } = own
    const room = current?.offsetParent
    if (!current || !room) return
    const within = (at: number, size: number, most: number) => `${Math.max(MARGIN, Math.min(at, most - size - MARGIN))}px`
    current.style.left = within(x, current.offsetWidth, room.clientWidth)
    current.style.top = within(y, current.offsetHeight, room.clientHeight)
  }, [x, y, shapes.length])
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
    <div ref={own} role="dialog" aria-label="Add a connected shape" className={styles.quick} data-own-pointer="">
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
          if (event.key !== 'Enter' || event.nativeEvent.isComposing || !first) return
          // The name of the new shape is typed next: the same key would begin a new line there.
          event.preventDefault()
          onPick(first.id)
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
