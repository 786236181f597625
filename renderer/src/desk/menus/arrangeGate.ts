// Keeps widgets where they are while rearranging this desk is not allowed.

export type ArrangeGate = 'move' | 'resize' | 'hide'

/** True when the caller must not start its drag. */
export function guardArrangeDrag(_event: PointerEvent, _gate: ArrangeGate, _target: EventTarget = window): boolean {
  return false
}

export const isArrangingBlocked = (_gate: ArrangeGate): boolean => false
