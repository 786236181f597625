// Keeps widgets where they are while rearranging this desk is not allowed.
import { showNotice } from '../../lib/notice/notices.ts'
import { DRAG_THRESHOLD } from '../constants.ts'

export type ArrangeGate = 'move' | 'resize' | 'hide'

/** What the user is told when a gesture of that kind is not allowed now; null when it is. */
type GateRule = (gate: ArrangeGate) => string | null
let rule: GateRule = () => null

/** For whoever shares a desk with rules of its own. */
export function setArrangeRule(next: GateRule | null) {
  rule = next ?? (() => null)
}

/** For who goes another way then. */
export const isDeskLocked = (): boolean => rule('move') !== null

/** Tells the user why, when it is. */
export function isArrangingBlocked(gate: ArrangeGate): boolean {
  const reason = rule(gate)
  if (reason) showNotice({ text: reason, icon: 'info' }, 6000)
  return reason !== null
}

/** True when the caller must not start its drag. The reason is given once the pointer really drags. */
export function guardArrangeDrag(press: PointerEvent, gate: ArrangeGate, target: EventTarget = window): boolean {
  if (rule(gate) === null) return false
  if (press.button !== 0) return true
  const onMove = (event: Event) => {
    const { clientX, clientY } = event as PointerEvent
    if (Math.hypot(clientX - press.clientX, clientY - press.clientY) < DRAG_THRESHOLD) return
    stop()
    isArrangingBlocked(gate)
  }
  const stop = () => {
    target.removeEventListener('pointermove', onMove, true)
    target.removeEventListener('pointerup', stop, true)
    target.removeEventListener('pointercancel', stop, true)
  }
  target.addEventListener('pointermove', onMove, true)
  target.addEventListener('pointerup', stop, true)
  target.addEventListener('pointercancel', stop, true)
  return true
}
