// The controls that float over the canvas: toolbar, pill, jump list, minimap. They cover it and let the pointer through beside them.
import styles from './DeskChrome.module.css'
import { DeskPill } from './DeskPill.tsx'
import { FloatingToolbar } from './FloatingToolbar.tsx'
import { MinimapCorner } from './MinimapCorner.tsx'

export const DeskChrome = () => (
  <div className={styles.layer}>
    <DeskPill />
    <FloatingToolbar />
    <MinimapCorner />
  </div>
)
