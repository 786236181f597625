// Moves, turns, scales and shears the selection from one frame, with a ring around it to turn by.
import type { DrawBox, DrawMatrix, DrawPoint } from '../../../../shared/draw/doc/types.ts'
import { grownBox, isInBox } from '../../../../shared/draw/geometry/boxes.ts'
import { rotationAbout, translation } from '../../../../shared/draw/geometry/matrix.ts'
import { editableSelection, selectionBounds } from '../../../../shared/draw/ops/selection.ts'
import type { DrawEditor } from '../core/editor.ts'
import { aboutPoint, applyMatrixTransform, linearPart, prepareTransform, refPointOf, type TransformOrigin } from '../transform/apply.ts'
import {
  boxMatrix,
  framePartAt,
  type HandleId,
  handlePoint,
  nearRotateZone,
  OPPOSITE,
  ROTATE_ZONE,
  resizeBoxByHandle,
} from '../transform/handles.ts'
import { type Held, holdSelection, showHeld } from '../transform/hold.ts'
import { angleFrom } from './constrain.ts'
import { ACCENT } from './marquee.tsx'
import { type DrawPointerEvent, type DrawTool, gestureData } from './registry.ts'

export type FreeMode = { kind: 'move' } | { kind: 'rotate' } | { kind: 'scale' | 'shear'; handle: HandleId }
export interface FreeResult {
  m: DrawMatrix | null
  record: TransformOrigin
  linear?: DrawMatrix
}
interface FreeData extends Held, FreeResult {
  mode: FreeMode
  start: DrawPoint
  copy: boolean
  error?: string | undefined
}

const TURN_STEP = 45
const TINY = 1e-6
const MOVE_PIXELS = 2

interface Modifiers {
  shiftKey: boolean
  altKey: boolean
}
const withLinear = (m: DrawMatrix, ref: Extract<TransformOrigin, { kind: 'ref' }>['ref']): FreeResult => ({
  m,
  record: { kind: 'ref', ref },
  linear: linearPart(m),
})

function shearMatrix(box: DrawBox, handle: HandleId, start: DrawPoint, p: DrawPoint, still: DrawPoint): DrawMatrix | null {
  const edge = handlePoint(box, handle)
  if (handle === 'n' || handle === 's') {
    const high = edge.y - still.y
    return Math.abs(high) > TINY ? aboutPoint([1, 0, (p.x - start.x) / high, 1, 0, 0], still) : null
  }
  const wide = edge.x - still.x
  return Math.abs(wide) > TINY ? aboutPoint([1, (p.y - start.y) / wide, 0, 1, 0, 0], still) : null
}

export function freeTransformMatrix(
  { box, mode, start }: { box: DrawBox; mode: FreeMode; start: DrawPoint },
  p: DrawPoint,
  { altKey, shiftKey }: Modifiers,
): FreeResult {
  if (mode.kind === 'move') {
    const dx = p.x - start.x
    const dy = p.y - start.y
    const isLevel = Math.abs(dx) >= Math.abs(dy)
    return { m: translation(shiftKey && !isLevel ? 0 : dx, shiftKey && isLevel ? 0 : dy), record: { kind: 'absolute' } }
  }
  if (mode.kind === 'rotate') {
    const centre = refPointOf(box, 'c')
    const angle = angleFrom(centre, p) - angleFrom(centre, start)
    return withLinear(rotationAbout(shiftKey ? Math.round(angle / TURN_STEP) * TURN_STEP : angle, centre), 'c')
  }
  const ref = altKey ? 'c' : OPPOSITE[mode.handle]
  if (mode.kind === 'scale') return withLinear(boxMatrix(box, resizeBoxByHandle(box, mode.handle, p, shiftKey, altKey)), ref)
  const m = shearMatrix(box, mode.handle, start, p, refPointOf(box, ref))
  return m ? withLinear(m, ref) : { m: null, record: { kind: 'ref', ref } }
}

function modeAt(editor: DrawEditor, { ctrlKey, metaKey, p }: DrawPointerEvent): FreeMode | undefined {
  const { doc, selection, zoom } = editor.get()
  const box = selectionBounds(doc, editableSelection(doc, selection))
  if (!box) return undefined
  const part = framePartAt(box, p, zoom)
  if (part?.kind === 'knob') return { kind: 'rotate' }
  if (part) return { kind: (ctrlKey || metaKey) && part.handle.length === 1 ? 'shear' : 'scale', handle: part.handle }
  if (isInBox(box, p)) return { kind: 'move' }
  return nearRotateZone(p, box, zoom) ? { kind: 'rotate' } : undefined
}

const LABELS = { move: 'Move', rotate: 'Rotate', scale: 'Scale', shear: 'Shear' } as const

export default {
  id: 'freeTransform',
  label: 'Free Transform',
  icon: 'transform',
  group: 6,
  order: 117,
  key: 'E',
  cursor: 'default',
  overlayOrder: 41,
  onPointerDown(editor, event) {
    const { p, shiftKey } = event
    let mode = modeAt(editor, event)
    if (!mode) {
      const hit = editor.hitTest(p)
      if (!hit) {
        editor.select([])
        return
      }
      const { selection } = editor.get()
      editor.select(shiftKey ? [...new Set([...selection, hit.id])] : [hit.id])
      mode = { kind: 'move' }
    }
    const held = holdSelection(editor, 'Free Transform')
    if (!held) return
    const data: FreeData = { ...held, mode, start: p, m: null, record: { kind: 'absolute' }, copy: false }
    editor.set({ gesture: { toolId: 'freeTransform', data } })
  },
  onPointerMove(editor, event) {
    const data = editor.get().gesture?.data as FreeData
    const { altKey, p } = event
    // A click never holds the hand quite still.
    if (!data.m && Math.hypot(p.x - data.start.x, p.y - data.start.y) * editor.get().zoom < MOVE_PIXELS) return
    const result = freeTransformMatrix(data, p, event)
    const copy = data.mode.kind === 'move' && altKey
    const { m } = result
    const prepared = m && !data.isCarried ? prepareTransform(editor, m, copy, data.base) : undefined
    if (prepared?.error) editor.status(prepared.error)
    editor.set({ gesture: { toolId: 'freeTransform', data: { ...data, ...result, copy, error: prepared?.error } } })
    if (m && !prepared?.error) showHeld(editor, data, m, () => prepared?.doc ?? data.base)
    else data.txn.preview(data.base)
  },
  onPointerUp(editor) {
    const { copy, error, linear, m, mode, record, txn } = gestureData<FreeData>(editor.get())
    txn.cancel()
    const isStill = mode.kind === 'move' && m && Math.abs(m[4]) < 1e-9 && Math.abs(m[5]) < 1e-9
    if (!m || error || isStill) return
    applyMatrixTransform(editor, m, { label: copy ? 'Move copy' : LABELS[mode.kind], copy, record, linear })
  },
  Overlay({ k, state: { carried, doc, selection, tool } }) {
    const box = tool === 'freeTransform' && !carried ? selectionBounds(doc, selection) : undefined
    if (!box) return null
    const { x, y, w, h } = grownBox(box, ROTATE_ZONE * k)
    return (
      <rect
        data-testid="draw-free-transform-ring"
        x={x}
        y={y}
        width={w}
        height={h}
        fill="none"
        stroke={ACCENT}
        strokeWidth={k}
        strokeDasharray={`${2 * k} ${4 * k}`}
        opacity={0.25}
        pointerEvents="none"
      />
    )
  },
} satisfies DrawTool
