// Which wire is being drawn, which has just found its end, and which is open.
import type { Spot } from '../../../../../shared/placement/types.ts'
import { createWindowStore } from '../../../lib/storeKit/createWindowStore.ts'
import { toDesk } from '../../canvas/surface.ts'

interface WireState {
  /** The widget that a new wire starts at; its other end follows the pointer. */
  from: string | null
  /** Both ends are known; the user still says what it is to do. */
  drawn: { source: string; target: string; at: Spot } | null
  /** `at`: where it was pressed, in units of the desk. */
  selected: { id: string; at: Spot } | null
}

export const useWireState = createWindowStore<WireState>(() => ({ from: null, drawn: null, selected: null }))

/** The ground of a section lies over the wires in it and takes their presses. False when there is none at that point. */
export function openWireBelow(at: { clientX: number; clientY: number }): boolean {
  const wires = document.elementsFromPoint(at.clientX, at.clientY).map((element) => element.closest<SVGElement>('[data-wire-id]'))
  const id = wires.find(Boolean)?.dataset.wireId
  if (id) useWireState.setState({ selected: { id, at: toDesk(at) } })
  return !!id
}
