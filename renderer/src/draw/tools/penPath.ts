// The paths that are drawn anchor by anchor, made into objects. Until then they are not part of the drawing.
import { drawId } from '../../../../shared/draw/doc/ids.ts'
import { INK, NO_PAINT, solid } from '../../../../shared/draw/doc/paints.ts'
import type { DrawAnchor, DrawDocV2, DrawPathObject, DrawStroke, ShapeKind } from '../../../../shared/draw/doc/types.ts'
import { smoothThroughPoints } from '../../../../shared/draw/geometry/anchors.ts'
import { extendOpenPath, findPathObject, joinPathEnds, type PathEndRef } from '../../../../shared/draw/ops/anchors.ts'
import { addObjectToLayer } from '../../../../shared/draw/ops/layers.ts'
import type { DrawEditor } from '../core/editor.ts'
import type { DrawStudioState } from '../core/state.ts'

export const PEN_STROKE: DrawStroke = { paint: solid(INK), width: 2, cap: 'round', join: 'round' }

interface Drawn {
  nodes: readonly DrawAnchor[]
  closed: boolean
  shapeKind: ShapeKind
}
export function drawnPath({ fill, stroke = PEN_STROKE }: Pick<DrawStudioState, 'fill' | 'stroke'>, drawn: Drawn): DrawPathObject {
  const { closed, nodes, shapeKind } = drawn
  const path = { subpaths: [{ closed, nodes }] }
  return { id: drawId('obj'), type: 'path', path, fill: closed ? fill : NO_PAINT, stroke, shapeKind }
}

const isOpenEnd = (doc: DrawDocV2, end: PathEndRef): boolean => findPathObject(doc, end.id)?.path.subpaths[end.si]?.closed === false

export function finishPenPath(editor: DrawEditor, close: boolean, connect?: PathEndRef): void {
  const { doc, pen, penTarget } = editor.get()
  editor.set({ pen: null, penTarget: null })
  if (!pen?.length || (pen.length < 2 && !connect && !(close && penTarget))) return
  let next: DrawDocV2
  let own: PathEndRef
  // The path that was gone on from may have been deleted meanwhile: what was drawn since is a path of its own.
  if (penTarget && isOpenEnd(doc, penTarget)) {
    next = extendOpenPath(doc, penTarget, pen, close)
    own = { ...penTarget, end: 'end' }
  } else {
    if (pen.length < 2 && !connect) return
    const made = drawnPath(editor.get(), { nodes: pen, closed: close, shapeKind: 'pen' })
    next = addObjectToLayer(doc, made)
    own = { id: made.id, si: 0, end: 'end' }
  }
  const joined = connect && !close ? joinPathEnds(next, connect, own) : undefined
  editor.history.commit(joined?.doc ?? next, 'Pen')
  editor.select([joined?.id ?? own.id])
}

export function finishCurvature(editor: DrawEditor, close: boolean): void {
  const { curvature, doc } = editor.get()
  editor.set({ curvature: null })
  if (!curvature || curvature.points.length < 2) return
  const closed = close && curvature.points.length >= 3
  const made = drawnPath(editor.get(), { nodes: smoothThroughPoints(curvature.points, closed), closed, shapeKind: 'path' })
  editor.history.commit(addObjectToLayer(doc, made), 'Curvature')
  editor.select([made.id])
}

export const isDrawingPath = ({ curvature, pen }: Pick<DrawStudioState, 'curvature' | 'pen'>): boolean => !!pen || !!curvature
/** The last anchor of the path that is being drawn, before there is a step to undo. False when there is none. */
export function takeBackAnchor(editor: DrawEditor): boolean {
  const { curvature, gesture, pen } = editor.get()
  if (gesture || (!pen && !curvature)) return false
  if (pen) editor.set(pen.length > 1 ? { pen: pen.slice(0, -1) } : { pen: null, penTarget: null })
  else if (curvature) editor.set({ curvature: curvature.points.length > 1 ? { points: curvature.points.slice(0, -1) } : null })
  return true
}

/** Whichever of them is in hand. */
export function finishDrawnPath(editor: DrawEditor, close = false): void {
  if (editor.get().pen) finishPenPath(editor, close)
  if (editor.get().curvature) finishCurvature(editor, close)
}
