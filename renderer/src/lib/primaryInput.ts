// Puts the keyboard into a widget's main field when the widget opens, unless the user has put it somewhere else meanwhile.

let placed: Element | null = null
let watching = false

function watch() {
  if (watching) return
  watching = true
  const forget = () => {
    placed = null
  }
  addEventListener('pointerdown', forget, true)
  addEventListener('keydown', forget, true)
}

/** The element marked `data-primary-input` inside the widget's frame. */
export function findPrimaryInput(widgetId: string, root: ParentNode = document): HTMLElement | null {
  const id = typeof CSS === 'undefined' || !CSS.escape ? widgetId.replace(/["\\]/g, '\\$&') : CSS.escape(widgetId)
  for (const frame of root.querySelectorAll(`[data-widget-id="${id}"], [data-widget-file="${id}"]`)) {
    const input = frame.querySelector<HTMLElement>('[data-primary-input]')
    if (input) return input
  }
  return null
}

/** The desk stays where it is, but nobody writes below the edge of a widget. */
function showInWidget(element: HTMLElement) {
  const body = element.closest('[data-widget-body]')
  for (let outer = element.parentElement; outer && body?.contains(outer); outer = outer.parentElement) {
    if (outer.scrollHeight <= outer.clientHeight) continue
    const [own, box] = [element.getBoundingClientRect(), outer.getBoundingClientRect()]
    const isHidden = own.top >= box.bottom || own.bottom <= box.top
    // A desk that is zoomed out draws both smaller.
    if (isHidden) outer.scrollTop += ((own.bottom - box.bottom) * outer.offsetHeight) / box.height
  }
}

export function focusWithoutScroll(element: HTMLElement) {
  watch()
  element.focus({ preventScroll: true })
  showInWidget(element)
  if (document.activeElement === element) placed = element
}

/** Nobody has put it where it is: it was lost, or came there by itself. */
export function isFocusFree() {
  const at = document.activeElement
  return !at || at === document.body || at === document.documentElement || (at === placed && at.isConnected)
}

/** Tries at every frame until the field is there, at most `timeout` milliseconds. */
export function focusPrimaryInput(widgetId: string, timeout = 1500) {
  const start = performance.now()
  const attempt = () => {
    if (!isFocusFree()) return
    const input = findPrimaryInput(widgetId)
    if (input) focusWithoutScroll(input)
    else if (performance.now() - start < timeout) requestAnimationFrame(attempt)
  }
  requestAnimationFrame(attempt)
}
