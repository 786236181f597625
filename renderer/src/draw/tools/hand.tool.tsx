// Moves the view. Space and the middle button take it in hand for as long as they are held.
import type { DrawEditor } from '../core/editor.ts'
import type { DrawPointerEvent, DrawTool } from './registry.ts'

interface HandData {
  x: number
  y: number
}
const put = (editor: DrawEditor, { clientX: x, clientY: y }: DrawPointerEvent) =>
  editor.set({ gesture: { toolId: 'hand', data: { x, y } satisfies HandData } })

export default {
  id: 'hand',
  label: 'Hand',
  icon: 'pan_tool',
  group: 0,
  order: 25,
  key: 'H',
  cursor: 'grab',
  readOnlySafe: true,
  onPointerDown: put,
  onPointerMove(editor, event) {
    const from = editor.get().gesture?.data as HandData | undefined
    if (!from) return
    editor.viewport.panBy(event.clientX - from.x, event.clientY - from.y)
    put(editor, event)
  },
} satisfies DrawTool
