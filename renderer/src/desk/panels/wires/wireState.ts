// Which wire is being drawn, which has just found its end, and which is open.
import type { Spot } from '../../../../../shared/placement/types.ts'
import { createWindowStore } from '../../../lib/storeKit/createWindowStore.ts'

interface WireState {
  /** The widget that a new wire starts at; its other end follows the pointer. */
  from: string | null
  /** Both ends are known; the user still says what it is to do. */
  drawn: { source: string; target: string; at: Spot } | null
  /** `at`: where it was pressed, in units of the desk. */
  selected: { id: string; at: Spot } | null
}

export const useWireState = createWindowStore<WireState>(() => ({ from: null, drawn: null, selected: null }))
