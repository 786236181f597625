// How large the desk is seen, and the buttons that change it.
import { shortcutLabel } from '../../../../shared/commands.ts'
import { api } from '../../lib/api/index.ts'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { join } from '../../lib/kit/join.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { viewport } from './surface.ts'
import { resetDeskView } from './views.ts'
import styles from './ZoomControls.module.css'

export const ZOOM_STEP = 0.1
const keys = (key: string) => shortcutLabel(['mod', key], api.platform)

/** Around the middle of what is seen, which would leave the view otherwise. */
export function zoomBy(by: 1 | -1) {
  const { zoom, zoomTowardPoint } = useWidgetStore.getState()
  const { width, height, inset } = viewport()
  // Floating sums must not make the next step end at 1.1000000000000001.
  zoomTowardPoint(Math.round((zoom + by * ZOOM_STEP) * 100) / 100, (inset + width) / 2, height / 2)
}

export function ZoomControls({ isOpen }: { isOpen: boolean }) {
  const percent = useWidgetStore((state) => Math.round(state.zoom * 100))
  return (
    <>
      <button type="button" className={styles.percent} data-tip={`Reset view (${keys('0')})`} onClick={resetDeskView}>
        {percent}%
      </button>
      {/* All of it opens to the right: the figure stays under the pointer that came for it. */}
      <span className={join(styles.side, isOpen && styles.open)} inert={!isOpen}>
        <IconButton small round icon="remove" label="Zoom out" keys={keys('[')} onClick={() => zoomBy(-1)} />
        <IconButton small round icon="add" label="Zoom in" keys={keys(']')} onClick={() => zoomBy(1)} />
        <i className={styles.line} />
        <IconButton
          small
          round
          icon="pan_tool"
          label="Pan tool"
          data-tip="Pan tool — drag the background to move the canvas"
          onClick={resetDeskView}
        />
      </span>
    </>
  )
}
