// Many press everything twice. Where the first press takes a row away, the next one moves to its place: the second press of a double click
// would close, delete or open that as well, and nobody would notice.

/** Whoever works down a list at one place is slower. */
const DOUBLE_MS = 350
const ROW = 'li, tr, article, [role="row"], [role="listitem"], [role="menuitem"]'
const PRESSED = 'button, a, [role="button"], [role="menuitem"], input[type="checkbox"]'

export function skipSecondPress(): () => void {
  let row: Element | null = null
  let time = 0
  const onPress = (event: MouseEvent) => {
    const pressed = event.target instanceof Element ? event.target.closest(PRESSED) : null
    const isSecond = event.detail > 1 && event.timeStamp - time < DOUBLE_MS
    if (isSecond && pressed && row && !row.isConnected) {
      event.preventDefault()
      event.stopImmediatePropagation()
    } else if (event.type === 'click') {
      row = pressed?.closest(ROW) ?? null
      time = event.timeStamp
    }
  }
  addEventListener('click', onPress, true)
  addEventListener('dblclick', onPress, true)
  return () => {
    removeEventListener('click', onPress, true)
    removeEventListener('dblclick', onPress, true)
  }
}
