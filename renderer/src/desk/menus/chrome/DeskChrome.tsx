// The controls that float over the canvas: the bar of the desk above, its quiet corner below. They let the pointer through beside them.
import { keepFocus } from '../../../lib/kit/keepFocus.ts'
import styles from './DeskChrome.module.css'
import { DeskCorner } from './DeskCorner.tsx'
import { DeskPill } from './DeskPill.tsx'
import { FloatingToolbar, useToolbarPlace } from './FloatingToolbar.tsx'

export function DeskChrome() {
  const isTornOff = useToolbarPlace((state) => state.place !== null)
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: its buttons leave the keyboard where it is
    <div className={styles.layer} data-desk-chrome onMouseDown={keepFocus}>
      <DeskPill />
      {isTornOff && <FloatingToolbar />}
      <DeskCorner />
    </div>
  )
}
