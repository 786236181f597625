// What the pointer finds: in the whole drawing, or inside the group that was entered.
import type { DrawDocV2, DrawGroup, DrawNode, DrawPoint } from '../doc/types.ts'
import { clipShapeOf } from '../geometry/clip.ts'
import { hitDrawNode, intoGroup, pointInClipShape } from '../geometry/hit.ts'
import { invertMatrix, isIdentityMatrix, mapPoint, strokeScale } from '../geometry/matrix.ts'
import { objectsNear } from '../geometry/reaches.ts'
import { isSelectable } from './selection.ts'
import { findDrawObject, parentsMatrix } from './tree.ts'

export interface Looked {
  doc: DrawDocV2
  /** Ids of the groups that were entered, outermost first. */
  isolation: readonly string[]
}

/** The entered groups as far as they still hold each other and can be worked in. */
export function isolationPath({ doc, isolation }: Looked): DrawGroup[] {
  const path: DrawGroup[] = []
  for (const id of isolation) {
    const place = findDrawObject(doc, id)
    const layer = place && doc.layers.find((one) => one.id === place.layerId)
    if (place?.node.type !== 'group' || !layer?.visible || layer.locked) break
    const isNext = place.parents.length === path.length && place.parents.at(-1)?.id === path.at(-1)?.id
    if (!isNext || !isSelectable(place.node) || !place.parents.every(isSelectable)) break
    path.push(place.node)
  }
  return path
}

/** The object, then what of it was hit, down to the innermost. */
export function hitChainInNode(object: DrawNode, point: DrawPoint, tolerance = 0): DrawNode[] | undefined {
  if (object.type !== 'group') return hitDrawNode(object, point, tolerance) ? [object] : undefined
  const inner = intoGroup(object, point, tolerance)
  if (!inner) return undefined
  const mask = clipShapeOf(object)
  if (!mask) {
    const chain = hitChainInList(object.children, inner.point, inner.tolerance)
    return chain && [object, ...chain]
  }
  const chain = pointInClipShape(mask, inner.point) ? hitChainInList(object.children.slice(0, -1), inner.point, inner.tolerance) : undefined
  if (chain) return [object, ...chain]
  return isSelectable(mask) && hitDrawNode(mask, inner.point, inner.tolerance) ? [object, mask] : undefined
}
export function hitChainInList(objects: readonly DrawNode[], point: DrawPoint, tolerance = 0): DrawNode[] | undefined {
  const around = { x: point.x - tolerance, y: point.y - tolerance, w: 2 * tolerance, h: 2 * tolerance }
  for (const at of objectsNear(objects, around)) {
    const object = objects[at] as DrawNode
    if (!isSelectable(object) || !hitDrawNode(object, point, tolerance)) continue
    const chain = hitChainInNode(object, point, tolerance)
    if (chain) return chain
  }
  return undefined
}

export function hitChainAt(state: Looked, point: DrawPoint, tolerance: number): DrawNode[] | undefined {
  const path = isolationPath(state)
  const group = path.at(-1)
  if (group) {
    const matrix = parentsMatrix(path.slice(0, -1))
    const back = isIdentityMatrix(matrix) ? undefined : invertMatrix(matrix)
    if (!back && !isIdentityMatrix(matrix)) return undefined
    const chain = hitChainInNode(group, back ? mapPoint(back, point) : point, tolerance * (back ? strokeScale(back) : 1))
    return chain && chain.length > 1 ? chain.slice(1) : undefined
  }
  for (const layer of state.doc.layers.toReversed()) {
    if (layer.kind !== 'vector' || !layer.visible || layer.locked) continue
    const chain = hitChainInList(layer.objects, point, tolerance)
    if (chain) return chain
  }
  return undefined
}
