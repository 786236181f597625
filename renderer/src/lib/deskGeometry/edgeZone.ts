// When the pointer near an edge of the desk may move the view: only after it has really moved there, and not over a control.
import type { Spot } from '../../../../shared/placement/types.ts'

export type EdgeRegion = 'off' | 'zone' | 'interior'

export function inEdgeZone(point: Spot, size: { width: number; height: number }, margin: number): boolean {
  return margin > 0 && Math.min(point.x, point.y, size.width - point.x, size.height - point.y) < margin
}

const roles = [
  'button',
  'link',
  'menuitem',
  'menuitemcheckbox',
  'menuitemradio',
  'tab',
  'checkbox',
  'radio',
  'switch',
  'slider',
  'spinbutton',
  'combobox',
  'option',
  'textbox',
]
const interactive = [
  'button, a[href], input, select, textarea, summary, label',
  ...roles.map((role) => `[role="${role}"]`),
  '[contenteditable="true"], [contenteditable=""], [contenteditable="plaintext-only"]',
  '[data-widget-header], .section-handle, [data-edge-pan-quiet]',
].join(', ')

export function isInteractiveTarget(target: EventTarget | null, container?: Element | null): boolean {
  const match = target instanceof Element ? target.closest(interactive) : null
  return !!match && (!container || container.contains(match))
}

interface Moved {
  clientX: number
  clientY: number
  movementX?: number
  movementY?: number
}

export function edgePanArming() {
  let last: Spot | null = null
  let armed = false
  let entering = false
  const note = ({ clientX, clientY }: Moved) => {
    last = { x: clientX, y: clientY }
  }
  const disarm = () => {
    armed = false
  }
  return {
    get armed() {
      return armed
    },
    get enteringFromOutside() {
      return entering
    },
    note,
    disarm,
    pressed: disarm,
    observe(event: Moved, region: EdgeRegion, suppress = false): boolean {
      const moved = last ? last.x !== event.clientX || last.y !== event.clientY : !!(event.movementX || event.movementY)
      note(event)
      if (region === 'interior') entering = false
      if (region !== 'zone' || entering) armed = false
      else if (moved) armed = !suppress
      return armed
    },
    /** A drag that comes from elsewhere must cross the middle of the desk first. */
    dragBegan(fromInside: boolean) {
      if (fromInside) return
      entering = true
      armed = false
    },
    dragEnded() {
      entering = false
      armed = false
    },
  }
}
