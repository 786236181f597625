// Cuts closed shapes apart along the line that is drawn: the selected ones, or all under the line while none is selected.

import { drawId } from '../../../../shared/draw/doc/ids.ts'
import type { DrawDocV2, DrawPathObject, DrawPoint } from '../../../../shared/draw/doc/types.ts'
import { knifeDividePath } from '../../../../shared/draw/geometry/knife.ts'
import { simplifyPolyline } from '../../../../shared/draw/geometry/subpaths.ts'
import { toObjectSpace, withSubpaths } from '../../../../shared/draw/ops/anchors.ts'
import { replaceDrawObject } from '../../../../shared/draw/ops/tree.ts'
import type { DrawStudioState } from '../core/state.ts'
import { constrainDrag } from './constrain.ts'
import { ACCENT } from './marquee.tsx'
import { editablePaths, selectedPaths } from './pathHits.ts'
import type { DrawTool } from './registry.ts'
import { beginTrail, growTrail, trailOf, trailText } from './trail.ts'

/** Screen pixels: the hand trembles, the cut does not. */
const TREMBLE = 0.5

function divide(state: DrawStudioState, trail: readonly DrawPoint[]): { doc: DrawDocV2; ids: string[] } {
  const chosen = selectedPaths(state)
  const line = simplifyPolyline(trail, TREMBLE / state.zoom)
  let { doc } = state
  const ids: string[] = []
  for (const { object } of chosen.length ? chosen : editablePaths(state)) {
    const own = line.map((point) => toObjectSpace(state.doc, object.id, point))
    const pieces = knifeDividePath(object.path, own)
    if (!pieces) continue
    const made = pieces.map((path, at): DrawPathObject => {
      const cut = withSubpaths(object, path.subpaths)
      return { ...cut, id: at ? drawId('obj') : object.id }
    })
    doc = replaceDrawObject(doc, object.id, made)
    ids.push(...made.map(({ id }) => id))
  }
  return { doc, ids }
}

export default {
  id: 'knife',
  label: 'Knife',
  icon: 'pen_size_3',
  group: 1,
  order: 37,
  flyout: 'scissors',
  cursor: 'crosshair',
  overlayOrder: 50,
  onPointerDown(editor, { p }) {
    beginTrail(editor, 'knife', 'Knife', p)
  },
  /** With Alt a straight cut, with Shift as well one along the axes or halfway between. */
  onPointerMove(editor, { altKey, p, shiftKey }) {
    const { gesture } = editor.get()
    const data = trailOf(editor.get())
    const start = data.trail[0] as DrawPoint
    if (!altKey) growTrail(editor, p)
    else editor.set({ gesture: gesture && { ...gesture, data: { ...data, trail: [start, shiftKey ? constrainDrag(start, p) : p] } } })
  },
  onPointerUp(editor) {
    const state = editor.get()
    const { doc, ids } = divide(state, trailOf(state).trail)
    if (!ids.length) return editor.status('Nothing was cut: draw the line across a closed shape, from edge to edge.')
    editor.history.commit(doc, 'Knife')
    editor.select(ids)
  },
  Overlay: ({ k, state }) =>
    state.gesture?.toolId === 'knife' ? (
      <path d={trailText(trailOf(state).trail)} fill="none" stroke={ACCENT} strokeWidth={1.5 * k} strokeLinejoin="round" />
    ) : null,
} satisfies DrawTool
