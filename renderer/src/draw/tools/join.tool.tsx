// Drawn from one open end of a path to another, it joins the two.
import type { DrawPoint } from '../../../../shared/draw/doc/types.ts'
import { distanceToPolyline } from '../../../../shared/draw/geometry/trail.ts'
import { joinPathEnds, openPathEnds, type PathEndRef, pathEndPosition } from '../../../../shared/draw/ops/anchors.ts'
import type { DrawStudioState } from '../core/state.ts'
import { AnchorOverlay } from './AnchorOverlay.tsx'
import { ACCENT } from './marquee.tsx'
import { editablePaths } from './pathHits.ts'
import type { DrawTool } from './registry.ts'
import { beginTrail, growTrail, trailOf, trailRadius, trailText } from './trail.ts'

/** The two that lie nearest to the trail. */
function endsUnder(state: DrawStudioState, trail: readonly DrawPoint[]): PathEndRef[] {
  const ids = editablePaths(state).map(({ object }) => object.id)
  const found = openPathEnds(state.doc, ids).flatMap((end) => {
    const at = pathEndPosition(state.doc, end)
    const away = at ? distanceToPolyline(at, trail) : Infinity
    return away <= trailRadius(state) ? [{ end, away }] : []
  })
  return found
    .sort((a, b) => a.away - b.away)
    .slice(0, 2)
    .map(({ end }) => end)
}

export default {
  id: 'join',
  label: 'Join',
  icon: 'link',
  group: 1,
  order: 43,
  flyout: 'pencil',
  cursor: 'crosshair',
  overlayOrder: 50,
  anchorTool: true,
  onPointerDown(editor, { p }) {
    beginTrail(editor, 'join', 'Join', p)
  },
  onPointerMove(editor, { p }) {
    growTrail(editor, p)
  },
  onPointerUp(editor) {
    const state = editor.get()
    const [a, b] = endsUnder(state, trailOf(state).trail)
    const made = a && b && joinPathEnds(state.doc, a, b)
    if (!made) return editor.status('Draw over two open ends to join them.')
    editor.history.commit(made.doc, 'Join')
    editor.select([made.id])
  },
  Overlay({ k, state }) {
    if (state.tool !== 'join' && state.gesture?.toolId !== 'join') return null
    return (
      <>
        <AnchorOverlay state={state} k={k} />
        {state.gesture?.toolId === 'join' && (
          <path d={trailText(trailOf(state).trail)} fill="none" stroke={ACCENT} strokeWidth={2 * k} strokeLinecap="round" />
        )}
      </>
    )
  },
} satisfies DrawTool
