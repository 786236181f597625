// Objects of a drawing on the clipboard.
import { normalizeDrawDoc } from '../draw/doc/normalise.ts'
import type { DrawNode } from '../draw/doc/types.ts'
import { Reach } from '../draw/geometry/boxes.ts'
import { factsOf } from '../draw/geometry/facts.ts'
import { moveDrawObject } from '../draw/ops/transform.ts'
import { isObject, parseJson } from '../records/common.ts'
import type { SnippetBody } from '../records/snippet.ts'

export const DRAWING_KIND = 'ombrix-draw'
export const DRAWING_VERSION = 1

const NEWER = 'This was copied from a newer OmbrixDraw, which this version cannot read. Update OmbrixDraw to paste it here.'

export type DrawingRead = { body: Extract<SnippetBody, { kind: 'draw' }>; lossy: string[] } | { refused: string }

export function readDrawingClipboardBody(text: string): DrawingRead | null {
  const payload = parseJson(text)
  if (!isObject(payload) || payload.kind !== DRAWING_KIND || !Array.isArray(payload.nodes)) return null
  if (payload.version !== DRAWING_VERSION) return { refused: NEWER }
  const layers = [{ id: 'clipboard', kind: 'vector', name: 'Clipboard', objects: payload.nodes }]
  const doc = normalizeDrawDoc({ schemaVersion: 2, artboards: [{}], layers, assets: payload.assets, swatches: payload.swatches })
  const [layer] = doc.layers
  const all: readonly DrawNode[] = layer?.kind === 'vector' ? layer.objects : []
  const objects = all.filter(({ type }) => type !== 'opaque')
  if (!objects.length) return null
  const reach = new Reach()
  for (const object of objects) {
    const box = factsOf(object).bounds
    if (box) reach.addBox(box)
  }
  const { x = 0, y = 0 } = reach.box ?? {}
  const left = all.length - objects.length
  return {
    body: {
      kind: 'draw',
      objects: objects.map((object) => moveDrawObject(object, -x, -y)),
      assets: { ...doc.assets },
      swatches: [...doc.swatches],
    },
    lossy: left ? [`${left} object${left === 1 ? '' : 's'} made in a newer OmbrixDraw ${left === 1 ? 'was' : 'were'} left out.`] : [],
  }
}
