// Where objects stand in the tree of a drawing, and changes of its lists. Whatever stays the same is handed on as the same record:
// undo, the stage and the saving all go by that.
import { drawId } from '../doc/ids.ts'
import type { DrawDocV2, DrawGroup, DrawLayer, DrawMatrix, DrawNode, VectorLayer } from '../doc/types.ts'
import { IDENTITY, multiplyMatrix } from '../geometry/matrix.ts'

/** One list of objects: that of a layer, or that of a group in it. */
export interface DrawContainer {
  layerId: string
  groupId: string | null
}
export interface DrawObjectPlace {
  node: DrawNode
  layerId: string
  /** Outermost first. */
  parents: readonly DrawGroup[]
  index: number
  /** Over the whole drawing: what comes later lies on top. */
  order: number
}
type Found = Omit<DrawObjectPlace, 'layerId' | 'order'>

function placesIn(objects: readonly DrawNode[], parents: readonly DrawGroup[], found: Found[]): void {
  for (let index = 0; index < objects.length; index++) {
    const node = objects[index] as DrawNode
    found.push({ node, parents, index })
    if (node.type === 'group') placesIn(node.children, [...parents, node], found)
  }
}
interface LayerPlaces {
  list: readonly Found[]
  /** Of an id that stands there twice the first one. */
  byId: ReadonlyMap<string, number>
}
const known = new WeakMap<readonly DrawNode[], LayerPlaces>()
/** Of each layer: the drawing that is shown, the one that a gesture began with, and what it makes of it. */
const MOST_KNOWN = 3
const newest = new Map<string, WeakRef<readonly DrawNode[]>[]>()
/** The steps that undo keeps hold many older lists, and with each of them its places would take more room than the step itself. */
function forgetOlder(layerId: string, objects: readonly DrawNode[]): void {
  const lists = newest.get(layerId) ?? []
  lists.push(new WeakRef(objects))
  const oldest = lists.length > MOST_KNOWN ? lists.shift()?.deref() : undefined
  if (oldest) known.delete(oldest)
  newest.set(layerId, lists)
}
function placesOf({ id, objects }: VectorLayer): LayerPlaces {
  let places = known.get(objects)
  if (!places) {
    const list: Found[] = []
    placesIn(objects, [], list)
    const byId = new Map<string, number>()
    for (let at = list.length - 1; at >= 0; at--) byId.set((list[at] as Found).node.id, at)
    places = { list, byId }
    known.set(objects, places)
    forgetOlder(id, objects)
  }
  return places
}
const vectorLayers = ({ layers }: DrawDocV2): VectorLayer[] => layers.filter((layer) => layer.kind === 'vector')

export function walkDrawObjects(doc: DrawDocV2): DrawObjectPlace[] {
  const places: DrawObjectPlace[] = []
  for (const layer of vectorLayers(doc))
    for (const place of placesOf(layer).list) places.push({ ...place, layerId: layer.id, order: places.length })
  return places
}
export function findDrawObject(doc: DrawDocV2, id: string): DrawObjectPlace | undefined {
  let before = 0
  for (const layer of vectorLayers(doc)) {
    const { byId, list } = placesOf(layer)
    const at = byId.get(id)
    if (at !== undefined) return { ...(list[at] as Found), layerId: layer.id, order: before + at }
    before += list.length
  }
  return undefined
}
/** Those that are there, bottom first. */
export const findDrawObjects = (doc: DrawDocV2, ids: Iterable<string>): DrawObjectPlace[] =>
  [...new Set(ids)]
    .map((id) => findDrawObject(doc, id))
    .filter((place) => place !== undefined)
    .sort((a, b) => a.order - b.order)

export const placeContainer = ({ layerId, parents }: DrawObjectPlace): DrawContainer => ({ layerId, groupId: parents.at(-1)?.id ?? null })
export const isSameContainer = (a: DrawContainer, b: DrawContainer): boolean => a.layerId === b.layerId && a.groupId === b.groupId

export function containerObjects(doc: DrawDocV2, { layerId, groupId }: DrawContainer): readonly DrawNode[] | undefined {
  if (groupId === null) return vectorLayers(doc).find(({ id }) => id === layerId)?.objects
  const group = findDrawObject(doc, groupId)
  return group?.layerId === layerId && group.node.type === 'group' ? group.node.children : undefined
}

/** From the space inside the innermost group into that of the drawing. */
export const parentsMatrix = (parents: readonly DrawGroup[]): DrawMatrix =>
  parents.reduce<DrawMatrix>((all, { transform }) => (transform ? multiplyMatrix(all, transform) : all), IDENTITY)

type ListChange = (objects: readonly DrawNode[]) => readonly DrawNode[]

/** Goes into groups only where `change` leaves an object as it is. */
function changedTree(objects: readonly DrawNode[], change: (object: DrawNode) => readonly DrawNode[]): readonly DrawNode[] {
  let next: DrawNode[] | undefined
  for (let at = 0; at < objects.length; at++) {
    const object = objects[at] as DrawNode
    let made = change(object)
    if (made.length === 1 && made[0] === object && object.type === 'group') {
      const children = changedTree(object.children, change)
      if (children !== object.children) made = [{ ...object, children }]
    }
    const isSame = made.length === 1 && made[0] === object
    if (isSame && !next) continue
    next ??= objects.slice(0, at)
    next.push(...made)
  }
  return next ?? objects
}
export function changeLayers(doc: DrawDocV2, change: (layer: VectorLayer) => DrawLayer): DrawDocV2 {
  const layers = doc.layers.map((layer) => (layer.kind === 'vector' ? change(layer) : layer))
  return layers.every((layer, at) => layer === doc.layers[at]) ? doc : { ...doc, layers }
}
const withObjects = (layer: VectorLayer, objects: readonly DrawNode[]): VectorLayer =>
  objects === layer.objects ? layer : { ...layer, objects }
const changeTrees = (doc: DrawDocV2, change: (object: DrawNode) => readonly DrawNode[]): DrawDocV2 =>
  changeLayers(doc, (layer) => withObjects(layer, changedTree(layer.objects, change)))

export function updateContainerObjects(doc: DrawDocV2, { layerId, groupId }: DrawContainer, change: ListChange): DrawDocV2 {
  let isDone = false
  const next = changeLayers(doc, (layer) => {
    if (layer.id !== layerId) return layer
    if (groupId === null) return withObjects(layer, change(layer.objects))
    const objects = changedTree(layer.objects, (object) => {
      if (isDone || object.type !== 'group' || object.id !== groupId) return [object]
      isDone = true
      const children = change(object.children)
      return [children === object.children ? object : { ...object, children }]
    })
    return withObjects(layer, objects)
  })
  return next === doc ? { ...doc } : next
}
/** Groups stay when they become empty. */
export function removeDrawObjects(doc: DrawDocV2, ids: ReadonlySet<string>): DrawDocV2 {
  const next = changeTrees(doc, (object) => (ids.has(object.id) ? [] : [object]))
  return next === doc ? { ...doc } : next
}
export const replaceDrawObject = (doc: DrawDocV2, id: string, replacement: readonly DrawNode[]): DrawDocV2 =>
  changeTrees(doc, (object) => (object.id === id ? replacement : [object]))

export function copyWithFreshIds(object: DrawNode): DrawNode {
  if (object.type !== 'group') return { ...object, id: drawId('obj') }
  return { ...object, id: drawId('grp'), children: object.children.map(copyWithFreshIds) }
}

/** With `duplicate` the changed object is a copy that comes to lie directly above the one it was made of. */
export function mapDrawObjects(
  doc: DrawDocV2,
  ids: ReadonlySet<string>,
  map: (object: DrawNode, source: DrawNode) => DrawNode,
  { duplicate = false, newIds = [] }: { duplicate?: boolean; newIds?: string[] } = {},
): DrawDocV2 {
  return changeTrees(doc, (object) => {
    if (!ids.has(object.id)) return [object]
    if (!duplicate) return [map(object, object)]
    const copy = map(copyWithFreshIds(object), object)
    newIds.push(copy.id)
    return [object, copy]
  })
}

/** Stored drawings may hold an id twice; tools and history need each to mean one object. */
export function withUniqueIds(doc: DrawDocV2): DrawDocV2 {
  const seen = new Map<string, DrawNode>()
  /** Two people have put the same objects into a group at once: they stand in the first one. */
  const isThere = (object: DrawNode): boolean => {
    const first = seen.get(object.id)
    if (first) return JSON.stringify(first) === JSON.stringify(object)
    return object.type === 'group' && object.children.length > 0 && object.children.every(isThere)
  }
  return changeTrees(doc, (object) => {
    if (isThere(object)) return []
    const isNew = !seen.has(object.id)
    if (isNew) seen.set(object.id, object)
    return [isNew ? object : copyWithFreshIds(object)]
  })
}
