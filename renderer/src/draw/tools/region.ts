// What a frame that was drawn around things catches.
import type { DrawBox, DrawNode } from '../../../../shared/draw/doc/types.ts'
import { boxesTouch, boxHolds, isInBox, mapBox } from '../../../../shared/draw/geometry/boxes.ts'
import { factsOf } from '../../../../shared/draw/geometry/facts.ts'
import { isIdentityMatrix } from '../../../../shared/draw/geometry/matrix.ts'
import { objectsNear } from '../../../../shared/draw/geometry/reaches.ts'
import { isolationPath, type Looked } from '../../../../shared/draw/ops/hits.ts'
import { isSelectable } from '../../../../shared/draw/ops/selection.ts'
import { parentsMatrix, walkDrawObjects } from '../../../../shared/draw/ops/tree.ts'

const hasAnchorIn = (object: DrawNode, box: DrawBox): boolean =>
  object.type === 'path' && object.path.subpaths.some(({ nodes }) => nodes.some((node) => isInBox(box, node)))

/** Groups as a whole, at the level that is worked at. */
export function objectsInBox(state: Looked, box: DrawBox): string[] {
  const path = isolationPath(state)
  const group = path.at(-1)
  const around = parentsMatrix(path)
  const isPlain = isIdentityMatrix(around)
  const lists: (readonly DrawNode[])[] = group
    ? [group.children]
    : state.doc.layers.flatMap((layer) => (layer.kind === 'vector' && layer.visible && !layer.locked ? [layer.objects] : []))
  const touches = (own: DrawBox | undefined) => own !== undefined && boxesTouch(isPlain ? own : mapBox(around, own), box)
  // The exact box takes forty times as long, so it is asked only of what comes near and is not plainly inside, with an anchor at least.
  const isCaught = (object: DrawNode): boolean => {
    const facts = factsOf(object)
    if (!isSelectable(object) || !touches(facts.reach)) return false
    if (isPlain && facts.reach !== undefined && boxHolds(box, facts.reach)) return true
    return (isPlain && hasAnchorIn(object, box)) || touches(facts.bounds)
  }
  return lists.flatMap((objects) => {
    const near = isPlain ? [...objectsNear(objects, box)].reverse().map((at) => objects[at] as DrawNode) : objects
    return near.filter(isCaught).map(({ id }) => id)
  })
}

/** Single objects inside their groups, for tools that work on those. `holds` looks at an object's box on the page. */
export function leafObjectsInRegion(state: Looked, holds: (box: DrawBox) => boolean): string[] {
  const inside = isolationPath(state).at(-1)
  const layers = new Set(state.doc.layers.filter((layer) => layer.visible && !layer.locked).map(({ id }) => id))
  return walkDrawObjects(state.doc)
    .filter(({ layerId, node, parents }) => {
      if (node.type === 'group' || !isSelectable(node) || !layers.has(layerId) || !parents.every(isSelectable)) return false
      if (inside && !parents.includes(inside)) return false
      const { bounds } = factsOf(node)
      return bounds !== undefined && holds(parents.length ? mapBox(parentsMatrix(parents), bounds) : bounds)
    })
    .map(({ node }) => node.id)
}
