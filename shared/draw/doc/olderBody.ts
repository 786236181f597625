// The older form of a drawing: its reader, the blank one that every drawing begins as, and the way up to version 2.
import { isObject } from '../../records/common.ts'
import { type DrawAssets, isDrawImageSrc, putAsset } from './assets.ts'
import { artboardSide, layerFields, vectorLayer } from './layers.ts'
import { type AssetLookup, normObject } from './nodes.ts'
import { NO_PAINT, normDrawPaint, solid } from './paints.ts'
import type { DrawBodyV1, DrawDocV2, DrawLayer, DrawNode, V1RasterLayer, V1VectorLayer } from './types.ts'
import { isNumber, type Stored, storedList } from './values.ts'

export const DRAW_SCHEMA_VERSION = 1
export const CSS_DPI = 96
export const V1_ARTBOARD_ID = 'artboard-1'
export const V1_ARTBOARD_NAME = 'Artboard 1'
export const WHITE = '#ffffff'

export type DrawSizeCategory = 'canvas' | 'print' | 'screen' | 'icon'
export interface DrawSizePreset {
  id: string
  label: string
  category: DrawSizeCategory
  w: number
  h: number
  transparent?: true
}
export const DRAW_SIZES: readonly DrawSizePreset[] = [
  { id: 'square-2048', label: 'Square canvas', category: 'canvas', w: 2048, h: 2048 },
  { id: 'landscape-1920', label: 'Landscape', category: 'canvas', w: 1920, h: 1080 },
  { id: 'portrait-1080', label: 'Portrait', category: 'canvas', w: 1080, h: 1350 },
  { id: 'wide-3840', label: 'Wide (4K)', category: 'canvas', w: 3840, h: 2160 },
  { id: 'a4-print', label: 'A4 at 150dpi', category: 'print', w: 1240, h: 1754 },
  { id: 'letter-print', label: 'US Letter at 150dpi', category: 'print', w: 1275, h: 1650 },
  { id: 'poster-print', label: 'Poster A3 at 150dpi', category: 'print', w: 1754, h: 2480 },
  { id: 'web-banner', label: 'Web banner', category: 'screen', w: 1600, h: 500 },
  { id: 'social-post', label: 'Social post', category: 'screen', w: 1080, h: 1080 },
  { id: 'story', label: 'Story / Reel', category: 'screen', w: 1080, h: 1920 },
  { id: 'icon-1024', label: 'App icon', category: 'icon', w: 1024, h: 1024, transparent: true },
  { id: 'icon-512', label: 'Logo mark', category: 'icon', w: 512, h: 512, transparent: true },
]
export const findDrawSize = (id: string): DrawSizePreset | undefined => DRAW_SIZES.find((size) => size.id === id)

export function assetLookup(assets: unknown): AssetLookup {
  return (id) => {
    const entry = isObject(assets) && typeof id === 'string' && Object.hasOwn(assets, id) ? assets[id] : undefined
    return isObject(entry) && isDrawImageSrc(entry.dataUrl) ? entry.dataUrl : undefined
  }
}

function readLayer(entry: unknown, index: number, lookup: AssetLookup): V1VectorLayer | V1RasterLayer {
  const raw = isObject(entry) ? entry : {}
  const common = layerFields(raw, index)
  if (raw.kind === 'raster') return { ...common, kind: 'raster', src: isDrawImageSrc(raw.src) ? raw.src : (lookup(raw.assetId) ?? '') }
  const objects = storedList(raw.objects)
    .map((object) => normObject(object, lookup))
    .filter((object) => object !== undefined)
  return { ...common, kind: 'vector', objects }
}

/** A drawing of version 2 given to this reader keeps only the size and the ground of its first artboard. */
export function normalizeDrawBody(stored: unknown): DrawBodyV1 {
  const raw: Stored = typeof stored === 'object' && stored !== null ? (stored as Stored) : {}
  const lookup = assetLookup(raw.assets)
  const read = storedList(raw.layers).map((layer, index) => readLayer(layer, index, lookup))
  const layers = read.length ? read : [vectorLayer('Layer 1') as V1VectorLayer]
  const first = storedList(raw.artboards)[0]
  const board: Stored = isObject(first) ? first : {}
  const active = layers.find(({ id }) => id === raw.activeLayerId) ?? layers.at(-1)
  return {
    schemaVersion: DRAW_SCHEMA_VERSION,
    width: artboardSide(raw.width ?? board.w, 1920),
    height: artboardSide(raw.height ?? board.h, 1080),
    background: normDrawPaint(raw.background ?? board.background, solid(WHITE)),
    layers,
    activeLayerId: active?.id ?? '',
    ...(isNumber(raw.dpi) && raw.dpi > 0 && { dpi: Math.round(raw.dpi) }),
  }
}

export function blankDrawBody({ category, w, h, transparent }: DrawSizePreset): DrawBodyV1 {
  const layer = vectorLayer('Layer 1') as V1VectorLayer
  return {
    schemaVersion: DRAW_SCHEMA_VERSION,
    width: w,
    height: h,
    background: transparent ? NO_PAINT : solid(WHITE),
    layers: [layer],
    activeLayerId: layer.id,
    dpi: category === 'print' ? 150 : 72,
  }
}

export const drawDpi = ({ dpi }: { dpi?: unknown }): number => (isNumber(dpi) && dpi > 0 ? dpi : CSS_DPI)

/** A copy in which one key stands in the place of another, or nothing in its place. */
export function swapKey(record: object, from: string, to: string, value: unknown): Stored {
  const entries = Object.entries(record)
  if (!Object.hasOwn(record, from) && value !== undefined) entries.push([from, value])
  return Object.fromEntries(entries.flatMap(([key, own]) => (key !== from ? [[key, own]] : value === undefined ? [] : [[to, value]])))
}

/** Takes a body that was read already. */
export function v1ToV2(body: DrawBodyV1): DrawDocV2 {
  let assets: DrawAssets = {}
  const filed = (record: object, src: string): Stored => {
    if (!src) return swapKey(record, 'src', 'assetId', undefined)
    const put = putAsset(assets, src)
    assets = put.assets
    return swapKey(record, 'src', 'assetId', put.id)
  }
  const layers = body.layers.map((layer): DrawLayer => {
    if (layer.kind === 'raster') return filed(layer, layer.src) as unknown as DrawLayer
    if (!layer.objects.some(({ type }) => type === 'image')) return layer as DrawLayer
    const objects = layer.objects.map((object) =>
      'src' in object ? (filed(object, object.src) as unknown as DrawNode) : (object as DrawNode),
    )
    return { ...layer, objects }
  })
  const { activeLayerId, background, dpi, height: h, width: w } = body
  return {
    schemaVersion: 2,
    minWriterVersion: 2,
    artboards: [{ id: V1_ARTBOARD_ID, name: V1_ARTBOARD_NAME, x: 0, y: 0, w, h, background }],
    activeArtboardId: V1_ARTBOARD_ID,
    layers,
    activeLayerId,
    assets,
    swatches: [],
    guides: [],
    settings: dpi === undefined ? {} : { dpi },
  }
}
