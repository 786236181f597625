// What stands in for a large drawing until that is made, over the part of the frame that is in view.
import type { DrawBox, DrawDocV2, DrawPoint } from '../../../../shared/draw/doc/types.ts'
import { sketchDrawing } from './sketch.ts'

/** With fewer objects the drawing is there as soon as its likeness. */
const LEAST_SKETCHED = 1000

export const countObjects = ({ layers }: DrawDocV2): number =>
  layers.reduce((sum, layer) => sum + (layer.kind === 'vector' ? layer.objects.length : 0), 0)

/** Null where the drawing itself is there as soon, or nobody would see it. */
export function likenessOf(
  doc: DrawDocV2,
  { x, y, zoom }: DrawPoint & { zoom: number },
  frame: DrawBox,
  host: Element,
): HTMLCanvasElement | null {
  const { clientWidth, clientHeight } = host
  if (countObjects(doc) < LEAST_SKETCHED || !clientWidth) return null
  const seen = { x: -x / zoom, y: -y / zoom, w: clientWidth / zoom, h: clientHeight / zoom }
  const canvas = sketchDrawing(doc, seen, { width: clientWidth / 2, height: clientHeight / 2 })
  const part = (length: number, whole: number) => `${(100 * length) / whole}%`
  const { x: left, y: top, w, h } = frame
  const size = { left: part(seen.x - left, w), top: part(seen.y - top, h), width: part(seen.w, w), height: part(seen.h, h) }
  Object.assign(canvas.style, { position: 'absolute', ...size })
  return canvas
}
