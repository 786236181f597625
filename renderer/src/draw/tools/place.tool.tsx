// Puts the files that wait into the drawing: a click gives each its own size, a drag another.
import type { DrawPoint } from '../../../../shared/draw/doc/types.ts'
import type { DrawStudioState } from '../core/state.ts'
import { ACCENT } from './marquee.tsx'
import { placeBox, placeNextItem } from './placing.ts'
import type { DrawTool } from './registry.ts'

interface PlaceData {
  from: DrawPoint
  to: DrawPoint
}
const dataOf = ({ gesture }: DrawStudioState) => (gesture?.toolId === 'place' ? (gesture.data as PlaceData) : undefined)

export function PlacePreview({ k, state }: { state: DrawStudioState; k: number }) {
  const { cursorPt, placing, tool, zoom } = state
  const data = dataOf(state)
  const item = placing?.items[0]
  const from = data?.from ?? cursorPt
  if (tool !== 'place' || !placing || !item || !from) return null
  const { x, y, w, h } = placeBox(item, from, data?.to, zoom)
  const count = placing.items.length
  return (
    <g data-testid="draw-place-preview" pointerEvents="none">
      {item.preview && <image href={item.preview} x={x} y={y} width={w} height={h} opacity={0.6} preserveAspectRatio="none" />}
      <rect x={x} y={y} width={w} height={h} fill="none" stroke={ACCENT} strokeWidth={k} strokeDasharray={`${4 * k} ${3 * k}`} />
      {count > 1 && (
        <g transform={`translate(${from.x + 10 * k} ${from.y - 26 * k}) scale(${k})`}>
          <rect width={22} height={16} rx={4} fill={ACCENT} />
          <text x={11} y={12} fontSize={11} fill="#ffffff" textAnchor="middle">
            {count}
          </text>
        </g>
      )}
    </g>
  )
}

export default {
  id: 'place',
  label: 'Place',
  icon: 'add_photo_alternate',
  group: 0,
  order: 170,
  cursor: 'copy',
  overlayOrder: 60,
  hidden: true,
  onPointerDown(editor, { p }) {
    if (editor.get().placing?.items.length) editor.set({ gesture: { toolId: 'place', data: { from: p, to: p } satisfies PlaceData } })
    else editor.setTool('select')
  },
  onPointerMove(editor, { p }) {
    const data = dataOf(editor.get())
    if (data) editor.set({ gesture: { toolId: 'place', data: { ...data, to: p } } })
  },
  onPointerUp(editor) {
    const state = editor.get()
    const data = dataOf(state)
    const item = state.placing?.items[0]
    if (data && item) placeNextItem(editor, placeBox(item, data.from, data.to, state.zoom))
  },
  Overlay: PlacePreview,
} satisfies DrawTool
