// What is pressed on a site belongs to it, also where the browser gives it to the page that holds the site: main/platform/strayPresses.ts.
import type { Controlled } from './element.ts'

/** `send` gets what the core hands on. */
export function handOnPresses(site: Controlled, send: (press: object) => void): void {
  let isHeld = false
  const handOn = (event: MouseEvent) => {
    const { type, clientX: x, clientY: y, button, buttons, detail: clickCount } = event
    if (type === 'mousemove' && !(isHeld && buttons)) return
    isHeld = type !== 'mouseup'
    // Otherwise the keyboard would leave the site again.
    event.preventDefault()
    const keys = { alt: event.altKey, ctrl: event.ctrlKey, meta: event.metaKey, shift: event.shiftKey }
    send({ type, x, y, button, buttons, clickCount, keys, at: performance.timeOrigin + event.timeStamp })
  }
  for (const type of ['mousedown', 'mousemove', 'mouseup'] as const) site.addEventListener(type, handOn)
  // The site gets its own.
  site.addEventListener('contextmenu', (event) => event.preventDefault())
}
