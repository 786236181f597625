// Calms the lines that it is drawn along.
import { smoothBrushPaths } from '../../../../shared/draw/ops/anchors.ts'
import { editableSelection } from '../../../../shared/draw/ops/selection.ts'
import { AnchorOverlay } from './AnchorOverlay.tsx'
import { openPathTab } from './pathTab.ts'
import type { DrawTool } from './registry.ts'
import { beginTrail, growTrail, trailOf, trailRadius } from './trail.ts'

export default {
  id: 'smooth',
  label: 'Smooth',
  icon: 'blur_linear',
  group: 1,
  order: 41,
  flyout: 'pencil',
  cursor: 'crosshair',
  overlayOrder: 50,
  anchorTool: true,
  onPointerDown(editor, { p }) {
    const { doc, selection } = editor.get()
    if (editableSelection(doc, selection).length) beginTrail(editor, 'smooth', 'Smooth', p)
    else editor.status('Select the path to smooth first.')
  },
  onPointerMove(editor, { p }) {
    const { base, ids, trail, txn } = growTrail(editor, p)
    const state = editor.get()
    txn.preview(smoothBrushPaths(base, ids, trail, { radius: trailRadius(state), fidelity: state.pathPrefs.smoothFidelity }))
  },
  onPointerUp(editor) {
    const { base, txn } = trailOf(editor.get())
    if (editor.doc() === base) {
      txn.cancel()
      return
    }
    txn.commit()
    editor.set({ anchors: {} })
  },
  onOptions: openPathTab,
  Overlay: ({ k, state }) => (state.tool === 'smooth' ? <AnchorOverlay state={state} k={k} hover={false} /> : null),
} satisfies DrawTool
