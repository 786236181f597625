// What several tools do to anchors while the pointer is held: they pull a handle, bend a line, and put anchors in and out.
import type { DrawDocV2, DrawPoint } from '../../../../shared/draw/doc/types.ts'
import {
  applySegmentHandles,
  bendSegmentThrough,
  getHandle,
  type HandleSide,
  isSmoothAnchor,
  setHandleLinked,
} from '../../../../shared/draw/geometry/anchors.ts'
import { cubicPoint, minus, plus } from '../../../../shared/draw/geometry/cubic.ts'
import { mapPoint } from '../../../../shared/draw/geometry/matrix.ts'
import { subpathSegments } from '../../../../shared/draw/geometry/path.ts'
import {
  type AnchorRef,
  anchorPosition,
  changeAnchor,
  deleteDrawAnchors,
  findPathObject,
  insertDrawAnchor,
  objectWorldMatrix,
  toObjectSpace,
  updatePathSubpaths,
} from '../../../../shared/draw/ops/anchors.ts'
import { selectDrawAnchors } from '../core/anchorSelection.ts'
import type { DrawEditor } from '../core/editor.ts'
import type { HistoryTransaction } from '../core/history.ts'
import { heldStraight } from './constrain.ts'
import { pathHitAt, type SegmentHit } from './pathHits.ts'
import type { DrawPointerEvent } from './registry.ts'

export interface HandleDrag {
  kind: 'handle'
  ref: AnchorRef
  side: HandleSide
  /** Its handles lay in one line at the press. */
  smooth: boolean
  base: DrawDocV2
  txn: HistoryTransaction
  moved: boolean
}
export interface SegmentDrag {
  kind: 'segment'
  id: string
  si: number
  seg: number
  t: number
  start: DrawPoint
  base: DrawDocV2
  txn: HistoryTransaction
  moved: boolean
}
export const anchorOf = (doc: DrawDocV2, { id, ni, si }: AnchorRef) => findPathObject(doc, id)?.path.subpaths[si]?.nodes[ni]

export function holdHandle(editor: DrawEditor, ref: AnchorRef, side: HandleSide): HandleDrag {
  const base = editor.doc()
  const anchor = anchorOf(base, ref)
  const smooth = anchor !== undefined && isSmoothAnchor(anchor)
  return { kind: 'handle', ref, side, smooth, base, txn: editor.history.begin('Move handle'), moved: false }
}
export function pullHandle(data: HandleDrag, { altKey, p, shiftKey }: DrawPointerEvent, linked: 'smooth' | 'mirror' = 'smooth'): DrawDocV2 {
  const from = anchorPosition(data.base, data.ref)
  if (!from) return data.base
  const to = toObjectSpace(data.base, data.ref.id, heldStraight(from, p, shiftKey))
  return changeAnchor(data.base, data.ref, (anchor) => setHandleLinked(anchor, data.side, to, data.smooth && !altKey ? linked : 'free'))
}

export function holdSegment(editor: DrawEditor, { id, seg, si, t }: SegmentHit, start: DrawPoint, label: string): SegmentDrag {
  return { kind: 'segment', id, si, seg, t, start, base: editor.doc(), txn: editor.history.begin(label), moved: false }
}
/** The place that was taken hold of follows the pointer. */
export function bendSegment({ base, id, seg, si, start, t }: SegmentDrag, { p, shiftKey }: DrawPointerEvent): DrawDocV2 {
  return updatePathSubpaths(base, id, (subpaths) => {
    const subpath = subpaths[si]
    const segment = subpath && subpathSegments(subpath)[seg]
    if (!segment) return subpaths
    const held = mapPoint(objectWorldMatrix(base, id), cubicPoint(segment, t))
    const target = plus(held, minus(heldStraight(start, p, shiftKey), start))
    return subpaths.with(si, applySegmentHandles(subpath, seg, bendSegmentThrough(segment, t, toObjectSpace(base, id, target))))
  })
}

/** False when there is no line under the pointer. */
export function addAnchorAt(editor: DrawEditor, { p }: DrawPointerEvent): boolean {
  const hit = pathHitAt(editor.get(), p, { handles: false, anchors: false })
  return hit?.kind === 'segment' && addAnchorOn(editor, hit)
}
export function addAnchorOn(editor: DrawEditor, hit: SegmentHit): boolean {
  const { doc, ref } = insertDrawAnchor(editor.doc(), hit)
  if (!ref) return false
  editor.history.commit(doc, 'Add anchor point')
  selectDrawAnchors(editor, [ref])
  return true
}
/** False when there is no anchor under the pointer. */
export function deleteAnchorAt(editor: DrawEditor, { p }: DrawPointerEvent): boolean {
  const hit = pathHitAt(editor.get(), p, { handles: false, segments: false })
  if (hit?.kind !== 'anchor') return false
  removeAnchor(editor, hit.ref)
  return true
}
export function removeAnchor(editor: DrawEditor, ref: AnchorRef): void {
  editor.history.commit(deleteDrawAnchors(editor.doc(), [ref]), 'Delete anchor point')
  selectDrawAnchors(editor, [], { keepEmpty: findPathObject(editor.doc(), ref.id) ? [ref.id] : [] })
}
export const hasAnyHandle = (doc: DrawDocV2, ref: AnchorRef): boolean => {
  const anchor = anchorOf(doc, ref)
  return !!anchor && (!!getHandle(anchor, 'in') || !!getHandle(anchor, 'out'))
}
