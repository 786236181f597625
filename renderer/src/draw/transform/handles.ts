// The frame around the selection: where its handles lie, and what pulling one makes of the box.
import type { DrawBox, DrawMatrix, DrawPoint } from '../../../../shared/draw/doc/types.ts'
import { isInBox } from '../../../../shared/draw/geometry/boxes.ts'
import type { RefPoint } from './prefs.ts'

export type HandleId = 'nw' | 'n' | 'ne' | 'e' | 'se' | 's' | 'sw' | 'w'
export const HANDLES: readonly HandleId[] = ['nw', 'n', 'ne', 'e', 'se', 's', 'sw', 'w']
/** Stays still while the handle is pulled. */
export const OPPOSITE: Readonly<Record<HandleId, RefPoint>> = { nw: 'br', n: 'b', ne: 'bl', e: 'l', se: 'tl', s: 't', sw: 'tr', w: 'r' }

/** Screen pixels. */
export const KNOB_AWAY = 22
export const KNOB_RADIUS = 4
export const HANDLE_SIZE = 8
const REACH = 3
export const ROTATE_ZONE = 24

export function handlePoint({ x, y, w, h }: DrawBox, handle: HandleId): DrawPoint {
  const across = handle.includes('w') ? 0 : handle.includes('e') ? 1 : 0.5
  const down = handle.startsWith('n') ? 0 : handle.startsWith('s') ? 1 : 0.5
  return { x: x + across * w, y: y + down * h }
}
export const knobPoint = ({ x, y, w }: DrawBox, zoom: number): DrawPoint => ({ x: x + w / 2, y: y - KNOB_AWAY / zoom })

export type FramePart = { kind: 'knob' } | { kind: 'handle'; handle: HandleId }
/** On a small object the handles lie close together: the nearest one counts, and the middle stays free to move it. */
export function framePartAt(box: DrawBox, point: DrawPoint, zoom: number): FramePart | undefined {
  const away = ({ x, y }: DrawPoint) => Math.max(Math.abs(x - point.x), Math.abs(y - point.y)) * zoom
  if (away(knobPoint(box, zoom)) <= KNOB_RADIUS + REACH) return { kind: 'knob' }
  const middle = { x: box.x + box.w / 2, y: box.y + box.h / 2 }
  const isSmall = Math.max(box.w, box.h) * zoom < 3 * HANDLE_SIZE
  if (isSmall && away(middle) <= HANDLE_SIZE / 2) return undefined
  const nearest = HANDLES.map((handle) => ({ handle, dist: away(handlePoint(box, handle)) })).sort((a, b) => a.dist - b.dist)[0]
  return nearest && nearest.dist <= HANDLE_SIZE / 2 + REACH ? { kind: 'handle', handle: nearest.handle } : undefined
}
export function nearRotateZone(point: DrawPoint, { x, y, w, h }: DrawBox, zoom: number): boolean {
  const by = ROTATE_ZONE / zoom
  return isInBox({ x: x - by, y: y - by, w: w + 2 * by, h: h + 2 * by }, point) && !isInBox({ x, y, w, h }, point)
}

export function resizeBoxByHandle(box: DrawBox, handle: HandleId, pointer: DrawPoint, keepAspect = false, fromCentre = false): DrawBox {
  const isWest = handle.includes('w')
  const isEast = handle.includes('e')
  const isNorth = handle.startsWith('n')
  const isSouth = handle.startsWith('s')
  let { x, y, w, h } = box
  if (isEast) w = pointer.x - x
  if (isWest) {
    w = x + w - pointer.x
    x = pointer.x
  }
  if (isSouth) h = pointer.y - y
  if (isNorth) {
    h = y + h - pointer.y
    y = pointer.y
  }
  if (keepAspect && handle.length === 2 && box.w > 0 && box.h > 0) {
    const ratio = box.w / box.h
    if (Math.abs(w / ratio) > Math.abs(h)) h = w / ratio
    else w = h * ratio
    if (isNorth) y = box.y + box.h - h
    if (isWest) x = box.x + box.w - w
  }
  if (fromCentre && (isWest || isEast)) {
    const middle = box.x + box.w / 2
    const half = Math.abs(pointer.x - middle)
    w = 2 * half
    x = middle - half
  }
  if (fromCentre && (isNorth || isSouth)) {
    const middle = box.y + box.h / 2
    const half = Math.abs(pointer.y - middle)
    h = 2 * half
    y = middle - half
  }
  if (w < 0) {
    x += w
    w = -w
  }
  if (h < 0) {
    y += h
    h = -h
  }
  return { x, y, w: Math.max(1, w), h: Math.max(1, h) }
}

/** Brings one box onto another. A side without a length cannot be stretched. */
export function boxMatrix(from: DrawBox, to: DrawBox): DrawMatrix {
  const sx = from.w > 1e-9 ? to.w / from.w : 1
  const sy = from.h > 1e-9 ? to.h / from.h : 1
  return [sx, 0, 0, sy, to.x - sx * from.x, to.y - sy * from.y]
}
