// Follows one pressed pointer until it is released. Escape, a lost pointer, another screen and a second gesture call it off.
import { useViewStore } from '../../lib/view/viewStore.ts'
import { markMoving } from './moving.ts'

interface Follower {
  move(event: PointerEvent): void
  end(event: PointerEvent): void
  cancel(): void
}

let running: (() => void) | null = null
export const isFollowing = () => running !== null

export function followPointer({ pointerId }: PointerEvent, capture: Element | null, { move, end, cancel }: Follower) {
  running?.()
  const mine = (event: PointerEvent) => event.pointerId === pointerId
  const stop = () => {
    running = null
    stay()
    removeEventListener('pointermove', onMove, true)
    removeEventListener('pointerup', onUp, true)
    removeEventListener('pointercancel', onCancel, true)
    removeEventListener('keydown', onKey, true)
    removeEventListener('blur', callOff)
    try {
      capture?.releasePointerCapture(pointerId)
    } catch {
      // The pointer may be gone already.
    }
  }
  const callOff = () => {
    stop()
    cancel()
  }
  const onMove = (event: PointerEvent) => mine(event) && move(event)
  const onUp = (event: PointerEvent) => {
    if (!mine(event)) return
    stop()
    end(event)
  }
  const onCancel = (event: PointerEvent) => mine(event) && callOff()
  const onKey = (event: KeyboardEvent) => {
    if (event.key !== 'Escape') return
    event.preventDefault()
    event.stopPropagation()
    callOff()
  }
  running = callOff
  const stay = useViewStore.subscribe(({ view }, before) => view !== before.view && callOff())
  addEventListener('pointermove', onMove, true)
  addEventListener('pointerup', onUp, true)
  addEventListener('pointercancel', onCancel, true)
  addEventListener('keydown', onKey, true)
  addEventListener('blur', callOff)
  try {
    // A captured pointer keeps its events also over embedded pages.
    capture?.setPointerCapture(pointerId)
  } catch {
    // Without it the gesture still follows over the page itself.
  }
}

/** Marks the page while something on the desk is dragged: embedded pages let the pointer through, and menus stay away. */
export function markDragging(on: boolean) {
  document.documentElement.classList.toggle('zv-canvas-dragging', on)
  markMoving('widgets', on)
}
