// Everything that exists once and lies over the screens, from the lowest layer to the highest. One that fails disappears alone.
import { Suspense, useEffect, useState } from 'react'
import { ErrorBoundary } from '../../lib/error/ErrorBoundary.tsx'
import { layers } from '../../lib/view/overlay.ts'
import { EarlyKeys } from './EarlyKeys.tsx'
import { firstScreenShown } from './firstScreen.ts'
import styles from './Overlays.module.css'
import { overlays } from './registry.ts'

type LoadedOverlay = (typeof overlays)[number]
const always = () => true
/** Notices and panels come by themselves, while somebody may be writing elsewhere. */
const TAKE_KEYS: ReadonlySet<LoadedOverlay['layer']> = new Set(['dialog', 'overlay', 'picker', 'prompt'])

export function Overlays() {
  const [settled, setSettled] = useState(false)
  useEffect(() => {
    // One frame more, so that it is painted too.
    void firstScreenShown().then(() => setTimeout(setSettled, 20, true))
  }, [])
  return settled && overlays.map((overlay) => <Piece key={overlay.name} overlay={overlay} />)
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
