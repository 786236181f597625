// Objects of a drawing on their way to another place, with the pictures and colours that they use.

import { counted } from '../../../../shared/counted.ts'
import { assetIdFor } from '../../../../shared/draw/doc/assets.ts'
import { drawId } from '../../../../shared/draw/doc/ids.ts'
import { normalizeDrawDoc } from '../../../../shared/draw/doc/normalise.ts'
import type { DrawAsset, DrawBox, DrawDocV2, DrawNode, DrawSwatch } from '../../../../shared/draw/doc/types.ts'
import { isNumber } from '../../../../shared/draw/doc/values.ts'
import { Reach } from '../../../../shared/draw/geometry/boxes.ts'
import { factsOf } from '../../../../shared/draw/geometry/facts.ts'
import { IDENTITY } from '../../../../shared/draw/geometry/matrix.ts'
import { activeArtboard } from '../../../../shared/draw/ops/artboards.ts'
import { broughtInto } from '../../../../shared/draw/ops/groups.ts'
import { copyWithFreshIds, findDrawObjects } from '../../../../shared/draw/ops/tree.ts'
import { drawToSvg } from '../../../../shared/draw/render/objectsSvg.ts'
import { DRAWING_KIND, DRAWING_VERSION } from '../../../../shared/interchange/drawing.ts'
import { isObject } from '../../../../shared/records/common.ts'

export interface DrawParts {
  nodes: readonly DrawNode[]
  assets: Readonly<Record<string, DrawAsset>>
  swatches: readonly DrawSwatch[]
}
export interface DrawingPayload extends DrawParts {
  kind: typeof DRAWING_KIND
  version: number
  bounds: DrawBox
  /** The one that was current: what is pasted in place keeps its distance from it. */
  artboard: DrawBox
}
export interface ReadPayload extends DrawParts {
  bounds: DrawBox
  artboard: DrawBox
  /** Of kinds that only a newer release knows. */
  dropped: number
}

const EMPTY: DrawBox = { x: 0, y: 0, w: 0, h: 0 }
export function boundsOfNodes(nodes: readonly DrawNode[]): DrawBox {
  const reach = new Reach()
  for (const node of nodes) {
    const own = factsOf(node).bounds
    if (own) reach.addBox(own)
  }
  return reach.box ?? EMPTY
}

interface Used {
  assets: Set<string>
  swatches: Set<string>
}
/** Of the paths alone it is known that they name nothing. */
function collectUsed(value: unknown, used: Used): void {
  if (typeof value !== 'object' || value === null) return
  const { assetId, id, type } = value as Record<string, unknown>
  if (typeof assetId === 'string') used.assets.add(assetId)
  if (type === 'swatch' && typeof id === 'string') used.swatches.add(id)
  for (const [key, inner] of Object.entries(value)) if (key !== 'path') collectUsed(inner, used)
}

/** The chosen objects as they lie on the page, also those inside of groups. */
export function partsOfSelection(doc: DrawDocV2, ids: Iterable<string>): DrawParts | undefined {
  const chosen = new Set(ids)
  const places = findDrawObjects(doc, chosen).filter(({ parents }) => !parents.some((parent) => chosen.has(parent.id)))
  const nodes = places.flatMap((place) => broughtInto(place, IDENTITY) ?? [])
  if (!nodes.length) return undefined
  const used: Used = { assets: new Set(), swatches: new Set() }
  collectUsed(nodes, used)
  return {
    nodes,
    assets: Object.fromEntries(Object.entries(doc.assets).filter(([id]) => used.assets.has(id))),
    swatches: doc.swatches.filter(({ id }) => used.swatches.has(id)),
  }
}

export interface CopiedDrawing {
  payload: DrawingPayload
  json: string
  svg: string
  size: { w: number; h: number }
}
export function buildDrawingPayload(doc: DrawDocV2, ids: Iterable<string>): CopiedDrawing | undefined {
  const parts = partsOfSelection(doc, ids)
  if (!parts) return undefined
  const { h, w, x, y } = activeArtboard(doc)
  const payload: DrawingPayload = {
    kind: DRAWING_KIND,
    version: DRAWING_VERSION,
    bounds: boundsOfNodes(parts.nodes),
    artboard: { x, y, w, h },
    ...parts,
  }
  const picture = drawToSvg({ objects: parts.nodes, assets: parts.assets, swatches: parts.swatches })
  const { height = 1, svg = '', width = 1 } = picture ?? {}
  return { payload, json: JSON.stringify(payload), svg, size: { w: width, h: height } }
}

const boxOf = (value: unknown): DrawBox => {
  const raw = isObject(value) ? value : {}
  const side = (name: string, otherwise: number) => (isNumber(raw[name]) ? Number(raw[name]) : otherwise)
  return { x: side('x', 0), y: side('y', 0), w: side('w', 1), h: side('h', 1) }
}

/** Everything is read anew: any page can write such a form. */
export function parseDrawingPayload(value: unknown): ReadPayload | undefined {
  if (!isObject(value) || value.kind !== DRAWING_KIND || !Array.isArray(value.nodes)) return undefined
  const artboard = boxOf(value.artboard)
  const doc = normalizeDrawDoc({
    schemaVersion: 2,
    minWriterVersion: 2,
    artboards: [{ id: 'clipboard', name: 'Clipboard', ...artboard, background: { type: 'none' } }],
    layers: [{ id: 'clipboard', kind: 'vector', name: 'Clipboard', objects: value.nodes }],
    assets: isObject(value.assets) ? value.assets : {},
    swatches: Array.isArray(value.swatches) ? value.swatches : [],
  })
  const [layer] = doc.layers
  const all = layer?.kind === 'vector' ? layer.objects : []
  const nodes = all.filter(({ type }) => type !== 'opaque')
  const dropped = all.length - nodes.length
  if (!nodes.length) return { nodes, assets: {}, swatches: [], bounds: EMPTY, artboard, dropped }
  return { nodes, assets: doc.assets, swatches: doc.swatches, bounds: boundsOfNodes(nodes), artboard, dropped }
}

export function leftOut(count: number): string | undefined {
  return count ? `${counted(count, 'object')} made in a newer OmbrixDraw ${count === 1 ? 'was' : 'were'} left out.` : undefined
}

const DEEPEST = 200
export function remapSwatchRefs<Value>(value: Value, ids: ReadonlyMap<string, string>, depth = 0): Value {
  if (!ids.size || typeof value !== 'object' || value === null || depth > DEEPEST) return value
  if (Array.isArray(value)) {
    const list = value.map((entry) => remapSwatchRefs(entry, ids, depth + 1))
    return (list.every((entry, at) => entry === value[at]) ? value : list) as Value
  }
  const record = value as Record<string, unknown>
  const renamed = record.type === 'swatch' && typeof record.id === 'string' ? ids.get(record.id) : undefined
  const entries = Object.entries(record).map(([key, field]): [string, unknown] => {
    if (key === 'id' && renamed !== undefined) return [key, renamed]
    return [key, key === 'path' ? field : remapSwatchRefs(field, ids, depth + 1)]
  })
  return entries.every(([key, field]) => field === record[key]) ? value : (Object.fromEntries(entries) as Value)
}

function withAssetIds(node: DrawNode, ids: ReadonlyMap<string, string>): DrawNode {
  if (node.type === 'group') return { ...node, children: node.children.map((child) => withAssetIds(child, ids)) }
  const id = node.type === 'image' ? ids.get(node.assetId) : undefined
  return node.type === 'image' && id !== undefined ? { ...node, assetId: id } : node
}
const isSameColour = (a: DrawSwatch, b: DrawSwatch): boolean => a.color.toLowerCase() === b.color.toLowerCase()

/** Pictures and colours that are there already are used again. */
export function mergeDrawingAssets(doc: DrawDocV2, pasted: DrawParts): { doc: DrawDocV2; nodes: DrawNode[] } {
  const pictures = new Map<string, string>()
  const assets = new Map(Object.entries(doc.assets))
  for (const [key, asset] of Object.entries(pasted.assets)) {
    const id = assetIdFor(asset.dataUrl)
    if (!assets.has(id)) assets.set(id, asset)
    if (id !== key) pictures.set(key, id)
  }
  const colours = new Map<string, string>()
  const swatches = [...doc.swatches]
  for (const swatch of pasted.swatches) {
    const own = swatches.find(({ id }) => id === swatch.id)
    if (own && isSameColour(own, swatch)) continue
    const same = swatches.find((one) => one.name === swatch.name && isSameColour(one, swatch))
    if (same) {
      colours.set(swatch.id, same.id)
      continue
    }
    const id = own ? drawId('swatch') : swatch.id
    if (own) colours.set(swatch.id, id)
    swatches.push({ ...swatch, id })
  }
  const nodes = pasted.nodes.map((node) => copyWithFreshIds(remapSwatchRefs(pictures.size ? withAssetIds(node, pictures) : node, colours)))
  const isSame = assets.size === Object.keys(doc.assets).length && swatches.length === doc.swatches.length
  return { doc: isSame ? doc : { ...doc, assets: Object.fromEntries(assets), swatches }, nodes }
}
