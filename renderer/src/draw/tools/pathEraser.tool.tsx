// Rubs out the stretches of the selected paths that it is drawn over; with nothing selected those of the path that it begins on.
import { cutPathsAtPoints } from '../../../../shared/draw/ops/anchors.ts'
import { editableSelection } from '../../../../shared/draw/ops/selection.ts'
import { AnchorOverlay } from './AnchorOverlay.tsx'
import { MARQUEE } from './marquee.tsx'
import { pathHitAt } from './pathHits.ts'
import { openPathTab } from './pathTab.ts'
import type { DrawTool } from './registry.ts'
import { beginTrail, growTrail, trailOf, trailRadius, trailText } from './trail.ts'

export default {
  id: 'pathEraser',
  label: 'Path Eraser',
  icon: 'remove_circle_outline',
  group: 1,
  order: 42,
  flyout: 'pencil',
  cursor: 'crosshair',
  overlayOrder: 50,
  anchorTool: true,
  onPointerDown(editor, { p }) {
    const { doc, selection } = editor.get()
    if (!editableSelection(doc, selection).length) {
      const hit = pathHitAt(editor.get(), p, { handles: false })
      if (!hit) return editor.status('Select the path to rub out first, or begin on its line.')
      editor.select([hit.kind === 'segment' ? hit.id : hit.ref.id])
    }
    beginTrail(editor, 'pathEraser', 'Path Eraser', p)
  },
  onPointerMove(editor, { p }) {
    const { base, ids, trail, txn } = growTrail(editor, p)
    txn.preview(cutPathsAtPoints(base, ids, trail, trailRadius(editor.get()) / 2).doc)
  },
  onPointerUp(editor) {
    const { base, ids, trail, txn } = trailOf(editor.get())
    const cut = cutPathsAtPoints(base, ids, trail, trailRadius(editor.get()) / 2)
    if (cut.doc === base) {
      txn.cancel()
      return
    }
    txn.preview(cut.doc)
    txn.commit()
    editor.select(cut.ids)
  },
  onOptions: openPathTab,
  Overlay({ k, state }) {
    if (state.tool !== 'pathEraser' && state.gesture?.toolId !== 'pathEraser') return null
    const width = trailRadius(state)
    return (
      <>
        <AnchorOverlay state={state} k={k} hover={!state.selection.length} />
        {state.gesture?.toolId === 'pathEraser' && (
          <path
            d={trailText(trailOf(state).trail)}
            fill="none"
            stroke={MARQUEE}
            strokeWidth={width}
            strokeLinecap="round"
            strokeLinejoin="round"
            pointerEvents="none"
          />
        )}
      </>
    )
  },
} satisfies DrawTool
