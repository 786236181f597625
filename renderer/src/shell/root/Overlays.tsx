// Everything that exists once and lies over the screens, from the lowest layer to the highest. One that fails disappears alone.
import { Suspense, useEffect, useState } from 'react'
import { ErrorBoundary } from '../../lib/error/ErrorBoundary.tsx'
import { EarlyKeys } from '../../lib/kit/LateDialog.tsx'
import { layers } from '../../lib/view/overlay.ts'
import { firstScreenShown } from './firstScreen.ts'
import styles from './Overlays.module.css'
import { type LoadedOverlay, loadOverlays } from './registry.ts'

const always = () => true
/** Notices and panels come by themselves, while somebody may be writing elsewhere. */
const TAKE_KEYS: ReadonlySet<LoadedOverlay['layer']> = new Set(['dialog', 'overlay', 'picker', 'overlay-picker', 'prompt'])

async function loadAfterFirstScreen(): Promise<readonly LoadedOverlay[]> {
  await firstScreenShown()
  // One frame more, so that it is painted too.
  await new Promise((done) => setTimeout(done, 20))
  // Without them no dialog would open: what did not come is asked for once more.
  return loadOverlays().catch(loadOverlays)
}

export function Overlays() {
  const [overlays, setOverlays] = useState<readonly LoadedOverlay[]>([])
  useEffect(() => {
    let left = false
    loadAfterFirstScreen().then(
      (loaded) => {
        if (!left) setOverlays(loaded)
      },
      (error) => console.error('[window] dialogs cannot open:', error),
    )
    return () => {
      left = true
    }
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
