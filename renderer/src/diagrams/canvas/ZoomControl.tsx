// How large the page is shown.
import { useStore } from 'zustand'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { keepFocus } from '../../lib/kit/keepFocus.ts'
import type { DiagramSession } from '../editor/session.ts'
import styles from './canvas.module.css'

export function ZoomControl({ session }: { session: DiagramSession }) {
  const { camera } = session
  const percent = useStore(camera.store, ({ zoom }) => Math.round(zoom * 100))
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: its buttons leave the keyboard with the shapes
    <div className={styles.zoom} onMouseDown={keepFocus}>
      <IconButton icon="remove" label="Zoom out" small onClick={camera.zoomOut} />
      <button type="button" className={styles.percent} data-tip="Fit page" onClick={() => session.view?.fit()}>
        {percent} %
      </button>
      <IconButton icon="add" label="Zoom in" small onClick={camera.zoomIn} />
    </div>
  )
}
