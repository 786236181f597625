// Grouping. Whatever changes its place in the tree keeps its place on the page.
import { drawId } from '../doc/ids.ts'
import type { DrawDocV2, DrawGroup, DrawMatrix, DrawNode } from '../doc/types.ts'
import { invertMatrix, multiplyMatrix } from '../geometry/matrix.ts'
import { transformDrawObject } from './transform.ts'
import {
  type DrawObjectPlace,
  findDrawObject,
  findDrawObjects,
  parentsMatrix,
  placeContainer,
  removeDrawObjects,
  replaceDrawObject,
  updateContainerObjects,
} from './tree.ts'

/** The reader stops at 64 levels: new ones are refused a little earlier. */
export const MOST_GROUP_LEVELS = 60
export function groupDepth(node: DrawNode): number {
  return node.type === 'group' ? 1 + Math.max(0, ...node.children.map(groupDepth)) : 0
}

/** The object as it is written in another place of the tree. Nothing when no way leads there. */
export function broughtInto({ node, parents }: DrawObjectPlace, target: DrawMatrix): DrawNode | undefined {
  const back = invertMatrix(target)
  return back && transformDrawObject(node, multiplyMatrix(back, parentsMatrix(parents)))
}

export function groupDrawObjects(
  doc: DrawDocV2,
  picked: readonly DrawObjectPlace[],
  extra: Partial<DrawGroup> = {},
): { doc: DrawDocV2; groupId: string | null } {
  const places = picked.toSorted((a, b) => a.order - b.order)
  const top = places.at(-1)
  if (!top) return { doc, groupId: null }
  const target = parentsMatrix(top.parents)
  const children = places.map((place) => broughtInto(place, target)).filter((child) => child !== undefined)
  const depth = top.parents.length + 1 + Math.max(...children.map(groupDepth))
  if (children.length < places.length || depth > MOST_GROUP_LEVELS) return { doc, groupId: null }
  const ids = new Set(places.map(({ node }) => node.id))
  const siblings =
    top.parents.at(-1)?.children ??
    doc.layers.flatMap((layer) => (layer.kind === 'vector' && layer.id === top.layerId ? layer.objects : []))
  const index = siblings.slice(0, top.index).filter(({ id }) => !ids.has(id)).length
  const group: DrawGroup = { id: drawId('grp'), type: 'group', children, ...extra }
  const without = removeDrawObjects(doc, ids)
  const next = updateContainerObjects(without, placeContainer(top), (objects) => objects.toSpliced(index, 0, group))
  return { doc: next, groupId: group.id }
}

/** A freed child goes on looking as it did inside its group. */
function freed(child: DrawNode, group: DrawGroup): DrawNode {
  const made = group.transform ? transformDrawObject(child, group.transform) : child
  const { blend, hidden, locked, opacity = 1 } = group
  if (made.type === 'opaque' || (opacity === 1 && !blend && !hidden && !locked)) return made
  return {
    ...made,
    ...(opacity < 1 && { opacity: (made.opacity ?? 1) * opacity }),
    ...(blend && !made.blend && { blend }),
    ...(hidden && { hidden }),
    ...(locked && { locked }),
  }
}

export function ungroupDrawObjects(doc: DrawDocV2, ids: Iterable<string>): { doc: DrawDocV2; ids: string[]; droppedEffects: boolean } {
  const groups = findDrawObjects(doc, ids).filter(({ node }) => node.type === 'group')
  const listed = new Set(groups.map(({ node }) => node.id))
  const children = new Map<string, string[]>()
  let next = doc
  let droppedEffects = false
  // The inner ones first, so that their children already stand in the outer group when that one goes.
  for (const { node } of groups.toSorted((a, b) => b.parents.length - a.parents.length)) {
    const group = findDrawObject(next, node.id)?.node
    if (group?.type !== 'group') continue
    droppedEffects ||= !!group.appearance?.effects.length
    children.set(
      group.id,
      group.children.map(({ id }) => id),
    )
    next = replaceDrawObject(
      next,
      group.id,
      group.children.map((child) => freed(child, group)),
    )
  }
  const outermost = groups.filter(({ parents }) => !parents.some(({ id }) => listed.has(id)))
  return { doc: next, ids: outermost.flatMap(({ node }) => children.get(node.id) ?? []), droppedEffects }
}
