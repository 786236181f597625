// The frames that are mounted. The list draws when one comes or goes, never when one changes.
import { memo, useLayoutEffect, useSyncExternalStore } from 'react'
import { useWidgetStore, widgetById } from '../../lib/stores/widgets.ts'
import { SectionWidget } from '../frame/SectionWidget.tsx'
import { WorkWidgetFrame } from '../frame/WorkWidgetFrame.tsx'
import { useShownApart } from '../stores/shownApart.ts'
import styles from './DeskCanvas.module.css'
import { framesMounted, mountedWidgets, onMountedWidgets, setPaper } from './mounting.ts'

export const BlankSheets = () => <svg ref={setPaper} className={styles.sheets} aria-hidden="true" />

export const Frames = memo(function Frames() {
  const ids = useSyncExternalStore(onMountedWidgets, mountedWidgets)
  // Shown in full view, and only there.
  const focused = useWidgetStore((state) => state.focusedWidgetId)
  const apart = useShownApart((state) => state.ids)
  useLayoutEffect(framesMounted)
  const shown = focused || apart.length ? ids.filter((id) => id !== focused && !apart.includes(id)) : ids
  return shown.map((id) => (widgetById(id)?.kind === 'section' ? <SectionWidget key={id} id={id} /> : <WorkWidgetFrame key={id} id={id} />))
})
