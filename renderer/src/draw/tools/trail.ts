// Tools that work along the way of the pointer: each gathers its trail from the press on.
import type { DrawDocV2, DrawPoint } from '../../../../shared/draw/doc/types.ts'
import type { DrawEditor } from '../core/editor.ts'
import type { HistoryTransaction } from '../core/history.ts'
import type { DrawStudioState } from '../core/state.ts'

export interface TrailData {
  trail: readonly DrawPoint[]
  base: DrawDocV2
  /** The selection at the press. */
  ids: readonly string[]
  txn: HistoryTransaction
}
/** Nearer points, in screen pixels, tell nothing. */
const STEP_PIXELS = 1.5

export function beginTrail(editor: DrawEditor, toolId: string, label: string, start: DrawPoint): TrailData {
  const { doc, selection } = editor.get()
  const data: TrailData = { trail: [start], base: doc, ids: selection, txn: editor.history.begin(label) }
  editor.set({ gesture: { toolId, data } })
  return data
}
export const trailOf = ({ gesture }: Pick<DrawStudioState, 'gesture'>): TrailData => gesture?.data as TrailData
export function growTrail(editor: DrawEditor, point: DrawPoint): TrailData {
  const { gesture, zoom } = editor.get()
  const data = gesture?.data as TrailData
  const last = data.trail.at(-1) as DrawPoint
  if (Math.hypot(point.x - last.x, point.y - last.y) * zoom < STEP_PIXELS) return data
  const next = { ...data, trail: [...data.trail, point] }
  editor.set({ gesture: gesture && { ...gesture, data: next } })
  return next
}
export const trailRadius = ({ pathPrefs, zoom }: Pick<DrawStudioState, 'pathPrefs' | 'zoom'>): number =>
  Math.max(4, pathPrefs.brushSize) / zoom
export const trailText = (trail: readonly DrawPoint[]): string => trail.map(({ x, y }, at) => `${at ? 'L' : 'M'}${x} ${y}`).join('')
