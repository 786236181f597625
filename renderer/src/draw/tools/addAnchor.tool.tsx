import { AnchorOverlay } from './AnchorOverlay.tsx'
import { addAnchorAt, deleteAnchorAt } from './anchorGestures.ts'
import type { DrawTool } from './registry.ts'

export default {
  id: 'addAnchor',
  label: 'Add Anchor Point',
  icon: 'add_circle',
  group: 1,
  order: 32,
  key: '+',
  flyout: 'pen',
  cursor: 'copy',
  overlayOrder: 50,
  anchorTool: true,
  onPointerDown(editor, event) {
    if (event.altKey) deleteAnchorAt(editor, event)
    else addAnchorAt(editor, event)
  },
  Overlay: ({ k, state }) => (state.tool === 'addAnchor' ? <AnchorOverlay state={state} k={k} /> : null),
} satisfies DrawTool
