// Which keys the browser around the window would answer by itself.

const apple = /^Mac/.test(navigator.platform)
const editing = /^([acvxyz]|arrow(up|down|left|right)|home|end|backspace|delete|enter|insert)$/
const formatting = /^[biu]$/
/** Keys that the system itself answers on a Mac: quit, hide, minimise, next window. */
const appleSystem = /^[qhm`]$/

export function isBrowserKey(event: KeyboardEvent): boolean {
  const key = event.key.toLowerCase()
  // With AltGr these are characters to be typed.
  if (event.getModifierState?.('AltGraph')) return false
  if (/^f\d+$/.test(key)) return !(key === 'f4' && event.altKey) && !(key === 'f10' && event.shiftKey)
  if (/^(browser|launch)/.test(key)) return true
  if (apple ? event.metaKey : event.ctrlKey) {
    if (editing.test(key) || (apple && appleSystem.test(key))) return false
    return !(formatting.test(key) && event.target instanceof HTMLElement && event.target.isContentEditable)
  }
  return !apple && event.altKey && !event.metaKey && (key.length === 1 || /^(arrow(left|right)|home)$/.test(key))
}
