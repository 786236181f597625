// The Files panel as a small window over the work. Taken to the left edge, it docks.
import { type PointerEvent, useEffect, useRef, useState } from 'react'
import { toStyleLength } from '../../lib/kit/place.ts'
import { type PanelRect, useFilesPanelStore } from '../../lib/stores/filesPanel.ts'
import { isEditableTarget } from '../../lib/widgetFrame/bodyHelpers.ts'
import { FilesPanel } from './FilesPanel.tsx'
import { clampToWindow, dragRect, FLOAT, usualRect } from './geometry.ts'
import styles from './panel.module.css'

const HANDLES = ['n', 's', 'e', 'w', 'ne', 'nw', 'se', 'sw'] as const
const BEGINS_AFTER = 4
const room = () => ({ width: toStyleLength(innerWidth), height: toStyleLength(innerHeight) })

interface Drag {
  handle: string
  x: number
  y: number
  rect: PanelRect
  /** A press on a button becomes a move only when it travels. */
  waits: boolean
}

export default function FloatingFilesWindow() {
  const stored = useFilesPanelStore((state) => state.float)
  const { close, setFloatRect, openBeside } = useFilesPanelStore.getState()
  const [dragged, setDragged] = useState<PanelRect | null>(null)
  const [docks, setDocks] = useState(false)
  const [, redraw] = useState(0)
  const drag = useRef<Drag | null>(null)
  useEffect(() => {
    const onResize = () => redraw((count) => count + 1)
    addEventListener('resize', onResize)
    return () => removeEventListener('resize', onResize)
  }, [])
  const rect = clampToWindow(dragged ?? stored ?? usualRect(room()), room())

  const begin = (handle: string) => (event: PointerEvent<HTMLElement>) => {
    const target = event.target as Element
    if (event.button !== 0 || isEditableTarget(target) || target.closest('[role=menu]')) return
    const waits = !!target.closest('button')
    drag.current = { handle, x: event.clientX, y: event.clientY, rect, waits }
    if (!waits) event.currentTarget.setPointerCapture(event.pointerId)
  }
  const onPointerMove = (event: PointerEvent<HTMLElement>) => {
    const start = drag.current
    if (!start) return
    const [dx, dy] = [toStyleLength(event.clientX - start.x), toStyleLength(event.clientY - start.y)]
    if (start.waits && Math.hypot(dx, dy) < BEGINS_AFTER) return
    if (start.waits) event.currentTarget.setPointerCapture(event.pointerId)
    start.waits = false
    setDragged(dragRect(start.rect, start.handle, dx, dy, room()))
    setDocks(start.handle === 'move' && toStyleLength(event.clientX) <= FLOAT.dockAt)
  }
  const onEnd = () => {
    const isMoved = drag.current && !drag.current.waits && dragged
    drag.current = null
    setDragged(null)
    setDocks(false)
    if (isMoved) setFloatRect(dragged)
    if (isMoved && docks) openBeside()
  }
  const moves = { onPointerMove, onPointerUp: onEnd, onPointerCancel: onEnd }
  return (
    <>
      {docks && <div className={styles.dockPreview} />}
      <div
        role="dialog"
        aria-label="Files"
        className={styles.floating}
        style={{ left: rect.x, top: rect.y, width: rect.w, height: rect.h }}
      >
        <FilesPanel
          host="float"
          onClose={close}
          header={{ onPointerDown: begin('move'), ...moves, 'data-tip': 'Drag to move. Drag to the left edge to dock.' }}
        />
        {HANDLES.map((handle) => (
          <div key={handle} className={styles.edge} data-edge={handle} onPointerDown={begin(handle)} {...moves} />
        ))}
      </div>
    </>
  )
}
