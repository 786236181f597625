// How many pixels at its left edge a desk has covered, for its styles and for its own arithmetic.
import { useWidgetStore } from '../../lib/stores/widgets.ts'

let published = 0

export function publishDockInset(inset: number) {
  if (inset === published) return
  published = inset
  document.documentElement.style.setProperty('--zv-dock-inset', `${inset}px`)
  useWidgetStore.getState().setDockInset(inset)
}
