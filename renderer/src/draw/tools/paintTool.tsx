// The tools that paint on layers of pixels: a stroke is drawn on a surface of its own, and joins the layer at the release.
import type { StrokeSample } from '../../../../shared/draw/paint/dabs.ts'
import type { DrawStudioState } from '../core/state.ts'
import { paintTarget } from '../paint/paintTarget.ts'
import { ACCENT } from './marquee.tsx'
import { type DrawPointerEvent, type DrawTool, gestureData } from './registry.ts'

export interface PaintToolWords {
  id: string
  label: string
  icon: string
  key: string
  order: number
  erase: boolean
}
interface PaintData {
  layerId: string
  last: StrokeSample
  erase: boolean
}
/** A mouse tells no pressure. */
const USUAL_PRESSURE = 0.5
const sampleOf = ({ p, pressure }: DrawPointerEvent): StrokeSample => ({ ...p, pressure: pressure > 0 ? pressure : USUAL_PRESSURE })

/** As wide as the brush, so that one sees what it will cover. */
export function BrushRing({ k, state: { brush, cursorPt } }: { state: DrawStudioState; k: number }) {
  if (!cursorPt) return null
  const { x, y } = cursorPt
  const radius = Math.max(2 * k, brush.size / 2)
  return (
    <g data-testid="draw-brush-ring" fill="none" strokeWidth={k} pointerEvents="none">
      <circle cx={x} cy={y} r={radius + k} stroke="#ffffff" opacity={0.7} />
      <circle cx={x} cy={y} r={radius} stroke={ACCENT} />
    </g>
  )
}

export function makePaintTool({ erase, id, ...words }: PaintToolWords): DrawTool {
  return {
    id,
    ...words,
    group: 4,
    cursor: 'crosshair',
    paint: true,
    onPointerDown(editor, event) {
      const layerId = paintTarget(editor, event.p, erase ? 'erase' : 'paint')
      if (!layerId) return
      const last = sampleOf(event)
      editor.raster.beginStroke(last, editor.get().brush, layerId)
      if (erase) editor.raster.showErased(layerId, last, last, editor.get().brush)
      editor.set({ scratchVisible: true, gesture: { toolId: id, data: { layerId, last, erase } satisfies PaintData } })
    },
    onPointerMove(editor, event) {
      const { brush, gesture } = editor.get()
      const data = gesture?.data as PaintData
      const next = sampleOf(event)
      editor.raster.strokeTo(data.last, next, brush)
      if (erase) editor.raster.showErased(data.layerId, data.last, next, brush)
      editor.set({ gesture: { toolId: id, data: { ...data, last: next } } })
    },
    onPointerUp(editor) {
      const { layerId } = gestureData<PaintData>(editor.get())
      if (editor.raster.endStroke(layerId, editor.get().brush, erase)) void editor.commitRaster(layerId)
      editor.set({ scratchVisible: false })
    },
  }
}
