// Loose objects, as they are copied, as a picture of their own.
import { normalizeDrawDoc } from '../doc/normalise.ts'
import { grownBox, Reach } from '../geometry/boxes.ts'
import { factsOf } from '../geometry/facts.ts'
import { drawBoxToSvg } from './svg.ts'

interface DrawnObjects {
  objects: unknown
  assets?: unknown
  swatches?: unknown
}

/** Nothing when they show nothing. */
export function drawToSvg({ assets, objects, swatches }: DrawnObjects): { svg: string; width: number; height: number } | null {
  const doc = normalizeDrawDoc({ schemaVersion: 2, artboards: [{}], layers: [{ objects }], assets, swatches })
  const reach = new Reach()
  for (const layer of doc.layers)
    for (const object of layer.kind === 'vector' ? layer.objects : []) {
      const box = object.type === 'widget' ? undefined : factsOf(object).reach
      if (box) reach.addBox(box)
    }
  if (!reach.box) return null
  const { x, y, w, h } = grownBox(reach.box, 1)
  const box = { x: Math.floor(x), y: Math.floor(y), w: Math.ceil(w) + 1, h: Math.ceil(h) + 1 }
  return { svg: drawBoxToSvg(doc, box), width: box.w, height: box.h }
}
