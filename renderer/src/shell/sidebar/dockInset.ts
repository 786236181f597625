// How many pixels at its left edge a desk has covered, for its styles and for its own arithmetic.
import { pageZoom } from '../../lib/kit/place.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'

let published = 0
let onDesk = 0

export function publishDockInset(inset: number) {
  // A desk counts in pixels of the window, whatever the zoom of the interface.
  const covered = Math.round(inset * pageZoom())
  if (inset === published && covered === onDesk) return
  published = inset
  onDesk = covered
  document.documentElement.style.setProperty('--zv-dock-inset', `${inset}px`)
  useWidgetStore.getState().setDockInset(covered)
}
