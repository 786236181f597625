// What the user came for goes first: the rest of the window waits until the first screen stands.
import type { ComponentType } from 'react'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { screens } from './registry.ts'

const LONGEST_WAIT = 1000

let loading: Promise<void> | null = null
/** Its code is on the way while the frame is drawn. What React loads by itself it would show a third of a second later. */
export function loadFirstScreen(): Promise<void> {
  const screen = screens.get(useViewStore.getState().view.kind)
  loading ??= (screen?.load() ?? Promise.resolve()).then(
    (file) => {
      if (screen && file) screen.component = file.default as ComponentType<object>
    },
    // The screen fails again where it is drawn, and says so there.
    () => {},
  )
  return loading
}

let tell = () => {}
const shown = new Promise<void>((done) => {
  tell = done
})
export const tellScreenShown = () => tell()

/** A screen that fails or is slow does not hold up the rest. */
export const firstScreenShown = () => Promise.race([shown, new Promise((done) => setTimeout(done, LONGEST_WAIT))])
