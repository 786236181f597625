// Picks and moves single objects inside their groups; each further click takes in the next group around.
import type { DrawPoint } from '../../../../shared/draw/doc/types.ts'
import { boxBetween, boxesTouch } from '../../../../shared/draw/geometry/boxes.ts'
import { translation } from '../../../../shared/draw/geometry/matrix.ts'
import { moveObjectsBy } from '../../../../shared/draw/ops/arrange.ts'
import { findDrawObject } from '../../../../shared/draw/ops/tree.ts'
import type { DrawEditor } from '../core/editor.ts'
import { type Held, holdSelection, showHeld } from '../transform/hold.ts'
import { DashedBox, type Marquee } from './marquee.tsx'
import { leafObjectsInRegion } from './region.ts'
import type { DrawPointerEvent, DrawTool } from './registry.ts'
import { type SnapLines, snapLinesFor, snapMove } from './snapping.ts'

interface Move extends Held {
  kind: 'move'
  start: DrawPoint
  lines: SnapLines
  way: { dx: number; dy: number } | null
  /** What a click without a move takes in. */
  next: string | null
}
type GroupData = Marquee | Move

const MOVE_PIXELS = 2
const put = (editor: DrawEditor, data: GroupData) => editor.set({ gesture: { toolId: 'groupSelect', data } })

function press(editor: DrawEditor, { p, shiftKey }: DrawPointerEvent): void {
  const { doc, selection } = editor.get()
  const hit = editor.hitTestDeep(p)
  const place = hit && findDrawObject(doc, hit.id)
  if (!hit || !place) {
    if (!shiftKey) editor.select([])
    put(editor, { kind: 'marquee', from: p, to: p, additive: shiftKey })
    return
  }
  const around = [hit.id, ...place.parents.map(({ id }) => id).reverse()]
  const at = around.findLastIndex((id) => selection.includes(id))
  if (shiftKey) editor.select(at < 0 ? [...selection, hit.id] : selection.filter((id) => !around.includes(id)))
  else if (at < 0) editor.select([hit.id])
  const held = holdSelection(editor, 'Move')
  const next = !shiftKey && at >= 0 ? (around[at + 1] ?? null) : null
  if (held) put(editor, { kind: 'move', ...held, start: p, lines: snapLinesFor(editor, held.ids), way: null, next })
}

function follow(editor: DrawEditor, { p }: DrawPointerEvent): void {
  const { gesture, zoom } = editor.get()
  const data = gesture?.data as GroupData
  if (data.kind === 'marquee') {
    put(editor, { ...data, to: p })
    return
  }
  const plain = { dx: p.x - data.start.x, dy: p.y - data.start.y }
  if (!data.way && Math.hypot(plain.dx, plain.dy) * zoom < MOVE_PIXELS) return
  const { dx, dy, guides } = snapMove(data.lines, data.box, plain, zoom)
  editor.set({ guides })
  put(editor, { ...data, way: { dx, dy } })
  showHeld(editor, data, translation(dx, dy), () => moveObjectsBy(data.base, data.ids, dx, dy))
}

function release(editor: DrawEditor): void {
  const state = editor.get()
  const data = state.gesture?.data as GroupData
  if (data.kind === 'marquee') {
    const box = boxBetween(data.from, data.to)
    if (Math.max(box.w, box.h) * state.zoom <= MOVE_PIXELS) return
    const inside = leafObjectsInRegion(state, (own) => boxesTouch(own, box))
    editor.select([...new Set([...(data.additive ? state.selection : []), ...inside])])
    return
  }
  const { base, ids, next, txn, way } = data
  if (!way) {
    txn.cancel()
    if (next) editor.select([next])
    return
  }
  txn.preview(moveObjectsBy(base, ids, way.dx, way.dy))
  txn.commit()
}

export default {
  id: 'groupSelect',
  label: 'Group Selection',
  icon: 'ads_click',
  group: 0,
  order: 16,
  flyout: 'direct',
  cursor: 'default',
  overlayOrder: 10,
  onPointerDown: press,
  onPointerMove: follow,
  onPointerUp: release,
  Overlay({ k, state: { gesture } }) {
    const data = gesture?.toolId === 'groupSelect' ? (gesture.data as GroupData) : undefined
    return data?.kind === 'marquee' ? <DashedBox box={boxBetween(data.from, data.to)} k={k} filled /> : null
  },
} satisfies DrawTool
