// Place, size and stance of the selection, set by figures. They are measured at the reference point, from the corner of the artboard.
import type { DrawBox, DrawMatrix, DrawPoint } from '../../../../shared/draw/doc/types.ts'
import { translation } from '../../../../shared/draw/geometry/matrix.ts'
import { activeArtboard } from '../../../../shared/draw/ops/artboards.ts'
import { isFlatSlant, sizeMatrix, toRotation, toShear } from '../../../../shared/draw/ops/turns.ts'
import { type SelectionFrame, selectionFrame } from '../controls/selectionReads.ts'
import type { DrawEditor } from '../core/editor.ts'
import type { DrawStudioState } from '../core/state.ts'
import { aboutPoint, applyMatrixTransform, refPointOf } from './apply.ts'
import { type RefPoint, useTransformPrefs } from './prefs.ts'

export const FLAT_SHEAR = 'A shear of 90° would flatten the artwork into a line.'
const TINY = 1e-9

export function placeOf({ doc }: Pick<DrawStudioState, 'doc'>, { box }: SelectionFrame, ref: RefPoint): DrawPoint {
  const { x, y } = refPointOf(box, ref)
  const board = activeArtboard(doc)
  return { x: x - board.x, y: y - board.y }
}

export function moveTo(editor: DrawEditor, axis: 'x' | 'y', value: number): void {
  const frame = selectionFrame(editor.get())
  const { refPoint } = useTransformPrefs.getState()
  const way = frame ? value - placeOf(editor.get(), frame, refPoint)[axis] : 0
  if (Math.abs(way) < TINY) return
  applyMatrixTransform(editor, axis === 'x' ? translation(way, 0) : translation(0, way), { label: 'Move', record: { kind: 'absolute' } })
}

function applyAboutRef(editor: DrawEditor, box: DrawBox, linear: DrawMatrix, label: string): void {
  const { refPoint: ref } = useTransformPrefs.getState()
  applyMatrixTransform(editor, aboutPoint(linear, refPointOf(box, ref)), { label, linear, record: { kind: 'ref', ref } })
}
export function resizeTo(editor: DrawEditor, side: 'w' | 'h', value: number) {
  const box = selectionFrame(editor.get())?.box
  if (value <= 0) return editor.status('Width and height have to be more than 0.')
  if (!box) return
  const other = side === 'w' ? 'h' : 'w'
  const isKept = useTransformPrefs.getState().constrain && box[side] > 0
  const to = { w: box.w, h: box.h, [side]: value, ...(isKept && { [other]: (box[other] * value) / box[side] }) }
  if (Math.abs(to.w - box.w) < TINY && Math.abs(to.h - box.h) < TINY) return
  applyAboutRef(editor, box, sizeMatrix(box, to), 'Scale')
}
export function turnTo(editor: DrawEditor, degrees: number): void {
  const frame = selectionFrame(editor.get())
  if (frame && Math.abs(degrees - frame.stance.rotate) > TINY) applyAboutRef(editor, frame.box, toRotation(frame.stance, degrees), 'Rotate')
}
export function slantTo(editor: DrawEditor, degrees: number) {
  if (isFlatSlant(degrees)) return editor.status(FLAT_SHEAR)
  const frame = selectionFrame(editor.get())
  if (frame && Math.abs(degrees - frame.stance.shear) > TINY) applyAboutRef(editor, frame.box, toShear(frame.stance, degrees), 'Shear')
}
