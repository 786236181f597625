// The quiet corner of the desk. At rest it says how large the desk is seen; under the pointer or the focus it opens
// to its zoom, its map, its automations and its tools.
import { useRef, useState } from 'react'
import { join } from '../../../lib/kit/join.ts'
import { ZoomControls } from '../../canvas/ZoomControls.tsx'
import { AutomationsControl, useNeedsLook } from '../../panels/wires/AutomationsPanel.tsx'
import styles from './DeskCorner.module.css'
import { FloatingToolbar, useToolbarPlace } from './FloatingToolbar.tsx'
import { MinimapCorner } from './MinimapCorner.tsx'
import { useClosing } from './useClosing.ts'

const CLOSE_AFTER = 280

export function DeskCorner() {
  const [open, setOpen] = useState(false)
  const corner = useRef<HTMLDivElement>(null)
  const timer = useClosing(setOpen)
  const isTornOff = useToolbarPlace((state) => state.place !== null)
  const needsLook = useNeedsLook()
  const enter = () => {
    clearTimeout(timer.current)
    setOpen(true)
  }
  const leave = () => {
    clearTimeout(timer.current)
    timer.current = setTimeout(() => {
      // What it has opened hangs on it.
      const isHeld = corner.current?.matches(':hover, :focus-within') || corner.current?.querySelector('[aria-expanded="true"]')
      if (isHeld) leave()
      else setOpen(false)
    }, CLOSE_AFTER)
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only shows more while the pointer or the focus is here
    <div
      ref={corner}
      className={join(styles.corner, open && styles.open)}
      data-floating-menu
      data-edge-pan-quiet
      data-testid="zoom-controls"
      onPointerEnter={enter}
      onPointerLeave={leave}
      onFocus={enter}
      onBlur={leave}
    >
      <div className={styles.bar}>
        {/* First, where nothing that opens beside them can push them away from the pointer. */}
        {!isTornOff && <FloatingToolbar />}
        <ZoomControls isOpen={open} />
        <span className={styles.more} inert={!open}>
          <i className={styles.line} />
          <MinimapCorner />
          <AutomationsControl />
        </span>
        {needsLook && !open && <i className={styles.mark} />}
      </div>
    </div>
  )
}
