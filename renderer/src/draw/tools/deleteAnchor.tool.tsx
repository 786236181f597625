import { AnchorOverlay } from './AnchorOverlay.tsx'
import { addAnchorAt, deleteAnchorAt } from './anchorGestures.ts'
import type { DrawTool } from './registry.ts'

export default {
  id: 'deleteAnchor',
  label: 'Delete Anchor Point',
  icon: 'do_not_disturb_on',
  group: 1,
  order: 33,
  key: '-',
  flyout: 'pen',
  cursor: 'default',
  overlayOrder: 50,
  anchorTool: true,
  onPointerDown(editor, event) {
    if (event.altKey) addAnchorAt(editor, event)
    else deleteAnchorAt(editor, event)
  },
  Overlay: ({ k, state }) => (state.tool === 'deleteAnchor' ? <AnchorOverlay state={state} k={k} /> : null),
} satisfies DrawTool
