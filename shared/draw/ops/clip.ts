// Making masks and compound paths, and taking them apart again.
import { drawId } from '../doc/ids.ts'
import type { DrawDocV2, DrawNode, DrawPath, DrawPathObject, DrawSubpath } from '../doc/types.ts'
import { reverseNodes } from '../geometry/anchors.ts'
import { canClip } from '../geometry/clip.ts'
import { broughtInto, groupDrawObjects } from './groups.ts'
import { isClipMaskPlace, pickedPlaces } from './selection.ts'
import {
  type DrawObjectPlace,
  findDrawObjects,
  mapDrawObjects,
  parentsMatrix,
  placeContainer,
  removeDrawObjects,
  replaceDrawObject,
  updateContainerObjects,
  walkDrawObjects,
} from './tree.ts'

export type ClipBlocker = 'nothing' | 'clip-path-picked' | 'one-object' | 'top-not-a-shape'

export function clipMakeBlocker(doc: DrawDocV2, selection: Iterable<string>): ClipBlocker | null {
  const places = pickedPlaces(doc, selection)
  const top = places.at(-1)?.node
  if (!top) return 'nothing'
  if (places.some(isClipMaskPlace)) return 'clip-path-picked'
  let mask: DrawNode | undefined = top
  if (places.length === 1) {
    if (top.type !== 'group' || top.clip || top.children.length < 2) return 'one-object'
    mask = top.children.at(-1)
  }
  return mask && canClip(mask) ? null : 'top-not-a-shape'
}

export function makeClippingMask(doc: DrawDocV2, selection: Iterable<string>): { doc: DrawDocV2; groupId: string | null } {
  const ids = [...selection]
  if (clipMakeBlocker(doc, ids)) return { doc, groupId: null }
  const places = pickedPlaces(doc, ids)
  const [only] = places
  if (places.length > 1 || only?.node.type !== 'group') return groupDrawObjects(doc, places, { clip: true })
  const group = only.node
  return { doc: mapDrawObjects(doc, new Set([group.id]), () => ({ ...group, clip: true })), groupId: group.id }
}
export function releaseClippingMasks(doc: DrawDocV2, selection: Iterable<string>): { doc: DrawDocV2; ids: string[] } {
  const ids = pickedPlaces(doc, selection).flatMap(({ node }) => (node.type === 'group' && node.clip ? [node.id] : []))
  const next = mapDrawObjects(doc, new Set(ids), (object) => {
    if (object.type !== 'group') return object
    const { clip: _, ...rest } = object
    return rest
  })
  return { doc: next, ids }
}

interface Candidates {
  top: DrawObjectPlace
  parts: DrawObjectPlace[]
  paths: DrawObjectPlace[]
}
/** Nothing when a group holds anything but paths. */
function pathsWithin(place: DrawObjectPlace): DrawObjectPlace[] | undefined {
  const { node } = place
  if (node.type === 'path') return [place]
  if (node.type !== 'group' || node.clip) return undefined
  const found: DrawObjectPlace[] = []
  for (const [index, child] of node.children.entries()) {
    const inner = pathsWithin({ ...place, node: child, parents: [...place.parents, node], index })
    if (!inner) return undefined
    found.push(...inner)
  }
  return found
}
export function compoundCandidates(doc: DrawDocV2, selection: Iterable<string>): Candidates | undefined {
  const parts = pickedPlaces(doc, selection)
  const top = parts.at(-1)
  if (!top || parts.some(isClipMaskPlace)) return undefined
  const paths: DrawObjectPlace[] = []
  for (const part of parts) {
    const inner = pathsWithin(part)
    if (!inner) return undefined
    paths.push(...inner)
  }
  return { top, parts, paths }
}

/** 1 or -1 by the way round; 0 for what holds no area. */
function winding({ nodes }: DrawSubpath): number {
  let area = 0
  for (let at = 0; at < nodes.length; at++) {
    const a = nodes[at] as { x: number; y: number }
    const b = nodes[(at + 1) % nodes.length] as { x: number; y: number }
    area += a.x * b.y - b.x * a.y
  }
  return Math.sign(area)
}
const referenceOf = ({ subpaths }: DrawPath): DrawSubpath | undefined =>
  subpaths.find(({ closed, nodes }) => closed && nodes.length > 2) ?? subpaths[0]
const reversed = (subpath: DrawSubpath): DrawSubpath => ({ ...subpath, nodes: reverseNodes(subpath.nodes) })

export function makeCompoundPath(doc: DrawDocV2, selection: Iterable<string>): { doc: DrawDocV2; newId: string | null } {
  const candidates = compoundCandidates(doc, selection)
  if (!candidates || candidates.paths.length < 2) return { doc, newId: null }
  const { top, parts, paths } = candidates
  const target = parentsMatrix(top.parents)
  const moved = paths.map((place) => broughtInto(place, target)).filter((node): node is DrawPathObject => node?.type === 'path')
  const [base, ...others] = moved
  const reference = base && referenceOf(base.path)
  if (!base || !reference || moved.length < paths.length) return { doc, newId: null }
  const way = winding(reference)
  const subpaths = [...base.path.subpaths]
  for (const { path } of others) {
    const own = referenceOf(path)
    // What winds against the base is a hole in it.
    const isSameWay = way !== 0 && own !== undefined && winding(own) === way
    subpaths.push(...(isSameWay ? path.subpaths.map(reversed) : path.subpaths))
  }
  const { cornerRadius: _, sides: __, innerRatio: ___, ...look } = base
  const made: DrawPathObject = { ...look, id: drawId('obj'), shapeKind: 'path', path: { subpaths } }
  const ids = new Set(parts.map(({ node }) => node.id))
  const siblings = top.parents.at(-1)?.children
  const list = siblings ?? doc.layers.flatMap((layer) => (layer.kind === 'vector' && layer.id === top.layerId ? layer.objects : []))
  const index = list.slice(0, top.index).filter(({ id }) => !ids.has(id)).length
  const next = updateContainerObjects(removeDrawObjects(doc, ids), placeContainer(top), (objects) => objects.toSpliced(index, 0, made))
  return { doc: next, newId: made.id }
}

export function releaseCompoundPath(doc: DrawDocV2, selection: Iterable<string>): { doc: DrawDocV2; ids: string[] } {
  const ids: string[] = []
  let next = doc
  for (const { node } of findDrawObjects(doc, selection)) {
    if (node.type !== 'path' || node.path.subpaths.length < 2) continue
    const pieces = node.path.subpaths.map((subpath, at): DrawPathObject => {
      return { ...node, id: at ? drawId('obj') : node.id, shapeKind: 'path', path: { subpaths: [subpath] } }
    })
    ids.push(...pieces.map(({ id }) => id))
    next = replaceDrawObject(next, node.id, pieces)
  }
  return { doc: next, ids }
}

export function setDrawFillRule(doc: DrawDocV2, selection: Iterable<string>, rule: 'nonzero' | 'evenodd'): DrawDocV2 {
  const chosen = new Set(selection)
  const isChosen = ({ node, parents }: DrawObjectPlace) => chosen.has(node.id) || parents.some(({ id }) => chosen.has(id))
  const changed = walkDrawObjects(doc).filter(
    (place) => place.node.type === 'path' && isChosen(place) && (place.node.path.fillRule ?? 'nonzero') !== rule,
  )
  return mapDrawObjects(doc, new Set(changed.map(({ node }) => node.id)), (object) => {
    if (object.type !== 'path') return object
    const { subpaths } = object.path
    return { ...object, path: rule === 'evenodd' ? { subpaths, fillRule: rule } : { subpaths } }
  })
}
