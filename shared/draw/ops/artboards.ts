// Artboards: windows onto the one canvas that all artwork shares. What lies on one can be taken along.
import { isSafeDrawId } from '../doc/ids.ts'
import { artboardSide } from '../doc/layers.ts'
import { WHITE } from '../doc/olderBody.ts'
import { solid } from '../doc/paints.ts'
import type { DrawArtboard, DrawBox, DrawDocV2, DrawGuide, DrawNode, DrawPoint, RasterLayer } from '../doc/types.ts'
import { boxesTouch, boxHolds, isInBox, Reach } from '../geometry/boxes.ts'
import { factsOf } from '../geometry/facts.ts'
import { transformPathNodes } from '../geometry/path.ts'
import { moveObjectsBy } from './arrange.ts'
import { isClipMaskPlace, isSelectable, pickedPlaces, placeBounds } from './selection.ts'
import { isRectanglePath, moveDrawObject } from './transform.ts'
import { changeLayers, type DrawObjectPlace, parentsMatrix, removeDrawObjects } from './tree.ts'

export type ResizeAnchor = 'nw' | 'n' | 'ne' | 'w' | 'c' | 'e' | 'sw' | 's' | 'se'
interface Size {
  w: number
  h: number
}
export interface RasterReframe {
  layerId: string
  from: DrawBox
  to: DrawBox
  dx: number
  dy: number
}
/** Layer id to its new picture; present without a value where there is none. */
export type RasterReplacements = Readonly<Record<string, string | undefined>>

export const activeArtboard = ({ activeArtboardId, artboards }: DrawDocV2): DrawArtboard =>
  (artboards.find(({ id }) => id === activeArtboardId) ?? artboards[0]) as DrawArtboard
export const artboardById = ({ artboards }: DrawDocV2, id: string): DrawArtboard | undefined => artboards.find((board) => board.id === id)
/** The one under a point; of several the one listed last lies on top. */
export const artboardAtPoint = ({ artboards }: DrawDocV2, point: DrawPoint): DrawArtboard | undefined =>
  artboards.findLast((board) => isInBox(board, point))
export const setActiveArtboard = (doc: DrawDocV2, id: string): DrawDocV2 =>
  doc.activeArtboardId === id || !artboardById(doc, id) ? doc : { ...doc, activeArtboardId: id }

/** The artboard that painted layers without a frame of their own cover. */
export const rasterArtboard = ({ artboards }: Pick<DrawDocV2, 'artboards'>): DrawArtboard =>
  (artboards.find(({ id }) => id === 'artboard-1') ?? artboards[0]) as DrawArtboard
export function rasterFrame(doc: Pick<DrawDocV2, 'artboards'>): DrawBox {
  const { w, h } = rasterArtboard(doc)
  return { x: 0, y: 0, w, h }
}
export const rasterLayerFrame = (doc: Pick<DrawDocV2, 'artboards'>, layer: Pick<RasterLayer, 'frame'>): DrawBox =>
  layer.frame ?? rasterFrame(doc)
const isSameBox = (a: DrawBox, b: DrawBox): boolean => a.x === b.x && a.y === b.y && a.w === b.w && a.h === b.h

export const normalizeArtboardBox = ({ x, y, w, h }: DrawBox): DrawBox => ({
  x: Math.round(x),
  y: Math.round(y),
  w: artboardSide(w, 1920),
  h: artboardSide(h, 1080),
})

/** Painted layers go on covering what they cover, whatever becomes of the artboard that their area was taken from. */
function keepPaintAreas(before: DrawDocV2, after: DrawDocV2): DrawDocV2 {
  const frame = rasterFrame(before)
  if (isSameBox(frame, rasterFrame(after))) return after
  const layers = after.layers.map((layer) => (layer.kind === 'raster' && !layer.frame ? { ...layer, frame } : layer))
  return { ...after, layers }
}

const centreOf = ({ x, y, w, h }: DrawBox): DrawPoint => ({ x: x + w / 2, y: y + h / 2 })
/** An object belongs to an artboard when its middle lies on it. */
export function artworkOnArtboard({ layers }: DrawDocV2, board: DrawBox): { node: DrawNode; layerId: string }[] {
  return layers.flatMap((layer) => {
    if (layer.kind !== 'vector') return []
    return layer.objects
      .filter((node) => {
        const { bounds } = factsOf(node)
        return bounds !== undefined && isInBox(board, centreOf(bounds))
      })
      .map((node) => ({ node, layerId: layer.id }))
  })
}
export const guidesOnArtboard = ({ guides }: DrawDocV2, { id, x, y, w, h }: DrawArtboard): string[] =>
  guides
    .filter((guide) => {
      if (guide.artboardId !== undefined) return guide.artboardId === id
      return guide.axis === 'x' ? guide.at >= x && guide.at <= x + w : guide.at >= y && guide.at <= y + h
    })
    .map((guide) => guide.id)
export function moveGuidesBy(doc: DrawDocV2, ids: ReadonlySet<string>, dx: number, dy: number): DrawDocV2 {
  const moved = ({ axis, at }: DrawGuide) => at + (axis === 'x' ? dx : dy)
  const guides = doc.guides.map((guide) => (ids.has(guide.id) && moved(guide) !== guide.at ? { ...guide, at: moved(guide) } : guide))
  return guides.every((guide, at) => guide === doc.guides[at]) ? doc : { ...doc, guides }
}

interface Cargo {
  objects: Set<string>
  guides: Set<string>
  /** Painted layers that lie on the artboard. */
  layers: Set<string>
}
function cargoOf(doc: DrawDocV2, board: DrawArtboard): Cargo {
  const painted = doc.layers.filter((layer) => layer.kind === 'raster' && isInBox(board, centreOf(rasterLayerFrame(doc, layer))))
  return {
    objects: new Set(artworkOnArtboard(doc, board).map(({ node }) => node.id)),
    guides: new Set(guidesOnArtboard(doc, board)),
    layers: new Set(painted.map(({ id }) => id)),
  }
}
function moveCargo(doc: DrawDocV2, { guides, layers, objects }: Cargo, dx: number, dy: number): DrawDocV2 {
  if (!dx && !dy) return doc
  const moved = moveGuidesBy(moveObjectsBy(doc, objects, dx, dy), guides, dx, dy)
  if (!layers.size) return moved
  return {
    ...moved,
    layers: moved.layers.map((layer) => {
      if (layer.kind !== 'raster' || !layers.has(layer.id)) return layer
      const frame = rasterLayerFrame(doc, layer)
      return { ...layer, frame: { ...frame, x: frame.x + dx, y: frame.y + dy } }
    }),
  }
}

/** How far the artwork moves against the artboard's corner, so that it stays pinned at the anchor. */
export function resizeAnchorOffset(before: Size, after: Size, anchor: ResizeAnchor): { dx: number; dy: number } {
  const across = anchor.includes('w') ? 0 : anchor.includes('e') ? 1 : 0.5
  const down = anchor.startsWith('n') ? 0 : anchor.startsWith('s') ? 1 : 0.5
  return { dx: Math.round((after.w - before.w) * across) || 0, dy: Math.round((after.h - before.h) * down) || 0 }
}

export function resizeActiveArtboard(
  doc: DrawDocV2,
  { w, h }: Size,
  anchor: ResizeAnchor = 'nw',
  replacements: RasterReplacements = {},
  assets: DrawDocV2['assets'] = doc.assets,
): DrawDocV2 {
  const board = activeArtboard(doc)
  const isOnly = doc.artboards.length === 1
  const { dx, dy } = resizeAnchorOffset(board, { w, h }, anchor)
  const resized = isOnly ? { ...board, w, h } : { ...board, x: board.x - dx, y: board.y - dy, w, h }
  let next: DrawDocV2 = { ...doc, assets, artboards: doc.artboards.map((one) => (one === board ? resized : one)) }
  if (isOnly && (dx || dy)) {
    next = changeLayers(next, (layer) => ({ ...layer, objects: layer.objects.map((object) => moveDrawObject(object, dx, dy)) }))
    next = moveGuidesBy(next, new Set(doc.guides.map(({ id }) => id)), dx, dy)
  }
  if (!isOnly && board !== rasterArtboard(doc)) return next
  return keepPaintAreas(doc, withPictures(next, replacements))
}
function withPictures(doc: DrawDocV2, replacements: RasterReplacements): DrawDocV2 {
  const layers = doc.layers.map((layer) => {
    if (layer.kind !== 'raster' || !Object.hasOwn(replacements, layer.id)) return layer
    const { assetId: _, ...rest } = layer
    const assetId = replacements[layer.id]
    return assetId ? { ...rest, assetId } : rest
  })
  return { ...doc, layers }
}

export function applyRasterReframes(
  doc: DrawDocV2,
  reframes: readonly RasterReframe[],
  replacements: RasterReplacements,
  assets: DrawDocV2['assets'] = doc.assets,
): DrawDocV2 {
  if (!reframes.length) return doc
  const usual = rasterFrame(doc)
  const layers = doc.layers.map((layer) => {
    const reframe = reframes.find(({ layerId }) => layerId === layer.id)
    if (layer.kind !== 'raster' || !reframe || !Object.hasOwn(replacements, layer.id)) return layer
    const { assetId: _, frame: __, ...rest } = layer
    const assetId = replacements[layer.id]
    return { ...rest, ...(assetId && { assetId }), ...(!isSameBox(reframe.to, usual) && { frame: reframe.to }) }
  })
  return { ...doc, assets, layers }
}

export function deleteArtboards(doc: DrawDocV2, ids: readonly string[]): DrawDocV2 {
  const artboards = doc.artboards.filter(({ id }) => !ids.includes(id))
  if (!artboards.length || artboards.length === doc.artboards.length) return doc
  const active = activeArtboard(doc)
  const at = doc.artboards.indexOf(active)
  const stays = (board: DrawArtboard) => artboards.includes(board)
  const next = stays(active) ? active : (doc.artboards.slice(0, at).findLast(stays) ?? doc.artboards.slice(at).find(stays) ?? artboards[0])
  return keepPaintAreas(doc, { ...doc, artboards, ...(next && { activeArtboardId: next.id }) })
}

export function patchArtboard(doc: DrawDocV2, id: string, patch: Partial<DrawArtboard>): DrawDocV2 {
  const board = artboardById(doc, id)
  if (!board) return doc
  const { presetId, ...changed } = { ...board, ...patch, ...normalizeArtboardBox({ ...board, ...patch }) }
  // A preset names a size.
  const keepsPreset = presetId !== undefined && ('presetId' in patch || (changed.w === board.w && changed.h === board.h))
  const next: DrawArtboard = { ...changed, ...(keepsPreset && { presetId }) }
  const isSame = (['x', 'y', 'w', 'h', 'name', 'background', 'presetId'] as const).every((field) => next[field] === board[field])
  return isSame ? doc : keepPaintAreas(doc, { ...doc, artboards: doc.artboards.map((one) => (one === board ? next : one)) })
}

export function moveArtboards(doc: DrawDocV2, ids: readonly string[], dx: number, dy: number, withArt = true): DrawDocV2 {
  if (dx === 0 && dy === 0) return doc
  const moving = doc.artboards.filter(({ id }) => ids.includes(id))
  const artboards = doc.artboards.map((board) =>
    moving.includes(board) ? { ...board, x: Math.round(board.x + dx), y: Math.round(board.y + dy) } : board,
  )
  const next = { ...doc, artboards }
  if (!withArt) return next
  const all: Cargo = { objects: new Set(), guides: new Set(), layers: new Set() }
  for (const board of moving) {
    const cargo = cargoOf(doc, board)
    for (const kind of ['objects', 'guides', 'layers'] as const) for (const id of cargo[kind]) all[kind].add(id)
  }
  return moveCargo(next, all, Math.round(dx), Math.round(dy))
}

const MOST_NAME = 120
export function duplicateArtboard(
  doc: DrawDocV2,
  id: string,
  newId: string,
  { dx, dy }: { dx: number; dy: number },
  { withArt = true, copyNode }: { withArt?: boolean; copyNode?: (node: DrawNode) => DrawNode } = {},
): { doc: DrawDocV2; newNodeIds: string[] } {
  const board = artboardById(doc, id)
  if (!board) return { doc, newNodeIds: [] }
  const name = `${board.name} copy`.slice(0, MOST_NAME)
  const copy = { ...board, id: newId, name, x: Math.round(board.x + dx), y: Math.round(board.y + dy) }
  const artboards = doc.artboards.toSpliced(doc.artboards.indexOf(board) + 1, 0, copy)
  const next = { ...doc, artboards, activeArtboardId: newId }
  if (!withArt || !copyNode) return { doc: next, newNodeIds: [] }
  const own = new Set(artworkOnArtboard(doc, board).map(({ node }) => node))
  const newNodeIds: string[] = []
  const withCopies = changeLayers(next, (layer) => {
    if (!layer.objects.some((object) => own.has(object))) return layer
    const objects = layer.objects.flatMap((object) => {
      if (!own.has(object)) return [object]
      const made = moveDrawObject(copyNode(object), Math.round(dx), Math.round(dy))
      newNodeIds.push(made.id)
      return [object, made]
    })
    return { ...layer, objects }
  })
  return { doc: withCopies, newNodeIds }
}

export interface ArtboardLayout {
  layout: 'row' | 'column' | 'grid-by-row' | 'grid-by-column'
  count?: number
  spacing?: number
  rtl?: boolean
  withArt?: boolean
}
export function layoutArtboardCells(boxes: readonly Size[], options: ArtboardLayout, origin: DrawPoint = { x: 0, y: 0 }): DrawPoint[] {
  const { length } = boxes
  const { layout, rtl } = options
  const count = Math.max(1, Math.round(options.count ?? 1) || 1)
  const spacing = Number.isFinite(options.spacing) ? (options.spacing as number) : 0
  const isByColumn = layout === 'column' || layout === 'grid-by-column'
  const along = { row: length, column: length, 'grid-by-row': Math.min(count, length), 'grid-by-column': Math.min(count, length) }[layout]
  const cellOf = (at: number) => {
    const one = at % along
    const other = Math.floor(at / along)
    return isByColumn ? { column: other, row: one } : { column: one, row: other }
  }
  const widths: number[] = []
  const heights: number[] = []
  for (const [at, { w, h }] of boxes.entries()) {
    const { column, row } = cellOf(at)
    widths[column] = Math.max(widths[column] ?? 0, w)
    heights[row] = Math.max(heights[row] ?? 0, h)
  }
  const placesOf = (sizes: readonly number[], start: number, isReversed = false) => {
    const places: number[] = []
    let at = start
    const order = sizes.map((_, index) => index)
    for (const index of isReversed ? order.reverse() : order) {
      places[index] = at
      at += (sizes[index] as number) + spacing
    }
    return places
  }
  const columns = placesOf(widths, origin.x, rtl)
  const rows = placesOf(heights, origin.y)
  return boxes.map((_, at) => {
    const { column, row } = cellOf(at)
    return { x: Math.round(columns[column] as number), y: Math.round(rows[row] as number) }
  })
}
export function rearrangeArtboards(doc: DrawDocV2, options: ArtboardLayout): DrawDocV2 {
  const [first] = doc.artboards
  const places = first ? layoutArtboardCells(doc.artboards, options, first) : []
  const artboards = doc.artboards.map((board, at) => {
    const { x, y } = places[at] as DrawPoint
    return board.x === x && board.y === y ? board : { ...board, x, y }
  })
  if (artboards.every((board, at) => board === doc.artboards[at])) return doc
  let next: DrawDocV2 = { ...doc, artboards }
  if (!options.withArt) return next
  const done: Cargo = { objects: new Set(), guides: new Set(), layers: new Set() }
  for (const [at, board] of doc.artboards.entries()) {
    const cargo = cargoOf(doc, board)
    for (const kind of ['objects', 'guides', 'layers'] as const) {
      for (const id of done[kind]) cargo[kind].delete(id)
      for (const id of cargo[kind]) done[kind].add(id)
    }
    const { x, y } = artboards[at] as DrawArtboard
    next = moveCargo(next, cargo, x - board.x, y - board.y)
  }
  return next
}

export function allArtboardsBox({ artboards }: Pick<DrawDocV2, 'artboards'>): DrawBox {
  const reach = new Reach()
  for (const board of artboards) reach.addBox(board)
  return reach.box ?? { x: 0, y: 0, w: 1, h: 1 }
}
const GAP = 40
/** As large as the active one, to the right of all that are there. */
export function newArtboardBox(doc: DrawDocV2): DrawBox {
  const { w, h, y } = activeArtboard(doc)
  const all = allArtboardsBox(doc)
  return { x: Math.round(all.x + all.w + GAP), y, w, h }
}
export function addArtboard(doc: DrawDocV2, id: string, box: DrawBox): DrawDocV2 {
  if (!isSafeDrawId(id)) return doc
  const taken = new Set(doc.artboards.map((board) => board.name))
  let number = doc.artboards.length + 1
  while (taken.has(`Artboard ${number}`)) number++
  const name = `Artboard ${number}`
  const board: DrawArtboard = { id, name, ...normalizeArtboardBox(box), background: solid(WHITE) }
  return { ...doc, artboards: [...doc.artboards, board], activeArtboardId: id }
}
export const renameArtboard = (doc: DrawDocV2, id: string, name: string): DrawDocV2 =>
  name.trim() ? patchArtboard(doc, id, { name: name.trim().slice(0, MOST_NAME) }) : doc
export function moveArtboardInList(doc: DrawDocV2, id: string, index: number): DrawDocV2 {
  const board = artboardById(doc, id)
  if (!board) return doc
  const others = doc.artboards.filter((one) => one !== board)
  const artboards = others.toSpliced(Math.max(0, Math.min(others.length, Math.round(index))), 0, board)
  return artboards.every((one, at) => one === doc.artboards[at]) ? doc : keepPaintAreas(doc, { ...doc, artboards })
}
/** What can be selected and lies on the artboard or touches it. */
export const idsOnArtboard = ({ layers }: DrawDocV2, board: DrawBox): string[] =>
  layers.flatMap((layer) => {
    if (layer.kind !== 'vector' || !layer.visible || layer.locked) return []
    return layer.objects
      .filter((object) => {
        const { bounds } = factsOf(object)
        return isSelectable(object) && bounds !== undefined && boxesTouch(bounds, board)
      })
      .map(({ id }) => id)
  })

const outward = ({ x, y, w, h }: DrawBox): DrawBox => {
  const [left, top] = [Math.floor(x), Math.floor(y)]
  return { x: left, y: top, w: Math.ceil(x + w) - left, h: Math.ceil(y + h) - top }
}
const isShown = (object: DrawNode): boolean => object.type !== 'opaque' && !object.hidden
export const hasArtwork = ({ layers }: DrawDocV2): boolean =>
  layers.some((layer) => layer.kind === 'vector' && layer.visible && layer.objects.some(isShown))
export function artworkBounds({ layers }: DrawDocV2): DrawBox | undefined {
  const reach = new Reach()
  for (const layer of layers)
    for (const object of layer.kind === 'vector' && layer.visible ? layer.objects : []) {
      const box = isShown(object) ? factsOf(object).bounds : undefined
      if (box) reach.addBox(box)
    }
  return reach.box
}
export const fitArtboardToBox = (doc: DrawDocV2, id: string, box: DrawBox): DrawDocV2 => patchArtboard(doc, id, outward(box))

/** An upright rectangle, by how it lies on the page. */
export function isConvertible(place: DrawObjectPlace): boolean {
  const { node, parents } = place
  if (node.type !== 'path' || isClipMaskPlace(place) || (node.path.subpaths[0]?.nodes.length ?? 0) > 5) return false
  const path = parents.length ? transformPathNodes(node.path, parentsMatrix(parents)) : node.path
  return isRectanglePath({ ...node, path })
}
export const convertibleRectangles = (doc: DrawDocV2, selection: Iterable<string>): { id: string; box: DrawBox }[] =>
  pickedPlaces(doc, selection).flatMap((place) => {
    const box = isConvertible(place) ? placeBounds(place) : undefined
    return box ? [{ id: place.node.id, box }] : []
  })
export function convertRectanglesToArtboards(
  doc: DrawDocV2,
  selection: Iterable<string>,
  newId: () => string,
): { doc: DrawDocV2; created: string[]; removed: string[] } {
  const created: string[] = []
  const removed: string[] = []
  let next = doc
  for (const { box, id } of convertibleRectangles(doc, selection)) {
    const own = newId()
    next = addArtboard(next, own, box)
    created.push(own)
    removed.push(id)
  }
  return { doc: removed.length ? removeDrawObjects(next, new Set(removed)) : doc, created, removed }
}

const MOST_PAINTED_SIDE = 12_000
const unionOf = (a: DrawBox, b: DrawBox): DrawBox => {
  const reach = new Reach()
  reach.addBox(a)
  reach.addBox(b)
  return reach.box as DrawBox
}
/**
 * Which painted layers another size of an artboard reaches: those that covered it cover it again, and no pixel is cut off or stretched.
 * With a way, the artwork has moved by it, and the paint goes along.
 */
export function rasterReframesFor(doc: DrawDocV2, before: DrawBox, after: DrawBox, { dx, dy } = { dx: 0, dy: 0 }): RasterReframe[] {
  return doc.layers.flatMap((layer) => {
    if (layer.kind !== 'raster') return []
    const from = rasterLayerFrame(doc, layer)
    const moved = { ...from, x: from.x + dx, y: from.y + dy }
    const wide = boxHolds(from, before) && boxesTouch(moved, after) ? unionOf(moved, after) : moved
    const to = wide.w > MOST_PAINTED_SIDE || wide.h > MOST_PAINTED_SIDE ? moved : wide
    return isSameBox(from, to) ? [] : [{ layerId: layer.id, from, to, dx: moved.x - to.x, dy: moved.y - to.y }]
  })
}
