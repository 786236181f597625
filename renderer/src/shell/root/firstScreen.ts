// What the user came for goes first: the rest of the window waits until the first screen stands.
import type { ComponentType } from 'react'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { endOpening } from './openingPicture.ts'
import { screenOf } from './screenOf.ts'

const LONGEST_WAIT = 1000
const longEnough = () => new Promise<void>((done) => setTimeout(done, LONGEST_WAIT))

let loading: Promise<void> | null = null
/**
 * Its code is on the way while the frame is drawn. What React loads by itself it would show a third of a second later; from
 * a slow disk it does, since only then the place of the screen shows that something is coming.
 */
export function loadFirstScreen(): Promise<void> {
  if (loading) return loading
  const screen = screenOf(useViewStore.getState().view)
  let late = false
  const loaded = (screen?.load() ?? Promise.resolve()).then(
    (file) => {
      // Once drawn, another component in its place would begin anew and lose what was typed.
      if (screen && file && !late) screen.component = file.default as ComponentType<object>
    },
    // The screen fails again where it is drawn, and says so there.
    () => {},
  )
  const waited = longEnough().then(() => {
    late = true
  })
  loading = Promise.race([loaded, waited])
  return loading
}

let tell = () => {}
const shown = new Promise<void>((done) => {
  tell = done
})
export function tellScreenShown(): void {
  performance.mark('screen:first')
  endOpening()
  tell()
}

/** A screen that fails or is slow does not hold up the rest. */
export const firstScreenShown = () => Promise.race([shown, longEnough()])
