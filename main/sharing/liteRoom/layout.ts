// Puts what came in where it stood in the lite application; the rest goes below it in rows.
import type { LiteCell, LiteRoomImported } from '../../../bridge/families/liteRoom.ts'
import type { CanvasPlace, LiteRoom } from './handoffFile.ts'

const ORIGIN = 60
const GAP = 24
const ROW_MIN_WIDTH = 1200
const DEFAULT_SIZE = { file: { width: 320, height: 240 }, page: { width: 520, height: 360 } }

export interface LaidObject {
  key: string
  kind: 'file' | 'page'
  desk: CanvasPlace | null
  cell: LiteCell | null
  size?: { width: number; height: number }
}
interface Place {
  x: number
  y: number
  width: number
  height: number
}
export interface LiteRoomLayout {
  canvas: Map<string, Place>
  /** In which they are made: later ones lie above. */
  order: string[]
  workcentre: { cols: number; items: Record<string, LiteCell> } | null
  view: LiteRoomImported['view']
}

export function mapLiteRoomLayout(objects: readonly LaidObject[], cols: number | null, view: LiteRoom['view']): LiteRoomLayout {
  const canvas = new Map<string, Place>()
  const placed = objects.flatMap((one) => (one.desk ? [{ key: one.key, desk: one.desk }] : [])).sort((a, b) => a.desk.z - b.desk.z)
  const left = Math.min(...placed.map(({ desk }) => desk.x))
  const top = Math.min(...placed.map(({ desk }) => desk.y))
  let bottom = ORIGIN
  let right = ORIGIN + ROW_MIN_WIDTH
  for (const { key, desk } of placed) {
    const place = {
      x: Math.round(desk.x - left + ORIGIN),
      y: Math.round(desk.y - top + ORIGIN),
      width: Math.round(desk.w),
      height: Math.round(desk.h),
    }
    canvas.set(key, place)
    bottom = Math.max(bottom, place.y + place.height + 2 * GAP)
    right = Math.max(right, place.x + place.width)
  }
  const others = objects.filter(({ desk }) => !desk)
  let x = ORIGIN
  let tallest = 0
  for (const { key, kind, size = DEFAULT_SIZE[kind] } of others) {
    if (x > ORIGIN && x + size.width > right) {
      x = ORIGIN
      bottom += tallest + GAP
      tallest = 0
    }
    canvas.set(key, { x, y: bottom, ...size })
    x += size.width + GAP
    tallest = Math.max(tallest, size.height)
  }
  const cells = objects.flatMap(({ key, cell }) => (cell && cols !== null ? [[key, { ...cell, w: Math.min(cell.w, cols) }] as const] : []))
  return {
    canvas,
    order: [...placed.map(({ key }) => key), ...others.map(({ key }) => key)],
    workcentre: cols !== null && cells.length ? { cols, items: Object.fromEntries(cells) } : null,
    view: view === 'workcentre' || view === 'list' ? view : 'canvas',
  }
}
