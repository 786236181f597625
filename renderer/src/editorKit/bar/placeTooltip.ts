// Where a tooltip stands: on the wanted side, on the opposite one when only that has room, and never beyond the window. Screen lengths.

export type TooltipSide = 'bottom' | 'top' | 'left' | 'right'
interface Anchor {
  left: number
  top: number
  right: number
  bottom: number
}
interface Size {
  width: number
  height: number
}

export const TOOLTIP_GAP = 6
export const TOOLTIP_MARGIN = 8
const OPPOSITE = { bottom: 'top', top: 'bottom', left: 'right', right: 'left' } as const

export function placeTooltip(anchor: Anchor, size: Size, room: Size, preferred: TooltipSide, gap = TOOLTIP_GAP) {
  const fits: Record<TooltipSide, boolean> = {
    bottom: anchor.bottom + gap + size.height <= room.height,
    top: anchor.top - gap - size.height >= 0,
    right: anchor.right + gap + size.width <= room.width,
    left: anchor.left - gap - size.width >= 0,
  }
  const side = !fits[preferred] && fits[OPPOSITE[preferred]] ? OPPOSITE[preferred] : preferred
  const centreX = (anchor.left + anchor.right - size.width) / 2
  const centreY = (anchor.top + anchor.bottom - size.height) / 2
  const left = { top: centreX, bottom: centreX, right: anchor.right + gap, left: anchor.left - gap - size.width }[side]
  const top = { left: centreY, right: centreY, top: anchor.top - gap - size.height, bottom: anchor.bottom + gap }[side]
  const keep = (value: number, length: number, whole: number) => Math.max(TOOLTIP_MARGIN, Math.min(value, whole - length - TOOLTIP_MARGIN))
  return { left: keep(left, size.width, room.width), top: keep(top, size.height, room.height), side }
}
