import { BrushRing, makePaintTool } from './paintTool.tsx'
import type { DrawTool } from './registry.ts'

export default {
  ...makePaintTool({ id: 'brush', label: 'Brush', icon: 'brush', key: 'B', order: 120, erase: false }),
  Overlay: ({ k, state }) => (state.tool === 'brush' ? <BrushRing state={state} k={k} /> : null),
} satisfies DrawTool
