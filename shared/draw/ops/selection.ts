// Which objects can be picked and changed, and the boxes around them on the page.
import type { DrawBox, DrawDocV2, DrawNode } from '../doc/types.ts'
import { mapBox, Reach } from '../geometry/boxes.ts'
import { clipShapeOf } from '../geometry/clip.ts'
import { factsOf } from '../geometry/facts.ts'
import { type DrawObjectPlace, findDrawObjects, parentsMatrix } from './tree.ts'

export const isSelectable = (object: DrawNode): boolean => object.type !== 'opaque' && !object.locked && !object.hidden

function isEditablePlace(doc: DrawDocV2, { layerId, node, parents }: DrawObjectPlace): boolean {
  const layer = doc.layers.find(({ id }) => id === layerId)
  return !!layer?.visible && !layer.locked && isSelectable(node) && parents.every(isSelectable)
}

/** Bottom first. What lies in a chosen group goes with the group. */
export function pickedPlaces(doc: DrawDocV2, ids: Iterable<string>): DrawObjectPlace[] {
  const chosen = new Set(ids)
  return findDrawObjects(doc, chosen).filter((place) => isEditablePlace(doc, place) && !place.parents.some(({ id }) => chosen.has(id)))
}
/** What commands may change of a selection. */
export const editableSelection = (doc: DrawDocV2, ids: Iterable<string>): string[] => pickedPlaces(doc, ids).map(({ node }) => node.id)

/** The mask of the group around it. */
export function isClipMaskPlace({ node, parents }: DrawObjectPlace): boolean {
  const group = parents.at(-1)
  return group !== undefined && clipShapeOf(group) === node
}

export function placeBounds({ node, parents }: DrawObjectPlace): DrawBox | undefined {
  const { bounds } = factsOf(node)
  return bounds && (parents.length ? mapBox(parentsMatrix(parents), bounds) : bounds)
}
export function boundsOf(places: readonly DrawObjectPlace[]): DrawBox | undefined {
  const reach = new Reach()
  for (const place of places) {
    const box = placeBounds(place)
    if (box) reach.addBox(box)
  }
  return reach.box
}
export const selectionBounds = (doc: DrawDocV2, ids: Iterable<string>): DrawBox | undefined => boundsOf(findDrawObjects(doc, ids))
