// Takes up the colour under the pointer, for what is drawn and painted next.
import { solid } from '../../../../shared/draw/doc/paints.ts'
import type { DrawPoint } from '../../../../shared/draw/doc/types.ts'
import { brushWithColour } from '../../../../shared/draw/paint/brushes.ts'
import { resolvePaint } from '../../../../shared/draw/render/paint.ts'
import type { DrawEditor } from '../core/editor.ts'
import type { DrawTool } from './registry.ts'

function colourAt(editor: DrawEditor, point: DrawPoint): string | undefined {
  const doc = editor.doc()
  const object = editor.hitTestDeep(point)
  if (object?.type === 'path' || object?.type === 'text') {
    const fill = resolvePaint(doc, object.fill)
    if (fill.type === 'solid') return fill.color
  }
  for (const layer of doc.layers.toReversed()) {
    const colour = layer.kind === 'raster' && layer.visible ? editor.raster.sample(layer.id, point) : undefined
    if (colour) return colour
  }
  return undefined
}

export default {
  id: 'eyedropper',
  label: 'Eyedropper',
  icon: 'colorize',
  group: 4,
  order: 150,
  key: 'I',
  cursor: 'crosshair',
  paint: true,
  onPointerDown(editor, { p }) {
    const colour = colourAt(editor, p)
    if (!colour) return editor.status('Nothing to pick there — that spot is empty.')
    editor.set(({ brush }) => ({ fill: solid(colour), brush: brushWithColour(brush, colour) }))
    editor.status(`Picked ${colour}`)
  },
} satisfies DrawTool
