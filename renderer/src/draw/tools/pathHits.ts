// What of a path lies under the pointer: a handle, an anchor, or a place on the line between two.
import type { DrawAnchor, DrawMatrix, DrawPathObject, DrawPoint } from '../../../../shared/draw/doc/types.ts'
import { getHandle, type HandleSide } from '../../../../shared/draw/geometry/anchors.ts'
import { mapBox } from '../../../../shared/draw/geometry/boxes.ts'
import { isNothing, plus, unit } from '../../../../shared/draw/geometry/cubic.ts'
import { factsOf } from '../../../../shared/draw/geometry/facts.ts'
import { invertMatrix, isIdentityMatrix, mapPoint, strokeScale } from '../../../../shared/draw/geometry/matrix.ts'
import { nearestPointOnPath } from '../../../../shared/draw/geometry/nearest.ts'
import { cornerRoundInfo } from '../../../../shared/draw/geometry/subpaths.ts'
import { isolationPath } from '../../../../shared/draw/ops/hits.ts'
import { isSelectable, pickedPlaces } from '../../../../shared/draw/ops/selection.ts'
import { parentsMatrix, walkDrawObjects } from '../../../../shared/draw/ops/tree.ts'
import { type AnchorRef, selectedAnchorIndex, showsAnchorHandles } from '../core/anchorSelection.ts'
import type { DrawStudioState } from '../core/state.ts'

const HIT_PIXELS = 6
const WIDGET_PIXELS = 16

export interface HandleHit {
  kind: 'handle'
  ref: AnchorRef
  side: HandleSide
  /** On the page, as everywhere here. */
  at: DrawPoint
}
export interface AnchorHit {
  kind: 'anchor'
  ref: AnchorRef
  at: DrawPoint
}
export interface SegmentHit {
  kind: 'segment'
  id: string
  si: number
  seg: number
  t: number
  at: DrawPoint
}
export type PathHit = HandleHit | AnchorHit | SegmentHit

/** A path that can be edited, and the way from its own space to the page. */
export interface PathPlace {
  object: DrawPathObject
  matrix: DrawMatrix
  isPlain: boolean
}
type Looked = Pick<DrawStudioState, 'doc' | 'isolation'>
interface Known {
  looked: Looked
  paths: readonly PathPlace[]
  /** Left, top, right and bottom of each on the page: a plain list of numbers is gone through in no time. */
  edges: Float64Array
}
let known: Known | undefined

/** The topmost first. Kept for as long as the drawing is the same: the pointer asks with every move. */
export function editablePaths({ doc, isolation }: Looked): readonly PathPlace[] {
  if (known?.looked.doc === doc && known.looked.isolation === isolation) return known.paths
  const inside = isolationPath({ doc, isolation }).at(-1)
  const layers = new Set(doc.layers.filter(({ locked, visible }) => visible && !locked).map(({ id }) => id))
  const paths: PathPlace[] = []
  for (const { layerId, node, parents } of walkDrawObjects(doc)) {
    if (node.type !== 'path' || !layers.has(layerId) || !isSelectable(node) || !parents.every(isSelectable)) continue
    if (inside && !parents.includes(inside)) continue
    const matrix = parentsMatrix(parents)
    paths.push({ object: node, matrix, isPlain: isIdentityMatrix(matrix) })
  }
  paths.reverse()
  const edges = new Float64Array(4 * paths.length)
  paths.forEach(({ isPlain, matrix, object }, at) => {
    const { reach } = factsOf(object)
    const box = reach && !isPlain ? mapBox(matrix, reach) : reach
    edges.set(box ? [box.x, box.y, box.x + box.w, box.y + box.h] : [Infinity, Infinity, -Infinity, -Infinity], 4 * at)
  })
  known = { looked: { doc, isolation }, paths, edges }
  return paths
}
/** Those whose box is no farther from the point. */
function pathsNear(state: Looked, { x, y }: DrawPoint, within: number): PathPlace[] {
  const paths = editablePaths(state)
  const { edges } = known as Known
  const near: PathPlace[] = []
  for (let at = 0; at < paths.length; at++) {
    const first = 4 * at
    if (x < (edges[first] as number) - within || y < (edges[first + 1] as number) - within) continue
    if (x <= (edges[first + 2] as number) + within && y <= (edges[first + 3] as number) + within) near.push(paths[at] as PathPlace)
  }
  return near
}
/** Found by their ids: while one of them is bent, the others are not gone through with every move. */
export function selectedPaths({ doc, isolation, selection }: Looked & Pick<DrawStudioState, 'selection'>): readonly PathPlace[] {
  const inside = isolationPath({ doc, isolation }).at(-1)
  return pickedPlaces(doc, selection)
    .flatMap(({ node, parents }): PathPlace[] => {
      if (node.type !== 'path' || (inside && !parents.includes(inside))) return []
      const matrix = parentsMatrix(parents)
      return [{ object: node, matrix, isPlain: isIdentityMatrix(matrix) }]
    })
    .reverse()
}
export const onPage = ({ isPlain, matrix }: PathPlace, point: DrawPoint): DrawPoint => (isPlain ? point : mapPoint(matrix, point))

function eachAnchor<Found>({ object }: PathPlace, look: (anchor: DrawAnchor, ref: AnchorRef) => Found | undefined): Found | undefined {
  for (const [si, { nodes }] of object.path.subpaths.entries())
    for (let ni = 0; ni < nodes.length; ni++) {
      const found = look(nodes[ni] as DrawAnchor, { id: object.id, si, ni })
      if (found) return found
    }
  return undefined
}

interface HitOptions {
  onlySelected?: boolean
  handles?: boolean
  anchors?: boolean
  segments?: boolean
}
type Hit = Pick<DrawStudioState, 'anchors' | 'doc' | 'isolation' | 'pathPrefs' | 'selection' | 'zoom'>

export function pathHitAt(
  state: Hit,
  point: DrawPoint,
  { anchors = true, handles = true, onlySelected = false, segments = true }: HitOptions = {},
): PathHit | null {
  const tolerance = HIT_PIXELS / state.zoom
  const isNear = ({ x, y }: DrawPoint) => Math.hypot(x - point.x, y - point.y) <= tolerance
  const chosen = selectedPaths(state)
  if (handles)
    for (const place of chosen) {
      const hit = eachAnchor(place, (anchor, ref): HandleHit | undefined => {
        for (const side of ['out', 'in'] as const) {
          const handle = getHandle(anchor, side)
          const at = handle && onPage(place, handle)
          if (at && isNear(at) && showsAnchorHandles(state, ref)) return { kind: 'handle', ref, side, at }
        }
        return undefined
      })
      if (hit) return hit
    }
  const ids = new Set(state.selection)
  const all = pathsNear(state, point, 4 * tolerance)
  const isChosen = ({ object }: PathPlace) => ids.has(object.id)
  const near = onlySelected ? all.filter(isChosen) : [...all.filter(isChosen), ...all.filter((place) => !isChosen(place))]
  if (anchors)
    for (const place of near) {
      const hit = eachAnchor(place, (anchor, ref): AnchorHit | undefined => {
        const at = onPage(place, anchor)
        return isNear(at) ? { kind: 'anchor', ref, at } : undefined
      })
      if (hit) return hit
    }
  if (segments)
    for (const place of near) {
      const back = place.isPlain ? undefined : invertMatrix(place.matrix)
      if (!back && !place.isPlain) continue
      const own = back ? mapPoint(back, point) : point
      // Twice as far, since a slanted space measures differently in its directions.
      const found = nearestPointOnPath(place.object.path, own, tolerance * (back ? 2 * strokeScale(back) : 1))
      const at = found && onPage(place, found.point)
      if (found && at && isNear(at)) return { kind: 'segment', id: place.object.id, si: found.si, seg: found.seg, t: found.t, at }
    }
  return null
}

export interface CornerWidget {
  ref: AnchorRef
  at: DrawPoint
  corner: DrawPoint
  /** Into the corner, of length 1. */
  bisector: DrawPoint
  /** Between its sides, in radians. */
  angle: number
}
const MOST_WIDGETS = 200
/** Sharp corners that are chosen have a grip inside, to be rounded by. */
export function cornerWidgets(state: Hit): CornerWidget[] {
  const chosen = selectedAnchorIndex(state)
  if (!chosen.count || chosen.count > MOST_WIDGETS) return []
  const widgets: CornerWidget[] = []
  for (const place of selectedPaths(state))
    eachAnchor(place, (anchor, ref) => {
      const subpath = place.object.path.subpaths[ref.si]
      const info = chosen.has(ref) && subpath ? cornerRoundInfo(subpath, ref.ni) : undefined
      const inward = info && unit(plus(info.uIn, info.uOut))
      if (!info || !inward || isNothing(inward)) return undefined
      const corner = onPage(place, anchor)
      const beside = onPage(place, plus(anchor, inward))
      const bisector = unit({ x: beside.x - corner.x, y: beside.y - corner.y })
      widgets.push({ ref, corner, bisector, angle: info.angle, at: plus(corner, bisector, WIDGET_PIXELS / state.zoom) })
      return undefined
    })
  return widgets
}
