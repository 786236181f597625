// What is pressed on a site belongs to it, also where the browser gives it to the page that holds the site: main/platform/strayPresses.ts.
import type { Controlled } from './element.ts'

/** `send` gets what the core hands on, with its place in the lengths of the site's element. */
export function handOnPresses(site: Controlled, send: (press: Record<string, unknown> & { x: number; y: number }) => void): void {
  let isHeld = false
  const handOn = (event: MouseEvent) => {
    const { type, clientX: x, clientY: y, button, buttons, detail: clickCount } = event
    if (type === 'mousemove' && !(isHeld && buttons)) return
    isHeld = type !== 'mouseup'
    // The keyboard goes with the press. By itself it would go to the page around the site.
    event.preventDefault()
    if (type === 'mousedown') site.focus({ preventScroll: true })
    const keys = { alt: event.altKey, ctrl: event.ctrlKey, meta: event.metaKey, shift: event.shiftKey }
    send({ type, x, y, button, buttons, clickCount, keys, at: performance.timeOrigin + event.timeStamp })
  }
  for (const type of ['mousedown', 'mousemove'] as const) site.addEventListener(type, handOn)
  // Beside the site too, where a press is called off: it would otherwise end with whatever is let go over the site later.
  site.ownerDocument.addEventListener('mouseup', (event) => (isHeld || event.target === site) && handOn(event))
  // The site gets its own.
  site.addEventListener('contextmenu', (event) => event.preventDefault())
}
