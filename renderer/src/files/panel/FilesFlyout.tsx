// The Files panel at the left edge of the work.
import { type CSSProperties, type KeyboardEvent, type PointerEvent, useRef, useState } from 'react'
import { join } from '../../lib/kit/join.ts'
import { toStyleLength } from '../../lib/kit/place.ts'
import { reservedFilesWidth, useFilesPanelStore } from '../../lib/stores/filesPanel.ts'
import { FilesPanel } from './FilesPanel.tsx'
import { placeFlyout, WIDTH } from './geometry.ts'
import styles from './panel.module.css'

const STEP = 16

export default function FilesFlyout() {
  const anchor = useFilesPanelStore((state) => state.anchor)
  const stored = useFilesPanelStore((state) => state.width)
  const pinned = useFilesPanelStore((state) => state.pinned)
  const dragging = useFilesPanelStore((state) => state.dragging)
  const reserved = useFilesPanelStore(reservedFilesWidth)
  const { close, setWidth } = useFilesPanelStore.getState()
  // Stored at the end of the drag only: a docked panel's width moves the work beside it.
  const [dragged, setDragged] = useState<number | null>(null)
  const start = useRef<{ x: number; width: number } | null>(null)
  if (!anchor) return null
  const { kind, width, most, ...place } = placeFlyout(anchor, { width: dragged ?? stored, pinned, reserved })
  const within = (wanted: number) => Math.round(Math.max(WIDTH.least, Math.min(wanted, most)))

  const onPointerDown = (event: PointerEvent<HTMLElement>) => {
    if (event.button !== 0) return
    event.currentTarget.setPointerCapture(event.pointerId)
    start.current = { x: event.clientX, width }
  }
  const onPointerMove = (event: PointerEvent) => {
    if (start.current) setDragged(within(start.current.width + toStyleLength(event.clientX - start.current.x)))
  }
  const onEnd = () => {
    if (start.current && dragged !== null) setWidth(dragged)
    start.current = null
    setDragged(null)
  }
  const onKeyDown = ({ key, ...event }: KeyboardEvent) => {
    const wanted = { ArrowLeft: width - STEP, ArrowRight: width + STEP, Home: WIDTH.least, End: most }[key]
    if (wanted === undefined) return
    event.preventDefault()
    setWidth(within(wanted))
  }
  return (
    <aside
      aria-label="Files"
      data-testid="files-flyout"
      className={join(styles.flyout, styles[kind], kind === 'sheet' && dragging && styles.letThrough)}
      style={{ ...place, width } as CSSProperties}
    >
      <FilesPanel host="flyout" onClose={close} />
      {/* biome-ignore lint/a11y/useSemanticElements: a rule cannot be dragged or focused */}
      <div
        role="separator"
        tabIndex={0}
        aria-orientation="vertical"
        aria-label="Resize Files"
        aria-valuenow={width}
        aria-valuemin={WIDTH.least}
        aria-valuemax={most}
        aria-valuetext={`${width} pixels wide`}
        data-tip={dragged === null ? 'Drag to resize. Double-click to reset.' : undefined}
        className={styles.resize}
        onPointerDown={onPointerDown}
        onPointerMove={onPointerMove}
        onPointerUp={onEnd}
        onPointerCancel={onEnd}
        onDoubleClick={() => setWidth(WIDTH.usual)}
        onKeyDown={onKeyDown}
      />
    </aside>
  )
}
