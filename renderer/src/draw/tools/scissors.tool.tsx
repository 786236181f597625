// Cuts a path open where it is pressed.
import { distance } from '../../../../shared/draw/geometry/cubic.ts'
import { findPathObject, openPathEnds, pathEndPosition, splitPathAtPoints } from '../../../../shared/draw/ops/anchors.ts'
import { selectDrawAnchors } from '../core/anchorSelection.ts'
import { AnchorOverlay } from './AnchorOverlay.tsx'
import { pathHitAt } from './pathHits.ts'
import type { DrawTool } from './registry.ts'

/** In units of the drawing: the new ends lie where the cut was. */
const SAME_PLACE = 0.5

export default {
  id: 'scissors',
  label: 'Scissors',
  icon: 'content_cut',
  group: 1,
  order: 36,
  key: 'C',
  flyout: 'scissors',
  cursor: 'crosshair',
  overlayOrder: 50,
  anchorTool: true,
  onPointerDown(editor, { p }) {
    const hit = pathHitAt(editor.get(), p, { handles: false })
    if (!hit || hit.kind === 'handle') return
    const { id } = hit.kind === 'anchor' ? hit.ref : hit
    const cut = hit.kind === 'anchor' ? { si: hit.ref.si, seg: hit.ref.ni, t: 0 } : { si: hit.si, seg: hit.seg, t: hit.t }
    const { doc, ids } = splitPathAtPoints(editor.doc(), id, [cut])
    if (doc === editor.doc()) {
      editor.status('Nothing to cut there: that is already the end of an open path.')
      return
    }
    editor.history.commit(doc, 'Scissors')
    const refs = openPathEnds(doc, ids).flatMap((end) => {
      const at = pathEndPosition(doc, end)
      const count = findPathObject(doc, end.id)?.path.subpaths[end.si]?.nodes.length ?? 1
      return at && distance(at, hit.at) <= SAME_PLACE ? [{ id: end.id, si: end.si, ni: end.end === 'end' ? count - 1 : 0 }] : []
    })
    selectDrawAnchors(editor, refs, { keepEmpty: ids })
  },
  Overlay: ({ k, state }) => (state.tool === 'scissors' ? <AnchorOverlay state={state} k={k} /> : null),
} satisfies DrawTool
