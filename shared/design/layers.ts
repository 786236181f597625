// The layers of a design. One without a list of them has a single layer.
import { BASE_LAYER_ID } from './body.ts'
import { allElements, changeEverywhere } from './changes.ts'
import { designLayers, layerOfElement } from './pages.ts'
import type { DesignBody, DesignElement, DesignLayer } from './types.ts'

function freeName(prefix: string, taken: ReadonlySet<string>, from: number): string {
  let number = from
  while (taken.has(`${prefix}${number}`)) number++
  return `${prefix}${number}`
}

export function addLayer(design: DesignBody): DesignBody {
  const layers = designLayers(design)
  const id = freeName('layer-', new Set(layers.map((layer) => layer.id)), layers.length + 1)
  const name = freeName('Layer ', new Set(layers.map((layer) => layer.name)), layers.length + 1)
  return { ...design, layers: [...layers, { id, name, visible: true, locked: false }] }
}

export const patchLayer = (design: DesignBody, id: string, patch: Partial<Omit<DesignLayer, 'id'>>): DesignBody => ({
  ...design,
  layers: designLayers(design).map((layer) => (layer.id === id ? { ...layer, ...patch } : layer)),
})

function onLayer(element: DesignElement, id: string): DesignElement {
  const { layerId: _, ...rest } = element
  return (id === BASE_LAYER_ID ? rest : { ...rest, layerId: id }) as DesignElement
}

/** What lies on it moves to the base layer, on every page and master. */
export function deleteLayer(design: DesignBody, id: string): DesignBody {
  const layers = designLayers(design)
  if (id === BASE_LAYER_ID || layers.length < 2 || !layers.some((layer) => layer.id === id)) return design
  const moved = changeEverywhere(design, (element) => (layerOfElement(element) === id ? onLayer(element, BASE_LAYER_ID) : element))
  return { ...moved, layers: layers.filter((layer) => layer.id !== id) }
}

export const moveToLayer = (elements: readonly DesignElement[], ids: ReadonlySet<string>, layerId: string): DesignElement[] =>
  elements.map((element) => (ids.has(element.id) ? onLayer(element, layerId) : element))

const layerOf = (design: DesignBody, element: DesignElement) => designLayers(design).find(({ id }) => id === layerOfElement(element))

export const isLocked = (design: DesignBody, element: DesignElement): boolean =>
  element.locked === true || (layerOf(design, element)?.locked ?? false)

/** New things have to be seen and moved, whatever the base layer is like. */
export function onOpenLayer(design: DesignBody, element: DesignElement): DesignElement {
  const isOpen = ({ visible, locked }: DesignLayer) => visible && !locked
  const own = layerOf(design, element)
  if (!own || isOpen(own)) return element
  const open = designLayers(design).findLast(isOpen)
  return open ? onLayer(element, open.id) : element
}

export const countOnLayers = (design: DesignBody): ReadonlyMap<string, number> => {
  const counts = new Map<string, number>()
  for (const element of allElements(design)) counts.set(layerOfElement(element), (counts.get(layerOfElement(element)) ?? 0) + 1)
  return counts
}
