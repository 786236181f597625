// The path that the pen has in hand, made into an object.
import { drawId } from '../../../../shared/draw/doc/ids.ts'
import { INK, NO_PAINT, solid } from '../../../../shared/draw/doc/paints.ts'
import type { DrawPathObject, DrawStroke } from '../../../../shared/draw/doc/types.ts'
import { addObjectToLayer } from '../../../../shared/draw/ops/layers.ts'
import type { DrawEditor } from '../core/editor.ts'

export const PEN_STROKE: DrawStroke = { paint: solid(INK), width: 2, cap: 'round', join: 'round' }

export function finishPen(editor: DrawEditor, closed: boolean): void {
  const { doc, fill, pen, stroke = PEN_STROKE } = editor.get()
  editor.set({ pen: null })
  if (!pen || pen.length < 2) return
  const path = { subpaths: [{ closed, nodes: pen }] }
  const made: DrawPathObject = { id: drawId('obj'), type: 'path', path, fill: closed ? fill : NO_PAINT, stroke, shapeKind: 'pen' }
  editor.history.commit(addObjectToLayer(doc, made), 'Pen')
  editor.select([made.id])
}
