// The controls that float over the canvas: the bar of the desk above, its quiet corner below. They let the pointer through beside them.
import styles from './DeskChrome.module.css'
import { DeskCorner } from './DeskCorner.tsx'
import { DeskPill } from './DeskPill.tsx'
import { FloatingToolbar, useToolbarPlace } from './FloatingToolbar.tsx'

export function DeskChrome() {
  const isTornOff = useToolbarPlace((state) => state.place !== null)
  return (
    <div className={styles.layer} data-desk-chrome>
      <DeskPill />
      {isTornOff && <FloatingToolbar />}
      <DeskCorner />
    </div>
  )
}
