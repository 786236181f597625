// Draws freehand: the trail of the pointer becomes a smooth path, and a closed one where it ends at its start.
import type { DrawPoint } from '../../../../shared/draw/doc/types.ts'
import { segmentsToNodes } from '../../../../shared/draw/geometry/anchors.ts'
import { distance } from '../../../../shared/draw/geometry/cubic.ts'
import { fitCubicsToPoints } from '../../../../shared/draw/geometry/fit.ts'
import { addObjectToLayer } from '../../../../shared/draw/ops/layers.ts'
import { resolvePaint } from '../../../../shared/draw/render/paint.ts'
import { ACCENT } from './marquee.tsx'
import { drawnPath, PEN_STROKE } from './penPath.ts'
import type { DrawTool } from './registry.ts'
import { beginTrail, growTrail, trailOf, trailText } from './trail.ts'

/** In screen pixels, as the others: how far the path may lie beside the trail. */
const TOLERANCE = 2.5
const CLOSES = 10
const LEAST = 4

export default {
  id: 'pencil',
  label: 'Pencil',
  icon: 'edit',
  group: 1,
  order: 40,
  key: 'N',
  flyout: 'pencil',
  cursor: 'crosshair',
  overlayOrder: 40,
  onPointerDown(editor, { p }) {
    beginTrail(editor, 'pencil', 'Pencil', p)
  },
  onPointerMove(editor, { p }) {
    growTrail(editor, p)
  },
  onPointerUp(editor) {
    const state = editor.get()
    const { trail, txn } = trailOf(state)
    txn.cancel()
    const start = trail[0] as DrawPoint
    const reach = Math.max(...trail.map((point) => distance(point, start))) * state.zoom
    if (reach < LEAST) return
    const closed = reach > 3 * CLOSES && distance(trail.at(-1) as DrawPoint, start) * state.zoom <= CLOSES
    const segments = fitCubicsToPoints(closed ? [...trail, start] : trail, TOLERANCE / state.zoom)
    const made = drawnPath(state, { nodes: segmentsToNodes(segments, closed), closed, shapeKind: 'pencil' })
    editor.history.commit(addObjectToLayer(state.doc, made), 'Pencil')
    editor.select([made.id])
  },
  Overlay({ k, state }) {
    if (state.gesture?.toolId !== 'pencil') return null
    const { paint, width } = state.stroke ?? PEN_STROKE
    const plain = resolvePaint(state.doc, paint)
    const colour = plain.type === 'solid' ? plain.color : ACCENT
    return (
      <path
        d={trailText(trailOf(state).trail)}
        fill="none"
        stroke={colour}
        strokeWidth={Math.max(k, width)}
        strokeLinecap="round"
        strokeLinejoin="round"
      />
    )
  },
} satisfies DrawTool
