/**
 * For what follows a pressed pointer: Escape calls it off, as if the system had taken the pointer away. `target` is where that is listened
 * for. Whoever listens has to tell "pointercancel" from "pointerup".
 */
export function cancelByEscape(target: EventTarget = globalThis): void {
  const listeners = new AbortController()
  const options = { capture: true, signal: listeners.signal }
  const onKey = (event: KeyboardEvent) => {
    if (event.key !== 'Escape') return
    event.preventDefault()
    event.stopPropagation()
    target.dispatchEvent(new PointerEvent('pointercancel', { bubbles: true }))
  }
  addEventListener('keydown', onKey, options)
  for (const name of ['pointerup', 'pointercancel']) addEventListener(name, () => listeners.abort(), options)
}
