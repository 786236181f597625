// Another arrangement of the desk's frames than its own, while one is shown. The frames themselves stay in the document:
// a page keeps its state and a field its caret, however often the view changes.
import type { ComponentType } from 'react'

export interface Arrangement {
  /** Takes every press on the canvas. */
  press: (event: PointerEvent) => void
  /** Stands in the header of each frame in place of the desk's own buttons. */
  Controls: ComponentType<{ id: string }>
}

let current: Arrangement | null = null
export const arrangement = (): Arrangement | null => current
export function setArrangement(next: Arrangement | null) {
  current = next
}
