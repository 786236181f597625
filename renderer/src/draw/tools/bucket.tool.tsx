// Fills an area of one colour on a painted layer.

import { paintTarget } from '../paint/paintTarget.ts'
import { hexColour } from '../paint/plainColour.ts'
import type { DrawTool } from './registry.ts'

export default {
  id: 'bucket',
  label: 'Paint bucket',
  icon: 'format_color_fill',
  group: 4,
  order: 140,
  key: 'K',
  cursor: 'crosshair',
  paint: true,
  onPointerDown(editor, { p }) {
    const layerId = paintTarget(editor, p, 'fill')
    if (!layerId) return
    const colour = hexColour(editor.get().brush.color)
    if (!colour) return editor.status('The brush has no colour to fill with.')
    if (editor.raster.floodFill(layerId, p, colour)) void editor.commitRaster(layerId)
    else editor.status('That area is already this colour.')
  },
} satisfies DrawTool
