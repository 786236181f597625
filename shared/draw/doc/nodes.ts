// Reading the objects of a drawing, in the form of version 2 and in the older one. Whatever is stored becomes a whole object, is
// dropped, or is kept untouched when its type is of a newer release.
import { isObject } from '../../records/common.ts'
import { blendOf, matrix, normAppearance } from './appearance.ts'
import { type DrawAssets, isDrawImageSrc, putAsset } from './assets.ts'
import { extras } from './fields.ts'
import { safeId } from './ids.ts'
import { INK, NO_PAINT, normDrawPaint, normDrawStroke, normPaint, normStroke, solid } from './paints.ts'
import { normDrawPath } from './paths.ts'
import type {
  DrawGroup,
  DrawNode,
  DrawOpaque,
  DrawPaint,
  DrawPathObject,
  DrawStroke,
  DrawText,
  DrawWidget,
  ShapeKind,
  V1Image,
  V1Object,
} from './types.ts'
import { type Draft, isNumber, type Stored, storedList, unit01 } from './values.ts'

/** Groups deeper than this are not read: it bounds every later pass over the tree as well. */
export const MAX_GROUP_DEPTH = 64
export const DRAW_OBJECT_TYPES = ['path', 'text', 'image', 'widget'] as const
export const DRAW_NODE_TYPES = [...DRAW_OBJECT_TYPES, 'group'] as const
export const SHAPE_KINDS: readonly ShapeKind[] = ['rect', 'roundRect', 'ellipse', 'polygon', 'star', 'line', 'pencil', 'pen', 'path']

const BASE_KEYS = ['id', 'type', 'name', 'opacity', 'blend', 'locked', 'hidden', 'appearance']
const keys = (...own: string[]): ReadonlySet<string> => new Set([...BASE_KEYS, ...own])
export const KNOWN_KEYS = {
  path: keys('path', 'fill', 'stroke', 'shapeKind', 'cornerRadius', 'sides', 'innerRatio'),
  text: keys(
    ...['x', 'y', 'w', 'rotation', 'transform', 'text', 'fontFamily', 'fontSize', 'fontWeight', 'italic', 'align'],
    ...['lineHeight', 'letterSpacing', 'fill', 'stroke', 'lines'],
  ),
  image: keys('x', 'y', 'w', 'h', 'rotation', 'transform', 'assetId', 'src', 'alt'),
  widget: keys('x', 'y', 'w', 'h', 'rotation', 'transform', 'widgetId', 'embedDisplay'),
  group: keys('children', 'clip', 'transform'),
} as const

/** The pictures of the drawing that is being read; inline ones are filed on the way. */
export interface ReadContext {
  assets: DrawAssets
}

interface PaintRules {
  paint: (raw: unknown, otherwise: DrawPaint) => DrawPaint
  stroke: (raw: unknown) => DrawStroke | undefined
}
const OLDER: PaintRules = { paint: normDrawPaint, stroke: normDrawStroke }
const NEWER: PaintRules = { paint: normPaint, stroke: normStroke }

function commonFields(raw: Stored) {
  return {
    ...(typeof raw.name === 'string' && { name: raw.name }),
    ...(typeof raw.opacity === 'number' && { opacity: unit01(raw.opacity, 1) }),
    ...blendOf(raw.blend),
    ...(raw.locked === true && { locked: true as const }),
    ...(raw.hidden === true && { hidden: true as const }),
  }
}
const number = (value: unknown, otherwise: number): number => (isNumber(value) ? value : otherwise)
const atLeast = (least: number, value: unknown, otherwise: number): number => Math.max(least, number(value, otherwise))

function placeFields(raw: Stored) {
  return { x: number(raw.x, 0), y: number(raw.y, 0), ...(isNumber(raw.rotation) && { rotation: raw.rotation }) }
}

type Own<Kind extends { id: string }> = Omit<Kind, 'id' | 'type' | 'x' | 'y' | 'rotation'>

function textFields(raw: Stored, { paint, stroke }: PaintRules): Own<DrawText> {
  const made: Draft<Own<DrawText>> = {
    w: atLeast(8, raw.w, 200),
    text: typeof raw.text === 'string' ? raw.text : '',
    fontSize: atLeast(1, raw.fontSize, 48),
    fill: paint(raw.fill, solid(INK)),
  }
  if (typeof raw.fontFamily === 'string') made.fontFamily = raw.fontFamily
  if (isNumber(raw.fontWeight)) made.fontWeight = raw.fontWeight
  if (raw.italic === true) made.italic = true
  if (raw.align === 'center' || raw.align === 'right') made.align = raw.align
  if (isNumber(raw.lineHeight)) made.lineHeight = raw.lineHeight
  if (isNumber(raw.letterSpacing)) made.letterSpacing = raw.letterSpacing
  if (Array.isArray(raw.lines)) made.lines = raw.lines.filter((line) => typeof line === 'string')
  const line = stroke(raw.stroke)
  if (line) made.stroke = line
  return made
}

const WIDGET_ID = /^[\w:-]{1,200}$/
function widgetFields(raw: Stored): Own<DrawWidget> | undefined {
  if (typeof raw.widgetId !== 'string' || !WIDGET_ID.test(raw.widgetId)) return undefined
  return {
    w: atLeast(1, raw.w, 320),
    h: atLeast(1, raw.h, 240),
    widgetId: raw.widgetId,
    ...(raw.embedDisplay === 'object' && { embedDisplay: 'object' as const }),
  }
}

function pathFields(raw: Stored, { paint, stroke }: PaintRules): Own<DrawPathObject> | undefined {
  const path = normDrawPath(raw.path)
  if (!path.subpaths.length) return undefined
  const made: Draft<Own<DrawPathObject>> = { path, fill: paint(raw.fill, NO_PAINT) }
  const line = stroke(raw.stroke)
  if (line) made.stroke = line
  const shapeKind = SHAPE_KINDS.find((kind) => kind === raw.shapeKind)
  if (shapeKind) made.shapeKind = shapeKind
  for (const field of ['cornerRadius', 'sides', 'innerRatio'] as const) {
    const value = raw[field]
    if (isNumber(value)) made[field] = value
  }
  return made
}

const imageSize = (raw: Stored) => ({ w: atLeast(1, raw.w, 200), h: atLeast(1, raw.h, 200) })
const altOf = (raw: Stored) => (typeof raw.alt === 'string' ? { alt: raw.alt } : undefined)

function opaque(id: string, raw: Stored): DrawOpaque {
  if (raw.type === 'opaque' && typeof raw.raw === 'object' && raw.raw !== null && typeof raw.originalType === 'string')
    return { id, type: 'opaque', originalType: raw.originalType, raw: raw.raw }
  return { id, type: 'opaque', originalType: String(raw.type), raw }
}

function pictureOf(raw: Stored, context: ReadContext): string | undefined {
  if (typeof raw.assetId === 'string' && Object.hasOwn(context.assets, raw.assetId)) return raw.assetId
  if (!isDrawImageSrc(raw.src)) return undefined
  const { assets, id } = putAsset(context.assets, raw.src)
  context.assets = assets
  return id
}

export function normNode(raw: unknown, context: ReadContext, depth: number): DrawNode | undefined {
  if (!isObject(raw)) return undefined
  const id = safeId(raw.id, 'obj')
  const type = DRAW_NODE_TYPES.find((known) => known === (raw.type ?? 'path'))
  if (!type) return opaque(id, raw)
  const appearance = normAppearance(raw.appearance)
  const common = { ...extras(raw, KNOWN_KEYS[type], 'node'), id, ...commonFields(raw), ...(appearance && { appearance }) }
  const ownMatrix = type === 'path' ? undefined : matrix(raw.transform)
  const transform = ownMatrix && { transform: ownMatrix }
  switch (type) {
    case 'group': {
      if (depth >= MAX_GROUP_DEPTH) return undefined
      const children = normNodes(raw.children, context, depth + 1)
      return { ...common, type, children, ...(raw.clip === true && { clip: true }), ...transform } satisfies DrawGroup
    }
    case 'text':
      return { ...common, type, ...placeFields(raw), ...transform, ...textFields(raw, NEWER) }
    case 'image': {
      const assetId = pictureOf(raw, context)
      return assetId === undefined
        ? undefined
        : { ...common, type, ...placeFields(raw), ...transform, ...imageSize(raw), assetId, ...altOf(raw) }
    }
    case 'widget': {
      const own = widgetFields(raw)
      return own && { ...common, type, ...placeFields(raw), ...transform, ...own }
    }
    case 'path': {
      const own = pathFields(raw, NEWER)
      return own && { ...common, type, ...own }
    }
  }
}
export function normNodes(raw: unknown, context: ReadContext, depth: number): DrawNode[] {
  const nodes: DrawNode[] = []
  for (const entry of storedList(raw)) {
    const node = normNode(entry, context, depth)
    if (node) nodes.push(node)
  }
  return nodes
}

/** Gives the picture of a stored asset id. */
export type AssetLookup = (id: unknown) => string | undefined
export const NO_ASSETS: AssetLookup = () => undefined

/** An object of the older body: it carries nothing over, and its picture stands in it. */
export function normObject(raw: unknown, lookup: AssetLookup = NO_ASSETS): V1Object | undefined {
  if (!isObject(raw)) return undefined
  const id = safeId(raw.id, 'obj')
  const type = DRAW_OBJECT_TYPES.find((known) => known === (raw.type ?? 'path'))
  if (!type) return opaque(id, raw)
  const common = { id, ...commonFields(raw) }
  switch (type) {
    case 'text':
      return { ...common, type, ...placeFields(raw), ...textFields(raw, OLDER) }
    case 'widget': {
      const own = widgetFields(raw)
      return own && { ...common, type, ...placeFields(raw), ...own }
    }
    case 'image': {
      const src = isDrawImageSrc(raw.src) ? raw.src : lookup(raw.assetId)
      return src === undefined
        ? undefined
        : ({ ...common, type, ...placeFields(raw), ...imageSize(raw), src, ...altOf(raw) } satisfies V1Image)
    }
    case 'path': {
      const own = pathFields(raw, OLDER)
      return own && { ...common, type, ...own }
    }
  }
}
