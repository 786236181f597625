// The wheel leads from tile to tile: a sideways one everywhere, an upright one beside the panes, where nothing scrolls.

const SIDEWAYS = 120
const UPRIGHT = 160
const REST_MS = 350
const LINE = 16

/** Whether something under the pointer scrolls sideways itself, such as a wide table. */
function scrollsSideways(target: Element, within: Element): boolean {
  for (let at: Element | null = target; at && at !== within; at = at.parentElement) {
    if (at.scrollWidth > at.clientWidth + 1 && /auto|scroll/.test(getComputedStyle(at).overflowX)) return true
  }
  return false
}

export function wheelSteps(view: HTMLElement, step: (by: 1 | -1) => void) {
  let sums = { x: 0, y: 0 }
  let restUntil = 0
  return (event: WheelEvent) => {
    const { target, deltaX, deltaY, deltaMode, timeStamp, ctrlKey } = event
    if (ctrlKey || event.defaultPrevented || !(target instanceof Element) || timeStamp < restUntil) return
    const scale = deltaMode === WheelEvent.DOM_DELTA_LINE ? LINE : 1
    const isSideways = Math.abs(deltaX) > Math.abs(deltaY)
    if (isSideways ? scrollsSideways(target, view) : target.closest('[data-focus-pane]')) return
    const by = (isSideways ? deltaX : deltaY) * scale
    sums = isSideways ? { x: sums.x + by, y: 0 } : { x: 0, y: sums.y + by }
    const sum = isSideways ? sums.x : sums.y
    if (Math.abs(sum) < (isSideways ? SIDEWAYS : UPRIGHT)) return
    sums = { x: 0, y: 0 }
    restUntil = timeStamp + REST_MS
    step(sum > 0 ? 1 : -1)
  }
}
