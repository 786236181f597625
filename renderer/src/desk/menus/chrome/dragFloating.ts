// Moving something that floats over the desk by hand.
import { toStyleLength } from '../../../lib/kit/place.ts'

const HELD = 'button, [data-no-drag]'
/** Whether a press or a double-click is meant for the bar itself and not for something on it. */
export const isOnBar = (event: { target: EventTarget }) => event.target instanceof Element && !event.target.closest(HELD)

/** Tells how far the pointer is from where it was pressed, in lengths for styles, until it lets go. */
export function followPress(press: PointerEvent, onMove: (dx: number, dy: number) => void) {
  press.preventDefault()
  const move = ({ clientX, clientY }: PointerEvent) =>
    onMove(toStyleLength(clientX - press.clientX), toStyleLength(clientY - press.clientY))
  const end = () => {
    removeEventListener('pointermove', move)
    removeEventListener('pointerup', end)
    removeEventListener('pointercancel', end)
  }
  addEventListener('pointermove', move)
  addEventListener('pointerup', end)
  addEventListener('pointercancel', end)
}
