// Chooses the anchors inside the line that is drawn around them.
import { pointInPolygons } from '../../../../shared/draw/geometry/path.ts'
import { selectDrawAnchors } from '../core/anchorSelection.ts'
import { AnchorOverlay } from './AnchorOverlay.tsx'
import { chosenAnchors } from './anchorChoice.ts'
import { ACCENT, MARQUEE } from './marquee.tsx'
import { editablePaths, onPage } from './pathHits.ts'
import type { DrawTool } from './registry.ts'
import { beginTrail, growTrail, trailOf, trailText } from './trail.ts'

export default {
  id: 'lasso',
  label: 'Lasso',
  icon: 'lasso_select',
  group: 0,
  order: 18,
  key: 'Q',
  cursor: 'crosshair',
  overlayOrder: 30,
  anchorTool: true,
  onPointerDown(editor, { p }) {
    beginTrail(editor, 'lasso', 'Lasso', p)
  },
  onPointerMove(editor, { p }) {
    growTrail(editor, p)
  },
  onPointerUp(editor, { shiftKey }) {
    const state = editor.get()
    const { trail } = trailOf(state)
    const inside = editablePaths(state).flatMap((place) =>
      place.object.path.subpaths.flatMap(({ nodes }, si) =>
        nodes.flatMap((anchor, ni) =>
          pointInPolygons([trail], onPage(place, anchor), 'evenodd') ? [{ id: place.object.id, si, ni }] : [],
        ),
      ),
    )
    selectDrawAnchors(editor, shiftKey ? [...chosenAnchors(state), ...inside] : inside)
  },
  Overlay({ k, state }) {
    if (state.tool !== 'lasso' && state.gesture?.toolId !== 'lasso') return null
    return (
      <>
        <AnchorOverlay state={state} k={k} />
        {state.gesture?.toolId === 'lasso' && (
          <path
            d={`${trailText(trailOf(state).trail)}Z`}
            fill={MARQUEE}
            stroke={ACCENT}
            strokeWidth={k}
            strokeDasharray={`${3 * k} ${3 * k}`}
            pointerEvents="none"
          />
        )}
      </>
    )
  },
} satisfies DrawTool
