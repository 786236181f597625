import { BrushRing, makePaintTool } from './paintTool.tsx'
import type { DrawTool } from './registry.ts'

export default {
  ...makePaintTool({ id: 'eraser', label: 'Eraser', icon: 'ink_eraser', key: 'Shift+E', order: 130, erase: true }),
  Overlay: ({ k, state }) => (state.tool === 'eraser' ? <BrushRing state={state} k={k} /> : null),
} satisfies DrawTool
