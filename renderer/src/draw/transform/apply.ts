// Every transform of the selection ends here: a matrix on the page, applied as one step and remembered for the next time.
import type { DrawBox, DrawDocV2, DrawMatrix, DrawNode, DrawPoint } from '../../../../shared/draw/doc/types.ts'
import { IDENTITY, invertMatrix, isIdentityMatrix, multiplyMatrix, translation } from '../../../../shared/draw/geometry/matrix.ts'
import { editableSelection, placeBounds, selectionBounds } from '../../../../shared/draw/ops/selection.ts'
import { needsOwnMatrix, type TransformOptions, transformObjectBy } from '../../../../shared/draw/ops/transform.ts'
import { findDrawObject, mapDrawObjects, parentsMatrix } from '../../../../shared/draw/ops/tree.ts'
import { eachMatrix } from '../../../../shared/draw/ops/turns.ts'
import { holdsV2Content, olderFormatTransformRefusal } from '../core/bodies.ts'
import type { DrawEditor } from '../core/editor.ts'
import { type RefPoint, type TransformDialogs, useTransformPrefs } from './prefs.ts'

export const NOTHING_TO_TRANSFORM = 'Select something that is not locked or hidden first.'

export type TransformOrigin = { kind: 'absolute' } | { kind: 'ref'; ref: RefPoint }
/** With an origin of the kind "ref" the matrix has no way of its own: it is applied about that point of the selection. */
export interface MatrixTransform {
  kind: 'matrix'
  label: string
  m: DrawMatrix
  origin: TransformOrigin
  copy: boolean
}
export interface TransformEach {
  kind: 'each'
  params: TransformDialogs['each']
  copy: boolean
}
type LastTransform = MatrixTransform | TransformEach
const LAST = 'transform.last'
export const lastTransform = (editor: DrawEditor): LastTransform | undefined => editor.get().toolState[LAST] as LastTransform | undefined
const remember = (editor: DrawEditor, last: LastTransform): void =>
  editor.set(({ toolState }) => ({ toolState: { ...toolState, [LAST]: last } }))
export const rememberTransform = (editor: DrawEditor, last: Omit<MatrixTransform, 'kind'>): void =>
  remember(editor, { kind: 'matrix', ...last })

export function refPointOf({ x, y, w, h }: DrawBox, ref: RefPoint): DrawPoint {
  const across = ref.includes('l') ? 0 : ref.includes('r') ? 1 : 0.5
  const down = ref.startsWith('t') ? 0 : ref.startsWith('b') ? 1 : 0.5
  return { x: x + across * w, y: y + down * h }
}
export const aboutPoint = (linear: DrawMatrix, { x, y }: DrawPoint): DrawMatrix =>
  multiplyMatrix(translation(x, y), multiplyMatrix(linear, translation(-x, -y)))
/** Without its way. */
export const linearPart = ([a, b, c, d]: DrawMatrix): DrawMatrix => [a, b, c, d, 0, 0]

/** A text box that was only made wider or narrower breaks its lines anew. */
function refitted(editor: DrawEditor, before: DrawNode, after: DrawNode): DrawNode {
  if (before.type === 'group' && after.type === 'group') {
    const children = after.children.map((child, at) => refitted(editor, before.children[at] ?? child, child))
    return children.some((child, at) => child !== after.children[at]) ? { ...after, children } : after
  }
  if (before.type !== 'text' || after.type !== 'text' || after.transform) return after
  const isWidthAlone = Math.abs(before.w - after.w) > 1e-6 && Math.abs(before.fontSize - after.fontSize) < 1e-6
  return isWidthAlone ? editor.text.measure(after) : after
}

export interface Prepared {
  doc: DrawDocV2
  newIds: string[]
  error?: string
}
export function prepareTransform(
  editor: DrawEditor,
  transform: DrawMatrix | ((objectId: string) => DrawMatrix),
  copy = false,
  doc: DrawDocV2 = editor.doc(),
  extra: TransformOptions = {},
): Prepared {
  const state = editor.get()
  const ids = editableSelection(doc, state.selection)
  if (!ids.length) return { doc, newIds: [], error: NOTHING_TO_TRANSFORM }
  const frameMatrix = holdsV2Content(state)
  const { scaleCorners, scaleStrokes } = useTransformPrefs.getState()
  const options = { scaleStrokes, scaleCorners, frameMatrix, ...extra }
  // What is measured on the page is written in the space of the groups around the object.
  const inside = new Map<string, DrawMatrix>()
  for (const id of ids) {
    const place = findDrawObject(doc, id)
    if (!place) continue
    const onPage = typeof transform === 'function' ? transform(id) : transform
    const around = parentsMatrix(place.parents)
    const back = isIdentityMatrix(around) ? undefined : invertMatrix(around)
    const own = back ? multiplyMatrix(back, multiplyMatrix(onPage, around)) : onPage
    if (!frameMatrix && needsOwnMatrix(place.node, own)) return { doc, newIds: [], error: olderFormatTransformRefusal(state) }
    inside.set(id, own)
  }
  const newIds: string[] = []
  const next = mapDrawObjects(
    doc,
    new Set(inside.keys()),
    (object, source) => refitted(editor, object, transformObjectBy(object, inside.get(source.id) as DrawMatrix, options)),
    { duplicate: copy, newIds },
  )
  return { doc: next, newIds }
}

export interface ApplyOptions {
  label: string
  copy?: boolean
  /** How it is remembered; false leaves what was remembered before. */
  record?: TransformOrigin | false
  linear?: DrawMatrix | undefined
}
export function applyMatrixTransform(
  editor: DrawEditor,
  matrix: DrawMatrix,
  { copy = false, label, linear, record }: ApplyOptions,
): boolean {
  if (editor.get().readOnly) return false
  const { doc, error, newIds } = prepareTransform(editor, matrix, copy)
  if (error !== undefined) {
    editor.status(error)
    return false
  }
  editor.history.commit(doc, label)
  if (newIds.length) editor.select(newIds)
  if (record !== false) {
    const origin = record ?? { kind: 'absolute' }
    rememberTransform(editor, { label, m: origin.kind === 'ref' && linear ? linear : matrix, origin, copy })
  }
  return true
}

/** Each object about its own point, with its own part of every figure where that is left to chance. */
export function prepareEach(editor: DrawEditor, params: TransformDialogs['each'], copy: boolean, random: () => number, doc = editor.doc()) {
  const matrixOf = (id: string): DrawMatrix => {
    const place = findDrawObject(doc, id)
    const box = place && placeBounds(place)
    return box ? eachMatrix(refPointOf(box, params.ref), params, random) : IDENTITY
  }
  return prepareTransform(editor, matrixOf, copy, doc)
}
export function transformEach(editor: DrawEditor, params: TransformDialogs['each'], copy = false, random = Math.random): boolean {
  if (editor.get().readOnly) return false
  const { doc, error, newIds } = prepareEach(editor, params, copy, random)
  if (error !== undefined) {
    editor.status(error)
    return false
  }
  editor.history.commit(doc, 'Transform Each')
  if (newIds.length) editor.select(newIds)
  remember(editor, { kind: 'each', params, copy })
  return true
}

export function transformAgain(editor: DrawEditor): boolean {
  const last = lastTransform(editor)
  if (!last) {
    editor.status('There is no transform to repeat yet.')
    return false
  }
  if (last.kind === 'each') return transformEach(editor, last.params, last.copy)
  const options = { label: 'Transform Again', copy: last.copy, record: false as const }
  if (last.origin.kind === 'absolute') return applyMatrixTransform(editor, last.m, options)
  const box = selectionBounds(editor.doc(), editor.get().selection)
  return box ? applyMatrixTransform(editor, aboutPoint(last.m, refPointOf(box, last.origin.ref)), options) : false
}
