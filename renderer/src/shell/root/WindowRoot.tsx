// The root of the window page: frame, current screen, and everything that exists once over all screens.
import { useDeferredValue, useEffect, useState } from 'react'
import { ErrorBoundary } from '../../lib/error/ErrorBoundary.tsx'
import { useAccountStore } from '../../lib/stores/account.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { Frame } from './Frame.tsx'
import { loadFirstScreen } from './firstScreen.ts'
import { Overlays } from './Overlays.tsx'
import { ScreenPlace } from './ScreenPlace.tsx'
import { screenOf } from './screenOf.ts'
import { startAfterFirstPaint } from './start.ts'
import { useDeskOfView } from './useDeskOfView.ts'

let started = false

export function WindowRoot() {
  useEffect(() => {
    if (started) return
    started = true
    void startAfterFirstPaint()
  }, [])
  return (
    <ErrorBoundary>
      <Application />
    </ErrorBoundary>
  )
}

function Application() {
  const [loaded, setLoaded] = useState(false)
  const ready = useAccountStore((state) => state.bootStatus === 'ready') && loaded
  // With the screen it belongs to: the old one would be drawn anew, wider, just before it goes.
  const fullBleed = useDeferredValue(useViewStore((state) => screenOf(state.view)?.fullBleed ?? false))
  useDeskOfView()
  useEffect(() => void loadFirstScreen().then(() => setLoaded(true)), [])
  return (
    <>
      <Frame fullBleed={fullBleed}>{ready && <ScreenPlace />}</Frame>
      {ready && <Overlays />}
    </>
  )
}
