// A click on a widget whose body is not alive yet would hit a picture of it. The body gets it as soon as it is there.
import { focusWithoutScroll } from '../../lib/primaryInput.ts'
import { isEditableTarget } from '../../lib/widgetFrame/bodyHelpers.ts'
import { DRAG_THRESHOLD } from '../constants.ts'

const LONGEST = 2000
const AT_REST = '[data-at-rest]'
/** The user has not seen these, so they cannot have been meant. */
const CONTROLS = 'button, a[href], input, select, summary, label, [role="button"]'

function handOver(frame: Element, { clientX, clientY }: MouseEvent) {
  const target = document.elementFromPoint(clientX, clientY)
  if (!target || !frame.contains(target)) return
  if (isEditableTarget(target)) return focusWithoutScroll(target as HTMLElement)
  if (!target.closest(CONTROLS)) target.dispatchEvent(new MouseEvent('click', { clientX, clientY, bubbles: true, cancelable: true }))
}

export function keepEarlyClick(press: PointerEvent) {
  const target = press.target as Element
  const frame = target.closest('[data-widget-id]')
  if (press.button !== 0 || !frame || !target.closest(AT_REST)) return
  const followed = new AbortController()
  const { signal } = followed
  const onUp = (event: PointerEvent) => {
    followed.abort()
    if (Math.hypot(event.clientX - press.clientX, event.clientY - press.clientY) > DRAG_THRESHOLD) return
    const start = performance.now()
    const look = () => {
      if (!frame.isConnected || performance.now() - start > LONGEST) return
      if (frame.querySelector(AT_REST)) requestAnimationFrame(look)
      else handOver(frame, event)
    }
    requestAnimationFrame(look)
  }
  addEventListener('pointerup', onUp, { capture: true, signal })
  addEventListener('pointercancel', () => followed.abort(), { signal })
}
