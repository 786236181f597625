// Where something floating stands beside what it belongs to. Pointer positions and client rectangles are lengths on the screen,
// styles are lengths before the zoom of the interface: everyone who turns one into the other goes through here.

export const pageZoom = (): number => (document.documentElement as HTMLElement & { currentCSSZoom?: number }).currentCSSZoom || 1
export const toStyleLength = (screenLength: number): number => screenLength / pageZoom()

export type Side = 'below' | 'above' | 'right' | 'left'
export interface Box {
  left: number
  top: number
  width: number
  height: number
}

const margin = 8
const opposite = { below: 'above', above: 'below', right: 'left', left: 'right' } as const

/**
 * The upper left corner, in screen lengths, for something of that size beside the anchor: on the wanted side where it fits there,
 * else on the other, and never beyond the window's edge.
 */
export function placeBeside(
  anchor: Box,
  size: { width: number; height: number },
  side: Side,
  gap = 6,
  align: 'start' | 'center' | 'end' = 'start',
) {
  const upright = side === 'below' || side === 'above'
  const room = {
    below: innerHeight - (anchor.top + anchor.height),
    above: anchor.top,
    right: innerWidth - (anchor.left + anchor.width),
    left: anchor.left,
  }
  const needed = (upright ? size.height : size.width) + gap + margin
  const chosen = room[side] < needed && room[opposite[side]] > room[side] ? opposite[side] : side
  const shift = { start: 0, center: 0.5, end: 1 }[align]
  const along = upright ? anchor.left + (anchor.width - size.width) * shift : anchor.top + (anchor.height - size.height) * shift
  const across = {
    below: anchor.top + anchor.height + gap,
    above: anchor.top - gap - size.height,
    right: anchor.left + anchor.width + gap,
    left: anchor.left - gap - size.width,
  }[chosen]
  const keep = (value: number, length: number, whole: number) => Math.max(margin, Math.min(value, whole - margin - length))
  return {
    left: keep(upright ? along : across, size.width, innerWidth),
    top: keep(upright ? across : along, size.height, innerHeight),
    side: chosen,
  }
}
