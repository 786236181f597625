// Where the panel may lie and how large it may be. All lengths are those of styles.
import type { PanelAnchor, PanelRect } from '../../lib/stores/filesPanel.ts'

export const WIDTH = { least: 260, most: 560, usual: 320, share: 0.6 }
export const FLOAT = { width: 320, height: 280, dockAt: 24 }
const INSET = 8

const between = (value: number, least: number, most: number) => Math.max(least, Math.min(value, most))

export interface FlyoutPlace {
  left: number
  top: number
  width: number
  height: number
  most: number
  /** Docked: the content makes room. A sheet lies over it for good, an overlay for a moment. */
  kind: 'docked' | 'sheet' | 'overlay'
}

export function placeFlyout(
  anchor: PanelAnchor,
  { width, pinned, reserved }: { width: number; pinned: boolean; reserved: number },
): FlyoutPlace {
  const { left, top, bottom, contentRight } = anchor
  const available = contentRight - left
  const most = Math.max(WIDTH.least, Math.min(WIDTH.most, Math.floor(available * WIDTH.share)))
  const kind = reserved > 0 ? 'docked' : pinned ? 'sheet' : 'overlay'
  const limit = kind === 'sheet' ? Math.max(WIDTH.least, available - 16) : most
  return {
    kind,
    most,
    width: Math.min(width, limit),
    left: left + (kind === 'docked' ? 0 : 2),
    top: top + (kind === 'docked' ? 0 : INSET),
    height: Math.max(200, bottom - top - (kind === 'docked' ? 0 : 2 * INSET)),
  }
}

export interface Room {
  width: number
  height: number
}
export function clampToWindow({ x, y, w, h }: PanelRect, room: Room): PanelRect {
  const width = between(w, Math.min(FLOAT.width, room.width), room.width)
  const height = between(h, Math.min(FLOAT.height, room.height), room.height)
  return { x: between(x, 0, room.width - width), y: between(y, 0, room.height - height), w: width, h: height }
}

export const usualRect = (room: Room): PanelRect => clampToWindow({ x: 320, y: 96, w: 380, h: Math.min(560, room.height - 160) }, room)

/** Compass letters: 'n', 'se'…, or 'move'. */
export function dragRect(start: PanelRect, handle: string, dx: number, dy: number, room: Room): PanelRect {
  if (handle === 'move') return clampToWindow({ ...start, x: start.x + dx, y: start.y + dy }, room)
  const next = { ...start }
  if (handle.includes('e')) next.w = between(start.w + dx, FLOAT.width, room.width - start.x)
  if (handle.includes('s')) next.h = between(start.h + dy, FLOAT.height, room.height - start.y)
  if (handle.includes('w')) {
    next.w = between(start.w - dx, FLOAT.width, start.x + start.w)
    next.x = start.x + start.w - next.w
  }
  if (handle.includes('n')) {
    next.h = between(start.h - dy, FLOAT.height, start.y + start.h)
    next.y = start.y + start.h - next.h
  }
  return next
}
