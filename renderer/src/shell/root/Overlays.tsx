// Everything that exists once and lies over the screens, from the lowest layer to the highest. One that fails disappears alone.
import { Suspense, useEffect, useState } from 'react'
import { ErrorBoundary } from '../../lib/error/ErrorBoundary.tsx'
import { layers } from '../../lib/view/overlay.ts'
import { EarlyKeys } from './EarlyKeys.tsx'
import { firstScreenShown } from './firstScreen.ts'
import styles from './Overlays.module.css'
import { type LoadedOverlay, loadOverlays } from './registry.ts'

const always = () => true
/** Notices and panels come by themselves, while somebody may be writing elsewhere. */
const TAKE_KEYS: ReadonlySet<LoadedOverlay['layer']> = new Set(['dialog', 'overlay', 'picker', 'prompt'])

export function Overlays() {
  const [overlays, setOverlays] = useState<readonly LoadedOverlay[]>([])
  useEffect(() => {
    const load = () => loadOverlays().then(setOverlays)
    // One frame more, so that it is painted too. Without them no dialog would open, so a piece that did not come is asked for again.
    void firstScreenShown().then(() => setTimeout(() => load().catch(load), 20))
  }, [])
  return overlays.map((overlay) => <Piece key={overlay.name} overlay={overlay} />)
}

function Piece({ overlay }: { overlay: LoadedOverlay }) {
  return (
    <ErrorBoundary scope="piece">
      <Opened overlay={overlay} />
    </ErrorBoundary>
  )
}

function Opened({ overlay }: { overlay: LoadedOverlay }) {
  const useOpen = overlay.useOpen ?? always
  const open = useOpen()
  const Component = overlay.component
  return (
    open && (
      <div className={styles.layer} style={{ zIndex: layers[overlay.layer] }} data-overlay={overlay.name}>
        <Suspense fallback={overlay.useOpen && TAKE_KEYS.has(overlay.layer) && <EarlyKeys />}>
          <Component />
        </Suspense>
      </div>
    )
  )
}
