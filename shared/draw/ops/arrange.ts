// The order of objects, copies of them, and how they are spread.
import type { DrawBox, DrawDocV2, DrawNode, DrawPoint } from '../doc/types.ts'
import { boxesTouch } from '../geometry/boxes.ts'
import { clipShapeOf } from '../geometry/clip.ts'
import { factsOf } from '../geometry/facts.ts'
import { invertMatrix, mapPoint } from '../geometry/matrix.ts'
import { isSelectable, pickedPlaces, placeBounds } from './selection.ts'
import { moveDrawObject } from './transform.ts'
import {
  containerObjects,
  copyWithFreshIds,
  type DrawContainer,
  type DrawObjectPlace,
  findDrawObjects,
  isSameContainer,
  mapDrawObjects,
  parentsMatrix,
  placeContainer,
  updateContainerObjects,
} from './tree.ts'

export type StackDirection = 'front' | 'forward' | 'backward' | 'back'

export function restackObjectList(list: readonly DrawNode[], ids: ReadonlySet<string>, direction: StackDirection): readonly DrawNode[] {
  const isPicked = (at: number) => ids.has((list[at] as DrawNode).id)
  if (!list.some((_, at) => isPicked(at))) return list
  let next: DrawNode[]
  if (direction === 'front' || direction === 'back') {
    const picked = list.filter(({ id }) => ids.has(id))
    const others = list.filter(({ id }) => !ids.has(id))
    next = direction === 'front' ? [...others, ...picked] : [...picked, ...others]
  } else {
    next = [...list]
    const isUp = direction === 'forward'
    for (let step = 1; step < next.length; step++) {
      const at = isUp ? next.length - 1 - step : step
      const other = isUp ? at + 1 : at - 1
      const [one, two] = [next[at] as DrawNode, next[other] as DrawNode]
      if (!ids.has(one.id) || ids.has(two.id)) continue
      next[at] = two
      next[other] = one
    }
  }
  return next.every((object, at) => object === list[at]) ? list : next
}

/** Each container once, and whether its last object is a mask, which stays last. */
function containersOf(places: readonly DrawObjectPlace[]): { container: DrawContainer; hasMask: boolean }[] {
  const found: { container: DrawContainer; hasMask: boolean }[] = []
  for (const place of places) {
    const container = placeContainer(place)
    if (found.some((one) => isSameContainer(one.container, container))) continue
    const group = place.parents.at(-1)
    found.push({ container, hasMask: !!group && !!clipShapeOf(group) })
  }
  return found
}
export function arrangeDrawObjects(doc: DrawDocV2, ids: Iterable<string>, direction: StackDirection): DrawDocV2 {
  const chosen = new Set(ids)
  let next = doc
  for (const { container, hasMask } of containersOf(findDrawObjects(doc, chosen))) {
    const before = containerObjects(next, container) ?? []
    const free = hasMask ? before.slice(0, -1) : before
    const made = restackObjectList(free, chosen, direction)
    if (made !== free) next = updateContainerObjects(next, container, () => (hasMask ? [...made, before.at(-1) as DrawNode] : made))
  }
  return next
}

/** The boxes that are soon known first: exact ones take a hundred times as long. */
function overlap(a: DrawNode, b: DrawNode): boolean {
  const touch = (one: DrawBox | undefined, other: DrawBox | undefined) => !!one && !!other && boxesTouch(one, other)
  return touch(factsOf(a).reach, factsOf(b).reach) && touch(factsOf(a).bounds, factsOf(b).bounds)
}
/** What lies over the chosen objects in their own lists. */
export function objectsAboveOverlapping(doc: DrawDocV2, ids: Iterable<string>): string[] {
  const chosen = new Set(ids)
  const found = new Set<string>()
  const places = findDrawObjects(doc, chosen)
  for (const { container } of containersOf(places)) {
    const own = places.filter((place) => isSameContainer(placeContainer(place), container))
    const [lowest] = own
    const group = lowest?.parents.at(-1)
    const mask = group && clipShapeOf(group)
    const siblings = containerObjects(doc, container) ?? []
    for (let at = (lowest?.index ?? 0) + 1; at < siblings.length; at++) {
      const node = siblings[at] as DrawNode
      if (chosen.has(node.id) || !isSelectable(node) || node === mask) continue
      if (own.some((place) => place.index < at && overlap(place.node, node))) found.add(node.id)
    }
  }
  return [...found]
}

const named = (copy: DrawNode, source: DrawNode): DrawNode =>
  copy.type !== 'opaque' && source.type !== 'opaque' && source.name ? { ...copy, name: `${source.name} copy` } : copy

/** An offset on the page as it is written inside these groups. */
function offsetInside(place: DrawObjectPlace, dx: number, dy: number): DrawPoint {
  const [a, b, c, d] = parentsMatrix(place.parents)
  const back = invertMatrix([a, b, c, d, 0, 0])
  return back ? mapPoint(back, { x: dx, y: dy }) : { x: dx, y: dy }
}

export function duplicateDrawObjects(doc: DrawDocV2, ids: Iterable<string>, dx = 12, dy = 12): { doc: DrawDocV2; newIds: string[] } {
  const chosen = new Set(ids)
  const places = findDrawObjects(doc, chosen).filter(
    ({ node, parents }) => node.type !== 'opaque' && !parents.some(({ id }) => chosen.has(id)),
  )
  const newIds: string[] = []
  let next = doc
  const sorted = [...places.filter(({ parents }) => !parents.length), ...places.filter(({ parents }) => parents.length)]
  for (const { container, hasMask } of containersOf(sorted)) {
    const copies = sorted
      .filter((place) => isSameContainer(placeContainer(place), container))
      .map((place) => {
        const way = offsetInside(place, dx, dy)
        return moveDrawObject(named(copyWithFreshIds(place.node), place.node), way.x, way.y)
      })
    newIds.push(...copies.map(({ id }) => id))
    next = updateContainerObjects(next, container, (objects) => objects.toSpliced(objects.length - (hasMask ? 1 : 0), 0, ...copies))
  }
  return { doc: next, newIds }
}

/** Moves objects by an offset on the page, wherever in the tree they stand. */
export function moveObjectsBy(doc: DrawDocV2, ids: Iterable<string>, dx: number, dy: number): DrawDocV2 {
  if (dx === 0 && dy === 0) return doc
  const ways = new Map(findDrawObjects(doc, ids).map((place) => [place.node.id, offsetInside(place, dx, dy)]))
  return mapDrawObjects(doc, new Set(ways.keys()), (object) => {
    const way = ways.get(object.id)
    return way ? moveDrawObject(object, way.x, way.y) : object
  })
}

interface Item {
  id: string
  box: DrawBox
}
const itemsOf = (doc: DrawDocV2, ids: Iterable<string>): Item[] =>
  pickedPlaces(doc, ids).flatMap((place) => {
    const box = placeBounds(place)
    return box ? [{ id: place.node.id, box }] : []
  })
export type SpreadAxis = 'h' | 'v'
const startOf = (axis: SpreadAxis, { box }: Item): number => (axis === 'h' ? box.x : box.y)
const sizeOf = (axis: SpreadAxis, { box }: Item): number => (axis === 'h' ? box.w : box.h)
const endOf = (axis: SpreadAxis, item: Item): number => startOf(axis, item) + sizeOf(axis, item)

/** Each item to its new place along the axis. */
function moveTo(doc: DrawDocV2, axis: SpreadAxis, moves: readonly (readonly [Item, number])[]): DrawDocV2 {
  return moves.reduce((all, [{ id }, by]) => moveObjectsBy(all, [id], axis === 'h' ? by : 0, axis === 'h' ? 0 : by), doc)
}
function spreadEvenly(doc: DrawDocV2, axis: SpreadAxis, items: readonly Item[]): DrawDocV2 {
  const [first] = items
  const last = items.at(-1)
  if (!first || !last || items.length < 3) return doc
  const sizes = items.reduce((sum, item) => sum + sizeOf(axis, item), 0)
  const gap = (endOf(axis, last) - startOf(axis, first) - sizes) / (items.length - 1)
  let edge = startOf(axis, first)
  const moves = items.map((item) => {
    const by = edge - startOf(axis, item)
    edge += sizeOf(axis, item) + gap
    return [item, by] as const
  })
  return moveTo(doc, axis, moves)
}
export function distributeDrawSpacing(doc: DrawDocV2, ids: Iterable<string>, axis: SpreadAxis): DrawDocV2 {
  const items = itemsOf(doc, ids)
  items.sort((a, b) => startOf(axis, a) - startOf(axis, b))
  return spreadEvenly(doc, axis, items)
}

export interface KeySpacing {
  keyId?: string | null | undefined
  /** Without it the spacing is even, and the key moves like the others. */
  spacing?: number | undefined
}
export function distributeSpacingByKey(doc: DrawDocV2, ids: Iterable<string>, axis: SpreadAxis, { keyId, spacing }: KeySpacing): DrawDocV2 {
  const items = itemsOf(doc, ids)
  items.sort((a, b) => startOf(axis, a) - startOf(axis, b) || endOf(axis, a) - endOf(axis, b))
  const key = items.findIndex(({ id }) => id === keyId)
  if (key < 0 || spacing === undefined || !Number.isFinite(spacing)) return spreadEvenly(doc, axis, items)
  const moves: [Item, number][] = []
  let edge = endOf(axis, items[key] as Item) + spacing
  for (const item of items.slice(key + 1)) {
    moves.push([item, edge - startOf(axis, item)])
    edge += sizeOf(axis, item) + spacing
  }
  edge = startOf(axis, items[key] as Item) - spacing
  for (const item of items.slice(0, key).reverse()) {
    moves.push([item, edge - endOf(axis, item)])
    edge -= sizeOf(axis, item) + spacing
  }
  return moveTo(doc, axis, moves)
}

/** A line of each object's box: the six that objects are aligned by. */
export const REFERENCE_LINES = {
  left: ['h', 0],
  center: ['h', 0.5],
  right: ['h', 1],
  top: ['v', 0],
  middle: ['v', 0.5],
  bottom: ['v', 1],
} as const satisfies Record<string, readonly [SpreadAxis, number]>
export type ReferenceLine = keyof typeof REFERENCE_LINES
const lineValue = (line: ReferenceLine, item: Item): number => {
  const [axis, part] = REFERENCE_LINES[line]
  return startOf(axis, item) + part * sizeOf(axis, item)
}

export function distributeByReference(
  doc: DrawDocV2,
  ids: Iterable<string>,
  line: ReferenceLine,
  { keyId, spacing }: KeySpacing,
): DrawDocV2 {
  const [axis] = REFERENCE_LINES[line]
  const across: SpreadAxis = axis === 'h' ? 'v' : 'h'
  const items = itemsOf(doc, ids)
  items.sort((a, b) => lineValue(line, a) - lineValue(line, b) || startOf(across, a) - startOf(across, b))
  const key = items.findIndex(({ id }) => id === keyId)
  const isByKey = key >= 0 && spacing !== undefined && Number.isFinite(spacing)
  if (items.length < (isByKey ? 2 : 3)) return doc
  const first = lineValue(line, items[0] as Item)
  const step = isByKey ? spacing : (lineValue(line, items.at(-1) as Item) - first) / (items.length - 1)
  const start = isByKey ? lineValue(line, items[key] as Item) - key * step : first
  return moveTo(
    doc,
    axis,
    items.map((item, at) => [item, start + at * step - lineValue(line, item)] as const),
  )
}

/** Every object's line comes to lie on that of the box; the one given as the key stays. */
export function alignDrawObjects(doc: DrawDocV2, ids: Iterable<string>, line: ReferenceLine, to: DrawBox, keyId?: string): DrawDocV2 {
  const goal = lineValue(line, { id: '', box: to })
  const items = itemsOf(doc, ids).filter(({ id }) => id !== keyId)
  return moveTo(
    doc,
    REFERENCE_LINES[line][0],
    items.map((item) => [item, goal - lineValue(line, item)] as const),
  )
}
