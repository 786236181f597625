// Shapes that become one: united, cut out of each other, overlapped, or with their common parts left out.
import { type BooleanPathOp, booleanTolerance, combineAllPaths } from '../boolean/combinePaths.ts'
import { drawId } from '../doc/ids.ts'
import type { DrawDocV2, DrawPathObject } from '../doc/types.ts'
import { IDENTITY } from '../geometry/matrix.ts'
import { broughtInto } from './groups.ts'
import { addObjectToLayer } from './layers.ts'
import { isClipMaskPlace, pickedPlaces } from './selection.ts'
import { type DrawObjectPlace, removeDrawObjects } from './tree.ts'

export type { BooleanPathOp }

/** Paths. The mask of a group belongs to it. */
export const isCombinable = (place: DrawObjectPlace): boolean => place.node.type === 'path' && !isClipMaskPlace(place)

/** The lowest one gives the look and the layer. Without an id nothing is left of them, or nothing was to be combined. */
export function combineDrawShapes(
  doc: DrawDocV2,
  ids: Iterable<string>,
  operation: BooleanPathOp,
): { doc: DrawDocV2; newId: string | null } {
  const places = pickedPlaces(doc, ids).filter(isCombinable)
  const [bottom] = places
  const shapes = places.map((place) => broughtInto(place, IDENTITY)).filter((node): node is DrawPathObject => node?.type === 'path')
  const [base] = shapes
  if (!bottom || !base || shapes.length < 2) return { doc, newId: null }
  const paths = shapes.map((shape) => shape.path)
  const path = combineAllPaths(paths, operation, booleanTolerance(paths))
  const isEmpty = !path.subpaths.length
  // Shapes that do not meet have no common part: deleting them all is never what was meant.
  if (isEmpty && operation !== 'subtract') return { doc, newId: null }
  const without = removeDrawObjects(doc, new Set(places.map(({ node }) => node.id)))
  if (isEmpty) return { doc: without, newId: null }
  const { cornerRadius: _, innerRatio: __, sides: ___, ...look } = base
  const made: DrawPathObject = { ...look, id: drawId('obj'), path, shapeKind: 'path' }
  return { doc: addObjectToLayer(without, made, bottom.layerId), newId: made.id }
}
