// Whether a stored drawing may be changed here, and in which of its two forms it is written back.
import { isObject } from '../../records/common.ts'
import { isKnownEffect } from './appearance.ts'
import { assetSrc } from './assets.ts'
import { DRAW_NODE_TYPES, DRAW_OBJECT_TYPES, MAX_GROUP_DEPTH } from './nodes.ts'
import { DOC_KEYS, DRAW_DOC_VERSION, declaredSchema } from './normalise.ts'
import { DRAW_SCHEMA_VERSION, swapKey, V1_ARTBOARD_ID, V1_ARTBOARD_NAME } from './olderBody.ts'
import type { DrawBodyV1, DrawDocV2, DrawLayer, DrawNode, DrawPaint, DrawStroke, V1RasterLayer, V1VectorLayer } from './types.ts'
import { isNumber, type Stored, storedList } from './values.ts'

export type ReadOnlyReason = 'newer-schema' | 'unknown-objects' | 'unknown-layers'
export interface DrawCompatibility {
  readOnly: boolean
  reasons: readonly ReadOnlyReason[]
  schemaVersion: number
  minWriterVersion: number
  /** What is not known here, each kind once. */
  unknownTypes: readonly string[]
  unknownCount: number
}

/** Takes the body as it is stored: reading it first would hide what is not known. */
export function drawDocCompatibility(stored: unknown): DrawCompatibility {
  const raw: Stored = typeof stored === 'object' && stored !== null ? (stored as Stored) : {}
  const schemaVersion = declaredSchema(raw)
  const { minWriterVersion: writer } = raw
  const minWriterVersion = isNumber(writer) && writer >= 1 ? Math.floor(writer) : schemaVersion
  const known: readonly string[] = schemaVersion >= 2 || 'artboards' in raw ? DRAW_NODE_TYPES : DRAW_OBJECT_TYPES
  const unknownTypes = new Set<string>()
  let unknownCount = 0
  let hasUnknownLayers = false
  const note = (label: string) => {
    unknownTypes.add(label)
    unknownCount++
  }
  const visit = (list: unknown, depth: number) => {
    for (const entry of storedList(list)) {
      if (!isObject(entry)) continue
      const type = entry.type ?? 'path'
      // The reader drops groups that lie deeper, so saving would lose them.
      if (typeof type !== 'string' || !known.includes(type) || (type === 'group' && depth >= MAX_GROUP_DEPTH)) {
        note(String(type))
        continue
      }
      if (isObject(entry.appearance))
        for (const effect of storedList(entry.appearance.effects))
          if (isObject(effect) && typeof effect.kind === 'string' && !isKnownEffect(effect.kind)) note(`effect:${effect.kind}`)
      if (type === 'group') visit(entry.children, depth + 1)
    }
  }
  for (const layer of storedList(raw.layers)) {
    if (!isObject(layer)) continue
    if (layer.kind !== undefined && layer.kind !== 'vector' && layer.kind !== 'raster') hasUnknownLayers = true
    visit(layer.objects, 0)
  }
  const reasons: ReadOnlyReason[] = []
  if (Math.max(schemaVersion, minWriterVersion) > DRAW_DOC_VERSION) reasons.push('newer-schema')
  if (unknownCount) reasons.push('unknown-objects')
  if (hasUnknownLayers) reasons.push('unknown-layers')
  return { readOnly: reasons.length > 0, reasons, schemaVersion, minWriterVersion, unknownTypes: [...unknownTypes], unknownCount }
}

/** A drawing of a newer release is never replaced by one that lost what this release cannot read. */
export const refusesDrawDocOverwrite = (stored: unknown, incoming: unknown): boolean =>
  drawDocCompatibility(stored).readOnly && !drawDocCompatibility(incoming).readOnly

// What the older form can hold. A key that its reader does not know would be lost without a word.
const LAYER_KEYS = new Set(['id', 'kind', 'name', 'visible', 'locked', 'opacity', 'blend', 'objects', 'assetId'])
const BASE = ['id', 'type', 'name', 'opacity', 'blend', 'locked', 'hidden']
const V1_OBJECT_KEYS: Readonly<Record<string, ReadonlySet<string>>> = {
  path: new Set([...BASE, 'path', 'fill', 'stroke', 'shapeKind', 'cornerRadius', 'sides', 'innerRatio']),
  text: new Set([
    ...BASE,
    ...['x', 'y', 'w', 'rotation', 'text', 'fontSize', 'fontFamily', 'fontWeight', 'italic', 'align', 'lineHeight'],
    ...['letterSpacing', 'lines', 'fill', 'stroke'],
  ]),
  image: new Set([...BASE, 'x', 'y', 'w', 'h', 'rotation', 'assetId', 'alt']),
  widget: new Set([...BASE, 'x', 'y', 'w', 'h', 'rotation', 'widgetId', 'embedDisplay']),
}
function strangeKey(record: object, known: ReadonlySet<string>): string | undefined {
  for (const key in record) if (!known.has(key) && (record as Stored)[key] !== undefined) return key
  return undefined
}

function v1PaintOk(paint: DrawPaint): boolean {
  if (paint.type === 'swatch') return false
  if (paint.type === 'linear') return !paint.from && !paint.to
  return paint.type !== 'radial' || (!paint.center && paint.radius === undefined && !paint.focal)
}
const v1StrokeOk = (stroke: DrawStroke | undefined): boolean => !stroke || v1PaintOk(stroke.paint)

function objectBlocker(object: DrawNode, doc: DrawDocV2): string | undefined {
  const known = V1_OBJECT_KEYS[object.type]
  if (!known) return `a ${object.type}`
  const key = strangeKey(object, known)
  if (key !== undefined) return `${object.type} field "${key}"`
  if ((object.type === 'path' || object.type === 'text') && !(v1PaintOk(object.fill) && v1StrokeOk(object.stroke)))
    return 'a paint v1 cannot draw'
  return object.type === 'image' && !assetSrc(doc.assets, object.assetId) ? 'an image whose bytes are missing' : undefined
}
function findLayerBlocker(layer: DrawLayer, doc: DrawDocV2): string | undefined {
  const key = strangeKey(layer, LAYER_KEYS)
  if (key !== undefined) return `layer field "${key}"`
  if (layer.kind === 'raster')
    return layer.assetId !== undefined && !assetSrc(doc.assets, layer.assetId) ? 'a paint layer whose pixels are missing' : undefined
  for (const object of layer.objects) {
    const blocker = objectBlocker(object, doc)
    if (blocker !== undefined) return blocker
  }
  return undefined
}

interface LayerVerdict {
  assets: DrawDocV2['assets']
  blocker: string | undefined
}
// Asked with every change, so a layer that stayed the same is not gone through again.
const verdicts = new WeakMap<DrawLayer, LayerVerdict>()
function layerBlocker(layer: DrawLayer, doc: DrawDocV2): string | undefined {
  let verdict = verdicts.get(layer)
  if (verdict?.assets !== doc.assets) {
    verdict = { assets: doc.assets, blocker: findLayerBlocker(layer, doc) }
    verdicts.set(layer, verdict)
  }
  return verdict.blocker
}

/** What the older form cannot hold, as the end of "it has …". Nothing when it can be written so. */
export function v1Blocker(doc: DrawDocV2): string | undefined {
  const key = strangeKey(doc, DOC_KEYS)
  if (key !== undefined) return `document field "${key}"`
  const [board, another] = doc.artboards
  if (!board || another) return `${doc.artboards.length} artboards`
  if (board.x !== 0 || board.y !== 0) return 'an artboard that is not at the origin'
  if (board.id !== V1_ARTBOARD_ID || board.name !== V1_ARTBOARD_NAME || board.presetId !== undefined) return 'a named artboard'
  if (!v1PaintOk(board.background)) return 'an artboard background v1 cannot draw'
  if (doc.activeArtboardId !== undefined && doc.activeArtboardId !== V1_ARTBOARD_ID) return 'an active artboard'
  if (doc.swatches.length) return 'swatches'
  if (doc.guides.length) return 'guides'
  const setting = strangeKey(doc.settings, new Set(['dpi']))
  if (setting !== undefined) return `the "${setting}" setting`
  if (doc.minWriterVersion > 2) return 'a newer writer requirement'
  for (const layer of doc.layers) {
    const blocker = layerBlocker(layer, doc)
    if (blocker !== undefined) return blocker
  }
  return undefined
}

function olderLayer(layer: DrawLayer, { assets }: DrawDocV2): V1VectorLayer | V1RasterLayer {
  const withSource = (record: object, assetId: string | undefined) => swapKey(record, 'assetId', 'src', assetSrc(assets, assetId) ?? '')
  if (layer.kind === 'raster') {
    if (layer.assetId !== undefined) return withSource(layer, layer.assetId) as unknown as V1RasterLayer
    return { ...layer, src: '' }
  }
  if (!layer.objects.some(({ type }) => type === 'image')) return layer as V1VectorLayer
  const objects = layer.objects.map((object) => (object.type === 'image' ? withSource(object, object.assetId) : object))
  return { ...layer, objects } as unknown as V1VectorLayer
}

export function v2ToV1(doc: DrawDocV2): DrawBodyV1 {
  const blocker = v1Blocker(doc)
  const [board] = doc.artboards
  if (blocker !== undefined || !board) throw new Error(`This drawing cannot be saved in the older format: it has ${blocker}.`)
  return {
    schemaVersion: DRAW_SCHEMA_VERSION,
    width: board.w,
    height: board.h,
    background: board.background,
    layers: doc.layers.map((layer) => olderLayer(layer, doc)),
    activeLayerId: doc.activeLayerId,
    ...(doc.settings.dpi !== undefined && { dpi: doc.settings.dpi }),
  }
}
