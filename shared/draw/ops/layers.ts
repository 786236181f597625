// Objects that come to a drawing, and its layers.
import { vectorLayer } from '../doc/layers.ts'
import type { DrawDocV2, DrawLayer, DrawNode, VectorLayer } from '../doc/types.ts'

const takesObjects = (layer: DrawLayer): layer is VectorLayer => layer.kind === 'vector' && !layer.locked

/** On top of the wanted layer; when that one is locked or painted, of the topmost that takes objects, and without any on a new one. */
export function addObjectToLayer(doc: DrawDocV2, object: DrawNode, wanted = doc.activeLayerId): DrawDocV2 {
  const open = doc.layers.filter(takesObjects)
  const target = open.find(({ id }) => id === wanted) ?? open.at(-1)
  if (!target) {
    const made = vectorLayer(`Layer ${doc.layers.length + 1}`, [object])
    return { ...doc, layers: [...doc.layers, made], activeLayerId: made.id }
  }
  const layers = doc.layers.map((layer) => (layer === target ? { ...target, objects: [...target.objects, object] } : layer))
  return { ...doc, layers, activeLayerId: target.id }
}

export function patchLayer(doc: DrawDocV2, id: string, patch: Partial<DrawLayer>): DrawDocV2 {
  const layer = doc.layers.find((one) => one.id === id)
  const isSame = !layer || Object.entries(patch).every(([key, value]) => (layer as unknown as Record<string, unknown>)[key] === value)
  if (isSame) return doc
  return { ...doc, layers: doc.layers.map((one) => (one === layer ? ({ ...one, ...patch } as DrawLayer) : one)) }
}
