// How the selected objects look: paints, strength, blending, and the figures of live shapes.
import { isDrawBlend } from '../../../../shared/draw/doc/colours.ts'
import { drawId } from '../../../../shared/draw/doc/ids.ts'
import { normPaint, normStroke } from '../../../../shared/draw/doc/paints.ts'
import type { DrawNode, DrawPaint, DrawStroke, DrawText } from '../../../../shared/draw/doc/types.ts'
import { isNumber, unit01 } from '../../../../shared/draw/doc/values.ts'
import { reshapeObject } from '../../../../shared/draw/ops/reshape.ts'
import { scaleStroke } from '../../../../shared/draw/ops/transform.ts'
import { isObject } from '../../../../shared/records/common.ts'
import { type DrawCommand, writableOnly } from '../core/commands.ts'
import type { DrawEditor } from '../core/editor.ts'
import { chosenPlaces, patchSelected, patchSelectedDeep } from './selectionChanges.ts'

/** An object that came with several fills shows those: the topmost one takes the new paint. */
function withFill(object: DrawNode, fill: DrawPaint): DrawNode {
  if (object.type !== 'path' && object.type !== 'text') return object
  const { appearance } = object
  if (!appearance) return { ...object, fill }
  const top = appearance.fills.findLast(({ enabled }) => enabled !== false)
  const fills = top
    ? appearance.fills.map((entry) => (entry === top ? { ...entry, paint: fill } : entry))
    : [...appearance.fills, { id: drawId('fill'), paint: fill }]
  return { ...object, fill, appearance: { ...appearance, fills } }
}
function withStroke(object: DrawNode, stroke: DrawStroke | undefined): DrawNode {
  if (object.type !== 'path' && object.type !== 'text') return object
  const { stroke: _, ...rest } = object
  const made = stroke ? { ...rest, stroke } : rest
  const { appearance } = object
  if (!appearance) return made
  const top = appearance.strokes.findLast(({ enabled }) => enabled !== false)
  const others = appearance.strokes.filter((entry) => entry !== top)
  const strokes = stroke ? [...others, { id: drawId('stroke'), ...top, stroke }] : []
  return { ...made, appearance: { ...appearance, strokes } }
}

/** Run by a key, a command is given the event: it would be read as a black stroke. */
const isEvent = (argument: unknown): boolean => argument instanceof Event
const NONE: DrawPaint = { type: 'none' }

function setFill(editor: DrawEditor, argument: unknown, onlyTexts = false): void {
  const fill = normPaint(argument, NONE)
  if (fill === NONE && !(isObject(argument) && argument.type === 'none')) return
  editor.set({ fill })
  const change = (object: DrawNode) => (onlyTexts && object.type !== 'text' ? object : withFill(object, fill))
  patchSelectedDeep(editor, change, onlyTexts ? 'Text colour' : 'Fill')
}
function setStroke(editor: DrawEditor, argument: unknown): void {
  if (isEvent(argument)) return
  const stroke = normStroke(argument)
  editor.set({ stroke })
  patchSelectedDeep(editor, (object) => withStroke(object, stroke), 'Stroke')
}

export const NEW_STROKE_WIDTH = 2
/** Dashes go by the width of the line that they are in. */
export type StrokePatch = Partial<Omit<DrawStroke, 'dash'>> & { dashed?: boolean }
function patched(stroke: DrawStroke | undefined, patch: StrokePatch): DrawStroke | undefined {
  // Only a paint makes a line where there is none.
  if (!stroke && !patch.paint) return undefined
  const { dashed, ...fields } = patch
  const sized = stroke?.width && fields.width ? scaleStroke(stroke, fields.width / stroke.width) : stroke
  const made = { width: NEW_STROKE_WIDTH, ...sized, ...fields } as DrawStroke
  if (dashed === undefined) return normStroke(made)
  return normStroke({ ...made, dash: dashed ? [3 * made.width, 2 * made.width] : [] })
}
/** One field of every selected line: the others may differ from object to object. */
function patchStroke(editor: DrawEditor, argument: unknown): void {
  if (!isObject(argument) || isEvent(argument)) return
  const patch = argument as StrokePatch
  const [only, another] = chosenPlaces(editor)
  const shown = only && !another && (only.node.type === 'path' || only.node.type === 'text') ? only.node.stroke : editor.get().stroke
  editor.set({ stroke: patched(shown, patch) })
  const change = (object: DrawNode) => {
    if (object.type !== 'path' && object.type !== 'text') return object
    return object.stroke || patch.paint ? withStroke(object, patched(object.stroke, patch)) : object
  }
  patchSelectedDeep(editor, change, 'Stroke')
}

const always = (id: string, label: string, run: DrawCommand['run']): DrawCommand => ({ id, label, ...writableOnly, run })

export const commands: readonly DrawCommand[] = [
  always('object.reshape', 'Shape parameters', (editor, argument) => {
    const [first] = chosenPlaces(editor)
    if (!first || !isObject(argument)) return
    patchSelected(editor, (object) => (object === first.node ? reshapeObject(object, argument) : object), 'Shape')
  }),
  always('object.fill', 'Fill', (editor, paint) => setFill(editor, paint)),
  always('object.textFill', 'Text colour', (editor, paint) => setFill(editor, paint, true)),
  always('object.stroke', 'Stroke', setStroke),
  always('object.strokePatch', 'Change strokes', patchStroke),
  always('object.opacity', 'Opacity', (editor, opacity) => {
    if (isNumber(opacity))
      patchSelected(editor, (object) => (object.type === 'opaque' ? object : { ...object, opacity: unit01(opacity, 1) }), 'Opacity')
  }),
  always('object.blend', 'Blend mode', (editor, blend) => {
    if (isDrawBlend(blend)) patchSelected(editor, (object) => (object.type === 'opaque' ? object : { ...object, blend }), 'Blend mode')
  }),
  always('object.textPatch', 'Type settings', (editor, patch) => {
    if (!isObject(patch) || isEvent(patch)) return
    const change = (object: DrawNode) => (object.type === 'text' ? editor.text.measure({ ...object, ...patch } as DrawText) : object)
    patchSelected(editor, change, 'Type')
  }),
]
