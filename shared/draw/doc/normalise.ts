// The one reader of drawings. Whatever JSON it is given, a whole drawing comes out; what a newer release wrote is carried over.
import { isObject } from '../../records/common.ts'
import { isDrawImageSrc, normAssets, putAsset } from './assets.ts'
import { safeCssColor } from './colours.ts'
import { extras, registerDrawField } from './fields.ts'
import { drawId, isSafeDrawId, safeId } from './ids.ts'
import { artboardSide, layerFields, vectorLayer } from './layers.ts'
import { normNodes, type ReadContext } from './nodes.ts'
import { normalizeDrawBody, v1ToV2, WHITE } from './olderBody.ts'
import { normPaint, solid } from './paints.ts'
import type { DrawArtboard, DrawBox, DrawDocV2, DrawGuide, DrawLayer, DrawSettings, DrawSwatch } from './types.ts'
import { type Draft, isNumber, type Stored, storedList } from './values.ts'

/** What this release writes. Drawings that declare more are only looked at. */
export const DRAW_DOC_VERSION = 2
export const UNITS = ['px', 'pt', 'mm', 'in', 'pc'] as const

export const DOC_KEYS: ReadonlySet<string> = new Set([
  ...['schemaVersion', 'minWriterVersion', 'artboards', 'activeArtboardId', 'layers', 'activeLayerId'],
  ...['assets', 'swatches', 'guides', 'settings'],
])
const LAYER_KEYS: ReadonlySet<string> = new Set([
  ...['id', 'kind', 'name', 'visible', 'locked', 'opacity', 'blend', 'objects', 'assetId', 'src', 'color', 'template'],
])
const ARTBOARD_KEYS: ReadonlySet<string> = new Set(['id', 'name', 'x', 'y', 'w', 'h', 'background', 'presetId'])

const MAX_SIDE = 16_384
const MAX_POS = 1_000_000
/** The part of the canvas that a painted layer covers. */
export function normPaintFrame(raw: unknown): DrawBox | undefined {
  if (!isObject(raw)) return undefined
  const { x, y, w, h } = raw
  if (!isNumber(x) || !isNumber(y) || !isNumber(w) || !isNumber(h)) return undefined
  const frame = { x: Math.round(x), y: Math.round(y), w: Math.round(w), h: Math.round(h) }
  if (Math.abs(frame.x) > MAX_POS || Math.abs(frame.y) > MAX_POS) return undefined
  const fits = frame.w >= 1 && frame.h >= 1 && frame.w <= MAX_SIDE && frame.h <= MAX_SIDE
  return fits ? frame : undefined
}
registerDrawField('layer', 'frame', normPaintFrame)

export function normLayer(entry: unknown, index: number, context: ReadContext): DrawLayer {
  const raw = isObject(entry) ? entry : {}
  const common = { ...extras(raw, LAYER_KEYS, 'layer'), ...layerFields(raw, index) }
  if (raw.kind === 'raster') {
    let assetId = typeof raw.assetId === 'string' && Object.hasOwn(context.assets, raw.assetId) ? raw.assetId : undefined
    if (assetId === undefined && isDrawImageSrc(raw.src)) {
      const put = putAsset(context.assets, raw.src)
      context.assets = put.assets
      assetId = put.id
    }
    return { ...common, kind: 'raster', ...(assetId !== undefined && { assetId }) }
  }
  const color = safeCssColor(raw.color, undefined)
  return {
    ...common,
    kind: 'vector',
    objects: normNodes(raw.objects, context, 0),
    ...(color !== undefined && { color }),
    ...(raw.template === true && { template: true as const }),
  }
}

const PRESET_ID = /^[\w-]{1,64}$/
export function normArtboard(raw: unknown, index: number): DrawArtboard | undefined {
  if (!isObject(raw)) return undefined
  return {
    ...extras(raw, ARTBOARD_KEYS, 'artboard'),
    id: safeId(raw.id, 'artboard'),
    name: typeof raw.name === 'string' && raw.name ? raw.name : `Artboard ${index + 1}`,
    x: isNumber(raw.x) ? raw.x : 0,
    y: isNumber(raw.y) ? raw.y : 0,
    w: artboardSide(raw.w, 1920),
    h: artboardSide(raw.h, 1080),
    background: normPaint(raw.background, solid(WHITE)),
    ...(typeof raw.presetId === 'string' && PRESET_ID.test(raw.presetId) && { presetId: raw.presetId }),
  }
}

const MOST_NAME = 200
export function normSwatch(raw: unknown): DrawSwatch | undefined {
  const color = isObject(raw) ? safeCssColor(raw.color, undefined) : undefined
  if (!isObject(raw) || color === undefined) return undefined
  return {
    id: safeId(raw.id, 'swatch'),
    name: typeof raw.name === 'string' ? raw.name.slice(0, MOST_NAME) : '',
    color,
    ...(raw.global === true && { global: true as const }),
    ...(raw.spot === true && { spot: true as const }),
    ...(typeof raw.group === 'string' && { group: raw.group.slice(0, MOST_NAME) }),
  }
}
export function normGuide(raw: unknown): DrawGuide | undefined {
  if (!isObject(raw) || !isNumber(raw.at) || (raw.axis !== 'x' && raw.axis !== 'y')) return undefined
  return {
    id: safeId(raw.id, 'guide'),
    axis: raw.axis,
    at: raw.at,
    ...(isSafeDrawId(raw.artboardId) && { artboardId: raw.artboardId }),
    ...(raw.locked === true && { locked: true as const }),
  }
}

export function normSettings(stored: unknown): DrawSettings {
  const raw = isObject(stored) ? stored : {}
  const settings: Draft<DrawSettings> = {}
  if (isNumber(raw.dpi) && raw.dpi > 0) settings.dpi = Math.round(raw.dpi)
  const units = UNITS.find((unit) => unit === raw.units)
  if (units) settings.units = units
  if (isObject(raw.grid) && isNumber(raw.grid.size) && raw.grid.size > 0) {
    const { size, subdivisions } = raw.grid
    settings.grid = { size, subdivisions: isNumber(subdivisions) && subdivisions >= 1 ? Math.round(subdivisions) : 1 }
  }
  if (isObject(raw.snap)) settings.snap = isNumber(raw.snap.tolerance) && raw.snap.tolerance >= 0 ? { tolerance: raw.snap.tolerance } : {}
  if (isNumber(raw.keyIncrement) && raw.keyIncrement > 0) settings.keyIncrement = raw.keyIncrement
  return settings
}

const readAll = <Kind>(raw: unknown, read: (entry: unknown, index: number) => Kind | undefined): Kind[] =>
  storedList(raw)
    .map(read)
    .filter((entry) => entry !== undefined)

export function normV2(raw: Stored): DrawDocV2 {
  const context: ReadContext = { assets: normAssets(raw.assets) }
  // Before the pictures are handed out: reading layers may file further ones.
  const read = storedList(raw.layers).map((layer, index) => normLayer(layer, index, context))
  const layers = read.length ? read : [vectorLayer('Layer 1')]
  const boards = readAll(raw.artboards, normArtboard)
  const artboards = boards.length
    ? boards
    : [{ id: drawId('artboard'), name: 'Artboard 1', x: 0, y: 0, w: 1920, h: 1080, background: solid(WHITE) }]
  const activeLayer = layers.find(({ id }) => id === raw.activeLayerId) ?? layers.at(-1)
  const activeArtboard = artboards.find(({ id }) => id === raw.activeArtboardId)
  return {
    ...extras(raw, DOC_KEYS, 'doc'),
    schemaVersion: DRAW_DOC_VERSION,
    minWriterVersion: isNumber(raw.minWriterVersion) ? Math.max(2, Math.floor(raw.minWriterVersion)) : 2,
    artboards,
    ...(activeArtboard && { activeArtboardId: activeArtboard.id }),
    layers,
    activeLayerId: activeLayer?.id ?? '',
    assets: context.assets,
    swatches: readAll(raw.swatches, normSwatch),
    guides: readAll(raw.guides, normGuide),
    settings: normSettings(raw.settings),
  }
}

export function declaredSchema(raw: unknown): number {
  const version = isObject(raw) ? raw.schemaVersion : undefined
  return isNumber(version) && version >= 1 ? Math.floor(version) : 1
}
/** Whether a stored body is of the older, single-artboard form. */
export const isOlderBody = (raw: unknown): boolean => declaredSchema(raw) <= 1 && !(isObject(raw) && 'artboards' in raw)

export function normalizeDrawDoc(raw: unknown): DrawDocV2 {
  const record = isObject(raw) ? raw : {}
  return isOlderBody(record) ? v1ToV2(normalizeDrawBody(record)) : normV2(record)
}
