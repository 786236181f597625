// Editing single anchors of the paths of a drawing. What the pointer says comes in the space of the page; a path keeps its anchors in the
// space of the group around it.
import { drawId } from '../doc/ids.ts'
import type { DrawAnchor, DrawDocV2, DrawMatrix, DrawPathObject, DrawPoint, DrawSubpath } from '../doc/types.ts'
import { nodesEndingAt, type PathEnd, reverseNodes, toCornerAnchor, toSmoothAnchor, translateAnchor } from '../geometry/anchors.ts'
import { distance } from '../geometry/cubic.ts'
import { IDENTITY, invertMatrix, isIdentityMatrix, mapPoint, multiplyMatrix, strokeScale } from '../geometry/matrix.ts'
import { transformPathNodes } from '../geometry/path.ts'
import {
  cornerRoundInfo,
  deleteAnchorsBreaking,
  insertAnchorAt,
  joinOpenSubpaths,
  removeAnchorsKeepShape,
  roundSubpathCorners,
  splitSubpathAtParams,
} from '../geometry/subpaths.ts'
import { eraseUnderTrail, smoothUnderTrail } from '../geometry/trail.ts'
import { changeObjects } from './objects.ts'
import { pickedPlaces } from './selection.ts'
import { findDrawObject, parentsMatrix, removeDrawObjects, replaceDrawObject } from './tree.ts'

export interface AnchorRef {
  id: string
  /** Subpath, then anchor. */
  si: number
  ni: number
}
export interface PathEndRef {
  id: string
  si: number
  end: PathEnd
}
export interface CutPoint {
  si: number
  seg: number
  t: number
}
/** The same list where nothing changes. */
type SubpathChange = (subpaths: readonly DrawSubpath[]) => readonly DrawSubpath[]

export function findPathObject(doc: DrawDocV2, id: string): DrawPathObject | undefined {
  const node = findDrawObject(doc, id)?.node
  return node?.type === 'path' ? node : undefined
}
/** From an object's own space into that of the page. */
export const objectWorldMatrix = (doc: DrawDocV2, id: string): DrawMatrix => parentsMatrix(findDrawObject(doc, id)?.parents ?? [])
const backMatrix = (doc: DrawDocV2, id: string): DrawMatrix => invertMatrix(objectWorldMatrix(doc, id)) ?? IDENTITY
export const toObjectSpace = (doc: DrawDocV2, id: string, point: DrawPoint): DrawPoint => mapPoint(backMatrix(doc, id), point)

/** A path whose anchors were moved by hand is no longer the rectangle or star it was drawn as: nothing may build it anew from its box. */
export function withSubpaths(object: DrawPathObject, subpaths: readonly DrawSubpath[]): DrawPathObject {
  const path = { ...object.path, subpaths }
  const isFree = object.shapeKind === undefined || ['pen', 'pencil', 'path'].includes(object.shapeKind)
  if (isFree) return { ...object, path }
  const { cornerRadius: _, sides: __, innerRatio: ___, ...plain } = object
  return { ...plain, path, shapeKind: 'path' }
}
export const updatePathSubpaths = (doc: DrawDocV2, id: string, change: SubpathChange): DrawDocV2 =>
  changeObjects(doc, new Set([id]), (object) => {
    if (object.type !== 'path') return object
    const subpaths = change(object.path.subpaths)
    return subpaths === object.path.subpaths ? object : withSubpaths(object, subpaths)
  })
const replaceSubpath = (doc: DrawDocV2, { id, si }: { id: string; si: number }, subpath: DrawSubpath): DrawDocV2 =>
  updatePathSubpaths(doc, id, (subpaths) => subpaths.with(si, subpath))

type ByPath = Map<string, Map<number, number[]>>
/** Object, subpath, anchors: only those that are there. */
export function groupAnchorRefs(doc: DrawDocV2, refs: readonly AnchorRef[]): ByPath {
  const all: ByPath = new Map()
  const objects = new Map<string, DrawPathObject | undefined>()
  for (const { id, ni, si } of refs) {
    if (!objects.has(id)) objects.set(id, findPathObject(doc, id))
    if (!objects.get(id)?.path.subpaths[si]?.nodes[ni]) continue
    const own = all.get(id) ?? new Map<number, number[]>()
    all.set(id, own.set(si, [...(own.get(si) ?? []), ni]))
  }
  return all
}
function changeNamed(doc: DrawDocV2, refs: readonly AnchorRef[], change: (subpath: DrawSubpath, at: number, id: string) => DrawAnchor) {
  let next = doc
  for (const [id, own] of groupAnchorRefs(doc, refs))
    next = updatePathSubpaths(next, id, (subpaths) => {
      const made = subpaths.map((subpath, si) => {
        const chosen = new Set(own.get(si))
        if (!chosen.size) return subpath
        const nodes = subpath.nodes.map((anchor, at) => (chosen.has(at) ? change(subpath, at, id) : anchor))
        return nodes.every((anchor, at) => isSameAnchor(anchor, subpath.nodes[at] as DrawAnchor)) ? subpath : { ...subpath, nodes }
      })
      return made.every((subpath, si) => subpath === subpaths[si]) ? subpaths : made
    })
  return next
}
const isSameAnchor = (a: DrawAnchor, b: DrawAnchor): boolean =>
  a === b || (['x', 'y', 'inX', 'inY', 'outX', 'outY'] as const).every((field) => a[field] === b[field])

export function anchorPosition(doc: DrawDocV2, { id, ni, si }: AnchorRef): DrawPoint | undefined {
  const anchor = findPathObject(doc, id)?.path.subpaths[si]?.nodes[ni]
  return anchor && mapPoint(objectWorldMatrix(doc, id), anchor)
}
/** By a way on the page. */
export function moveAnchorsBy(doc: DrawDocV2, refs: readonly AnchorRef[], dx: number, dy: number): DrawDocV2 {
  const ways = new Map<string, DrawPoint>()
  const wayOf = (id: string): DrawPoint => {
    const known = ways.get(id)
    if (known) return known
    const [a, b, c, d] = backMatrix(doc, id)
    const way = { x: a * dx + c * dy, y: b * dx + d * dy }
    ways.set(id, way)
    return way
  }
  return changeNamed(doc, refs, ({ nodes }, at, id) => translateAnchor(nodes[at] as DrawAnchor, wayOf(id).x, wayOf(id).y))
}
export const changeAnchor = (doc: DrawDocV2, ref: AnchorRef, change: (anchor: DrawAnchor) => DrawAnchor): DrawDocV2 =>
  changeNamed(doc, [ref], ({ nodes }, at) => change(nodes[at] as DrawAnchor))
export const convertDrawAnchors = (doc: DrawDocV2, refs: readonly AnchorRef[], kind: 'corner' | 'smooth'): DrawDocV2 =>
  changeNamed(doc, refs, kind === 'corner' ? toCornerAnchor : toSmoothAnchor)

export function insertDrawAnchor(doc: DrawDocV2, { id, seg, si, t }: CutPoint & { id: string }): { doc: DrawDocV2; ref?: AnchorRef } {
  const subpath = findPathObject(doc, id)?.path.subpaths[si]
  if (!subpath) return { doc }
  const { ni, sp } = insertAnchorAt(subpath, seg, t)
  return sp === subpath ? { doc } : { doc: replaceSubpath(doc, { id, si }, sp), ref: { id, si, ni } }
}
/** The path keeps its shape as well as it can; what is left without two anchors goes. */
export function deleteDrawAnchors(doc: DrawDocV2, refs: readonly AnchorRef[]): DrawDocV2 {
  let next = doc
  const gone = new Set<string>()
  for (const [id, own] of groupAnchorRefs(doc, refs)) {
    next = updatePathSubpaths(next, id, (subpaths) =>
      subpaths.flatMap((subpath, si) => {
        const indices = own.get(si)
        return indices ? (removeAnchorsKeepShape(subpath, indices) ?? []) : subpath
      }),
    )
    if (!findPathObject(next, id)?.path.subpaths.length) gone.add(id)
  }
  return gone.size ? removeDrawObjects(next, gone) : next
}

/** The paths break where the anchors were. */
export function breakAtAnchors(doc: DrawDocV2, refs: readonly AnchorRef[]): { doc: DrawDocV2; ids: string[] } {
  let next = doc
  const ids: string[] = []
  for (const [id, own] of groupAnchorRefs(doc, refs)) {
    const object = findPathObject(doc, id) as DrawPathObject
    const { subpaths } = object.path
    const pieces = subpaths.flatMap((subpath, si) => deleteAnchorsBreaking(subpath, own.get(si) ?? []))
    const replaced = replacePathPieces(next, object, pieces, subpaths.length > 1)
    next = replaced.doc
    ids.push(...replaced.ids)
  }
  return { doc: next, ids }
}

/** Pieces of one line become objects of their own; those of a path with holes stay together, or the holes would fill. */
export function replacePathPieces(
  doc: DrawDocV2,
  object: DrawPathObject,
  pieces: readonly DrawSubpath[],
  hadSeveral: boolean,
): { doc: DrawDocV2; ids: string[] } {
  if (!pieces.length) return { doc: removeDrawObjects(doc, new Set([object.id])), ids: [] }
  const lists = hadSeveral ? [pieces] : pieces.map((piece) => [piece])
  const objects = lists.map((subpaths, at) => ({ ...withSubpaths(object, subpaths), id: at ? drawId('obj') : object.id }))
  return { doc: replaceDrawObject(doc, object.id, objects), ids: objects.map(({ id }) => id) }
}
export function splitPathAtPoints(doc: DrawDocV2, id: string, cuts: readonly CutPoint[]): { doc: DrawDocV2; ids: string[] } {
  const object = findPathObject(doc, id)
  if (!object || !cuts.length) return { doc, ids: [] }
  const { subpaths } = object.path
  const pieces = subpaths.map((subpath, si) => {
    const own = cuts.filter((cut) => cut.si === si)
    return own.length ? splitSubpathAtParams(subpath, own) : [subpath]
  })
  if (pieces.every((list, si) => list.length === 1 && list[0] === subpaths[si])) return { doc, ids: [] }
  const isWhole = pieces.every((list, si) => list.length === 1 && list[0]?.closed === subpaths[si]?.closed)
  return isWhole ? { doc, ids: [] } : replacePathPieces(doc, object, pieces.flat(), subpaths.length > 1)
}

export function openPathEnds(doc: DrawDocV2, ids: readonly string[]): PathEndRef[] {
  return ids.flatMap((id) =>
    (findPathObject(doc, id)?.path.subpaths ?? []).flatMap(({ closed, nodes }, si): PathEndRef[] =>
      closed || !nodes.length
        ? []
        : [
            { id, si, end: 'start' },
            { id, si, end: 'end' },
          ],
    ),
  )
}
const openSubpath = (doc: DrawDocV2, { id, si }: PathEndRef): DrawSubpath | undefined => {
  const subpath = findPathObject(doc, id)?.path.subpaths[si]
  return subpath?.closed ? undefined : subpath
}
export function pathEndPosition(doc: DrawDocV2, { end, id, si }: PathEndRef): DrawPoint | undefined {
  const count = findPathObject(doc, id)?.path.subpaths[si]?.nodes.length ?? 0
  return anchorPosition(doc, { id, si, ni: end === 'end' ? count - 1 : 0 })
}

/** The joined path is the first one, with its look. */
export function joinPathEnds(
  doc: DrawDocV2,
  a: PathEndRef,
  b: PathEndRef,
  average = false,
): { doc: DrawDocV2; id: string; si: number } | undefined {
  const first = openSubpath(doc, a)
  const second = openSubpath(doc, b)
  if (!first || !second) return undefined
  const { id, si } = a
  if (id === b.id && si === b.si) {
    if (a.end === b.end || first.nodes.length < 2) return undefined
    return { doc: replaceSubpath(doc, a, joinOpenSubpaths({ subpath: first, end: 'end' }, undefined, average)), id, si }
  }
  const between = multiplyMatrix(backMatrix(doc, id), objectWorldMatrix(doc, b.id))
  const brought = isIdentityMatrix(between) ? second : (transformPathNodes({ subpaths: [second] }, between).subpaths[0] as DrawSubpath)
  const joined = joinOpenSubpaths({ subpath: first, end: a.end }, { subpath: brought, end: b.end }, average)
  if (id === b.id) {
    const next = updatePathSubpaths(doc, id, (subpaths) => subpaths.with(si, joined).toSpliced(b.si, 1))
    return { doc: next, id, si: b.si < si ? si - 1 : si }
  }
  let next = replaceSubpath(doc, a, joined)
  const isEmpty = findPathObject(doc, b.id)?.path.subpaths.length === 1
  if (isEmpty) next = removeDrawObjects(next, new Set([b.id]))
  else next = updatePathSubpaths(next, b.id, (subpaths) => subpaths.toSpliced(b.si, 1))
  return { doc: next, id, si }
}

const MOST_JOINS = 500
const subpathCount = (ends: readonly PathEndRef[]): number => new Set(ends.map(({ id, si }) => `${si} ${id}`)).size
function nearestPair(doc: DrawDocV2, ends: readonly PathEndRef[]): [PathEndRef, PathEndRef] | undefined {
  const places = ends.map((end) => pathEndPosition(doc, end) as DrawPoint)
  let best: [PathEndRef, PathEndRef] | undefined
  let least = Infinity
  ends.forEach((a, i) => {
    for (let j = i + 1; j < ends.length; j++) {
      const b = ends[j] as PathEndRef
      const away = distance(places[i] as DrawPoint, places[j] as DrawPoint)
      if (away >= least || (a.id === b.id && a.si === b.si)) continue
      least = away
      best = [a, b]
    }
  })
  return best
}
/** The nearest ends first, until one path is left. A single open path is closed. */
export function joinSelectedPathEnds(doc: DrawDocV2, ids: readonly string[], average = false): { doc: DrawDocV2; id: string } | undefined {
  const start = openPathEnds(doc, ids)
  const [a, b] = start
  if (!a || !b) return undefined
  if (subpathCount(start) === 1) return joinPathEnds(doc, a, b, average)
  let made: { doc: DrawDocV2; id: string } | undefined
  for (let joins = 0; joins < MOST_JOINS; joins++) {
    const now: DrawDocV2 = made?.doc ?? doc
    const ends = openPathEnds(now, ids)
    const pair = subpathCount(ends) > 1 ? nearestPair(now, ends) : undefined
    const next = pair && joinPathEnds(now, pair[0], pair[1], average)
    if (!next) break
    made = next
  }
  return made
}

export type AnchorEdge = 'left' | 'right' | 'hcenter' | 'top' | 'bottom' | 'vcenter'
export function alignDrawAnchors(doc: DrawDocV2, refs: readonly AnchorRef[], edge: AnchorEdge): DrawDocV2 {
  const places = refs.flatMap((ref) => {
    const at = anchorPosition(doc, ref)
    return at ? [{ ref, at }] : []
  })
  if (places.length < 2) return doc
  const axis = edge === 'left' || edge === 'right' || edge === 'hcenter' ? 'x' : 'y'
  const values = places.map(({ at }) => at[axis])
  const least = Math.min(...values)
  const most = Math.max(...values)
  let target = (least + most) / 2
  if (edge === 'left' || edge === 'top') target = least
  if (edge === 'right' || edge === 'bottom') target = most
  return places.reduce((next, { at, ref }) => {
    const way = target - at[axis]
    return moveAnchorsBy(next, [ref], axis === 'x' ? way : 0, axis === 'y' ? way : 0)
  }, doc)
}

/** The very same drawing when no named anchor is a sharp corner. A rounded one is two anchors afterwards. */
export function roundDrawCorners(doc: DrawDocV2, refs: readonly AnchorRef[], radius: number): { doc: DrawDocV2; refs: AnchorRef[] } {
  let next = doc
  const made: AnchorRef[] = []
  for (const [id, own] of groupAnchorRefs(doc, refs)) {
    const back = strokeScale(backMatrix(doc, id))
    const { subpaths } = (findPathObject(doc, id) as DrawPathObject).path
    const changed = new Map<number, DrawSubpath>()
    for (const [si, indices] of own) {
      const subpath = subpaths[si] as DrawSubpath
      const rounded = roundSubpathCorners(subpath, indices, radius * back)
      const isNew = rounded !== subpath && rounded.nodes.length > subpath.nodes.length
      if (isNew) changed.set(si, rounded)
      let shift = 0
      for (const ni of [...new Set(indices)].sort((x, y) => x - y)) {
        made.push({ id, si, ni: ni + shift })
        if (!isNew || !cornerRoundInfo(subpath, ni)) continue
        shift++
        made.push({ id, si, ni: ni + shift })
      }
    }
    if (changed.size) next = updatePathSubpaths(next, id, (list) => list.map((subpath, si) => changed.get(si) ?? subpath))
  }
  return { doc: next, refs: made }
}

const trailIn = (doc: DrawDocV2, id: string, points: readonly DrawPoint[]) => {
  const back = backMatrix(doc, id)
  return { trail: isIdentityMatrix(back) ? points : points.map((point) => mapPoint(back, point)), scale: strokeScale(back) }
}
/** Takes away what lies under the points; what is left stands as open lines. */
export function cutPathsAtPoints(
  doc: DrawDocV2,
  selection: readonly string[],
  points: readonly DrawPoint[],
  tolerance: number,
): { doc: DrawDocV2; ids: string[] } {
  let next = doc
  const ids: string[] = []
  for (const { node } of pickedPlaces(doc, selection)) {
    if (node.type !== 'path') continue
    const { scale, trail } = trailIn(doc, node.id, points)
    const { subpaths } = node.path
    const pieces = subpaths.map((subpath) => eraseUnderTrail(subpath, trail, tolerance * scale))
    if (pieces.every((list, si) => list.length === 1 && list[0] === subpaths[si])) {
      ids.push(node.id)
      continue
    }
    const replaced = replacePathPieces(next, node, pieces.flat(), subpaths.length > 1)
    next = replaced.doc
    ids.push(...replaced.ids)
  }
  return { doc: next, ids }
}
export function smoothBrushPaths(
  doc: DrawDocV2,
  selection: readonly string[],
  points: readonly DrawPoint[],
  { fidelity, radius }: { radius: number; fidelity: number },
): DrawDocV2 {
  const part = Math.max(0, Math.min(100, fidelity)) / 100
  const strength = { tolerance: 0.5 + 6 * part, passes: Math.round(1 + 6 * part) }
  let next = doc
  for (const { node } of pickedPlaces(doc, selection)) {
    if (node.type !== 'path') continue
    const { scale, trail } = trailIn(doc, node.id, points)
    next = updatePathSubpaths(next, node.id, (subpaths) => {
      const made = subpaths.map((subpath) => smoothUnderTrail(subpath, trail, radius * scale, strength))
      return made.every((subpath, si) => subpath === subpaths[si]) ? subpaths : made
    })
  }
  return next
}

/** The first of the new anchors takes the place of the end, with the handles that the end shall have. */
export function extendOpenPath(doc: DrawDocV2, end: PathEndRef, added: readonly DrawAnchor[], close: boolean): DrawDocV2 {
  const subpath = openSubpath(doc, end)
  if (!subpath || !added.length) return doc
  const own = transformPathNodes({ subpaths: [{ closed: false, nodes: added }] }, backMatrix(doc, end.id)).subpaths[0] as DrawSubpath
  const nodes = [...nodesEndingAt(subpath, end.end).slice(0, -1), ...own.nodes]
  const longer = { closed: false, nodes }
  return replaceSubpath(doc, end, close ? joinOpenSubpaths({ subpath: longer, end: 'end' }, undefined) : longer)
}
/** An end as the pen goes on from it: on the page, and with the path arriving at it. */
export function endAnchorOnPage(doc: DrawDocV2, { end, id, si }: PathEndRef): DrawAnchor | undefined {
  const subpath = findPathObject(doc, id)?.path.subpaths[si]
  if (!subpath || subpath.closed) return undefined
  const anchor = end === 'end' ? subpath.nodes.at(-1) : reverseNodes(subpath.nodes).at(-1)
  if (!anchor) return undefined
  const [moved] = transformPathNodes({ subpaths: [{ closed: false, nodes: [anchor] }] }, objectWorldMatrix(doc, id)).subpaths
  return moved?.nodes[0]
}
