// The way of an SVG file into a drawing: made safe as text, parsed, walked over, and its pictures drawn.
import { type DrawAssets, isDrawImageSrc, putAsset } from '../doc/assets.ts'
import { artboardSide } from '../doc/layers.ts'
import { normalizeDrawDoc } from '../doc/normalise.ts'
import { V1_ARTBOARD_ID, V1_ARTBOARD_NAME } from '../doc/olderBody.ts'
import type { DrawBlend, DrawBox, DrawDocV2, DrawLayer, DrawNode, DrawPaint } from '../doc/types.ts'
import { IDENTITY } from '../geometry/matrix.ts'
import { pathBounds, rectanglePath, transformPathNodes } from '../geometry/path.ts'
import { parseCssColor } from './colours.ts'
import { isCandidate } from './elementKinds.ts'
import { unsupported } from './fallbacks.ts'
import { SvgImporter } from './importer.ts'
import { parseNumberList, parseShare, parseSvgLength } from './lengths.ts'
import { localPath } from './localPath.ts'
import { displayName } from './names.ts'
import { downgradeNodesToV1, gradientToV1 } from './older.ts'
import { readPaint } from './paints.ts'
import type { SvgImportReport } from './report.ts'
import { sanitizeSvgText } from './safety.ts'
import { cascadeDeclarations } from './sheets.ts'
import { INITIAL_STYLE, type SvgComputedStyle } from './styles.ts'
import { parseViewBox, viewBoxTransform } from './transforms.ts'
import { readTree, SVG_SPACE, type SvgElement, type XmlNode } from './tree.ts'
import type { SvgFallback, SvgImportLimits, SvgWalkContext } from './walk.ts'

/** Its message is a whole sentence, or the start of one that the parser ends. */
export class SvgImportError extends Error {}

export interface SvgImportOptions {
  /** The file becomes a drawing of its own, or its art comes into one. */
  mode: 'open' | 'import'
  newId: (prefix: string) => string
  /** "v1" for a drawing that has to stay in its older form. */
  structure?: 'v1' | 'v2'
  limits?: SvgImportLimits
}
export interface ImportedLayer {
  name: string
  nodes: readonly DrawNode[]
  opacity: number
  blend: DrawBlend
  visible: boolean
}
export interface SvgImportResult {
  width: number
  height: number
  layers: ImportedLayer[]
  background?: DrawPaint
  assets: DrawAssets
  fallbacks: readonly SvgFallback[]
  report: SvgImportReport
}
/** Text into a document with namespaces; a parser may throw, or answer with an element that tells the error. */
export type ParseXml = (text: string) => XmlNode

const USUAL = { w: 300, h: 150 }

function sizeOf(root: SvgElement, style: SvgComputedStyle, viewBox: DrawBox | undefined): { w: number; h: number } {
  const read = (name: string, axis: 'x' | 'y') => {
    const text = root.get(name)?.trim()
    return text?.endsWith('%') ? undefined : parseSvgLength(text, axis, { vw: USUAL.w, vh: USUAL.h, fontSize: style.fontSize })
  }
  const otherwise = viewBox ?? USUAL
  const [w, h] = [read('width', 'x'), read('height', 'y')]
  const width = w ?? (h === undefined ? otherwise.w : viewBox ? (h * viewBox.w) / viewBox.h : USUAL.w)
  const height = h ?? (w === undefined ? otherwise.h : viewBox ? (w * viewBox.h) / viewBox.w : USUAL.h)
  return width > 0 && height > 0 ? { w: width, h: height } : { w: otherwise.w, h: otherwise.h }
}

const isNone = (value: string | undefined): boolean => value === undefined || value === 'none'

interface Page {
  importer: SvgImporter
  context: SvgWalkContext
  size: { w: number; h: number }
}
/** The paint of a rectangle that covers the whole drawing and is nothing else. */
function backgroundOf(element: SvgElement, { context, importer, size }: Page): DrawPaint | undefined {
  if (element.name !== 'rect' || element.get('transform') !== undefined) return undefined
  const style = importer.computeStyle(element, context.parent)
  const plain = ['clip-path', 'stroke', 'transform'].every((name) => isNone(style.get(name)))
  const isShown = (style.get('visibility') ?? 'visible') === 'visible' && style.get('display') !== 'none'
  if (!plain || !isShown || (style.get('mix-blend-mode') ?? 'normal') !== 'normal') return undefined
  const local = importer.measured(() => localPath(importer, element, style, context))
  const objectBox = local?.kind === 'rect' ? pathBounds(local.path) : undefined
  const covered = local && objectBox && pathBounds(transformPathNodes(local.path, context.ctm))
  const near = 0.5
  const isWhole =
    covered && covered.x <= near && covered.y <= near && covered.x + covered.w >= size.w - near && covered.y + covered.h >= size.h - near
  if (!objectBox || !isWhole || importer.measured(() => unsupported(importer, element, style)).length) return undefined
  const opacity = parseShare(style.get('fill-opacity'), 1) * parseShare(style.get('opacity'), 1)
  const place = { objectBox: () => objectBox, ctm: context.ctm, target: () => ({ x: 0, y: 0, ...size }) }
  return readPaint(importer, style.get('fill'), opacity, style, place, true).paint
}

const PLAIN = { opacity: 1, blend: 'normal', visible: true } as const

function layerOf(group: SvgElement, at: number, { context, importer }: Page): ImportedLayer {
  const style = importer.computeStyle(group, context.parent)
  const name = displayName(group) ?? `Layer ${at + 1}`
  if (style.get('display') === 'none') return { name, nodes: importer.children(group, context, style), ...PLAIN, visible: false }
  const nodes = importer.children(group, { ...context, depth: 2 }, style)
  const { blend = 'normal', hidden, opacity = 1 } = importer.common(group, style)
  return { name, nodes, opacity, blend, visible: !hidden }
}
function isPlainGroup(element: SvgElement, { context, importer }: Page): boolean {
  if (element.name !== 'g' || element.get('transform') !== undefined) return false
  const style = importer.computeStyle(element, context.parent)
  return ['clip-path', 'mask', 'filter', 'transform'].every((name) => isNone(style.get(name)))
}

/** The file as a whole is masked, clipped or see-through, as a group may be. */
function hasLook(importer: SvgImporter, root: SvgElement, style: SvgComputedStyle): boolean {
  const { blend, opacity } = importer.measured(() => importer.common(root, style))
  return blend !== undefined || opacity !== undefined || !isNone(style.get('clip-path')) || unsupported(importer, root, style).length > 0
}

/** The colour that the file gives its whole page, as a web page has one. */
function groundOf(importer: SvgImporter, root: SvgElement): DrawPaint | undefined {
  const declared = cascadeDeclarations(root, importer.sheets)
  const colour = parseCssColor(declared.get('background-color') ?? declared.get('background'))
  if (!colour?.alpha) return undefined
  return { type: 'solid', color: colour.hex, ...(colour.alpha < 1 && { opacity: Math.round(colour.alpha * 10_000) / 10_000 }) }
}
function groundObject(importer: SvgImporter, fill: DrawPaint, { w, h }: { w: number; h: number }): DrawNode {
  importer.report.counts.paths++
  const path = rectanglePath({ x: 0, y: 0, w, h })
  return { id: importer.newId('obj'), type: 'path', name: 'Background', path, fill, shapeKind: 'rect' }
}

function rootOf(document: XmlNode): XmlNode | undefined {
  for (let node = document.nodeType === 9 ? document.firstChild : document; node; node = node.nextSibling)
    if (node.nodeType === 1) return node
  return undefined
}
/** As browsers tell it: an element in the place of the file or somewhere in it. */
function parserError(root: SvgElement): string | undefined {
  const found = root.name === 'parsererror' ? root : root.elements.find(({ name }) => name === 'parsererror')
  if (!found) return undefined
  const words = [found, ...found.elements].map(({ text }) => text.trim()).filter(Boolean)
  return (words.find((text) => /error on line/i.test(text)) ?? words[0] ?? 'it is damaged').replace(/\s+/g, ' ').slice(0, 200)
}

export function importSvgDocument(document: XmlNode, { mode, newId, limits, structure }: SvgImportOptions): SvgImportResult {
  const importer = new SvgImporter({ newId, isOlder: structure === 'v1', ...(limits && { limits }) })
  const node = rootOf(document)
  if (!node) throw new SvgImportError('This is not a readable SVG file: it is empty')
  const root = readTree(node, 2 * importer.limits.maxElements)
  const fault = parserError(root)
  if (fault !== undefined) throw new SvgImportError(`This is not a readable SVG file: ${fault}`)
  if (root.name !== 'svg' || root.space !== SVG_SPACE) throw new SvgImportError('This file is XML but not SVG.')
  importer.index(root)
  const parent = importer.computeStyle(root, INITIAL_STYLE)
  const viewBox = parseViewBox(root.get('viewBox'))
  const size = sizeOf(root, parent, viewBox)
  const { h: vh, w: vw } = viewBox ?? size
  importer.rootW = vw
  importer.rootH = vh
  importer.rootFontSize = parent.fontSize
  const isSized = ['width', 'height'].every((name) => (parseNumberList(root.get(name) ?? '')[0] ?? 0) > 0)
  if (!viewBox && !isSized)
    importer.note('nosize', `The file does not say how large it is; its page was made ${size.w} × ${size.h}, and art may lie beside it.`)
  importer.page = size
  const ctm = viewBox ? viewBoxTransform(viewBox, { x: 0, y: 0, ...size }, root.get('preserveAspectRatio')) : IDENTITY
  const context: SvgWalkContext = { ctm, parent, vw, vh, depth: 1, useStack: [] }
  const page: Page = { importer, context, size }
  let candidates = root.elements.filter(isCandidate)
  let background: DrawPaint | undefined
  if (mode === 'open' && candidates[0] && !hasLook(importer, root, parent)) {
    background = backgroundOf(candidates[0], page)
    if (background) candidates = candidates.slice(1)
  }
  const isPlain = !hasLook(importer, root, parent)
  const hasLayers = isPlain && mode === 'open' && candidates.length > 0 && candidates.every((element) => isPlainGroup(element, page))
  const nodes = () =>
    isPlain
      ? candidates.flatMap((element) => importer.element(element, context))
      : importer.element(root, { ...context, parent: INITIAL_STYLE, depth: 0 })
  const layers = hasLayers ? candidates.map((group, at) => layerOf(group, at, page)) : [{ name: 'Layer 1', nodes: nodes(), ...PLAIN }]
  const ground = background ? undefined : groundOf(importer, root)
  if (ground && mode === 'open') background = ground
  else if (ground && importer.produce()) layers.unshift({ name: 'Background', nodes: [groundObject(importer, ground, size)], ...PLAIN })
  const { assets, fallbacks, report } = importer
  return { width: size.w, height: size.h, layers, ...(background && { background }), assets, fallbacks, report }
}

/** Throws `SvgSanitizeError` or `SvgImportError`, whose messages are for the user. */
export function importSvgText(text: string, parse: ParseXml, options: SvgImportOptions): SvgImportResult {
  const safe = sanitizeSvgText(text)
  let document: XmlNode
  try {
    document = parse(safe.text)
  } catch (error) {
    const words = error instanceof Error ? (error.message.split('\n')[0] ?? '') : ''
    throw new SvgImportError(`This is not a readable SVG file: ${words.slice(0, 200) || 'it is damaged'}`)
  }
  const result = importSvgDocument(document, options)
  for (const note of safe.notes) result.report.note(`sanitize:${note}`, `${note.charAt(0).toUpperCase()}${note.slice(1)}.`, '', false)
  return options.structure === 'v1' ? lowered(result) : result
}

function lowered(result: SvgImportResult): SvgImportResult {
  const { background, layers, report } = result
  const paint =
    background &&
    gradientToV1(background, () => report.note('v1bg', 'The page gradient was approximated to fit the older drawing format.', ''))
  const flat = layers.map((layer) => ({ ...layer, nodes: downgradeNodesToV1(layer.nodes, report) }))
  return { ...result, ...(paint && { background: paint }), layers: flat }
}

export interface DrawnPart {
  /** A PNG as a data URL. */
  src: string
  /** What it shows, in shares of what was asked for; without a size there is nothing to be seen. */
  part: DrawBox
}
/** Nothing when it could not be drawn. */
export type Rasteriser = (svg: string, width: number, height: number) => Promise<DrawnPart | undefined>
const SHARPNESS = 2
const LONGEST_SIDE = 4096

interface Stored {
  assetId: string
  box: DrawBox
}
function withAssets(nodes: readonly DrawNode[], ids: ReadonlyMap<string, Stored | null>): readonly DrawNode[] {
  return nodes.flatMap((node): DrawNode[] => {
    if (node.type === 'group') {
      const children = withAssets(node.children, ids)
      // What only masks nothing any more is no group.
      return children.length > (node.clip ? 1 : 0) ? [{ ...node, children }] : []
    }
    const stored = node.type === 'image' ? ids.get(node.id) : undefined
    if (stored === undefined) return [node]
    return stored === null || node.type !== 'image' ? [] : [{ ...node, ...stored.box, assetId: stored.assetId }]
  })
}

/** One after the other: each holds a whole picture in memory. */
export async function rasteriseImportFallbacks(result: SvgImportResult, rasterise: Rasteriser): Promise<SvgImportResult> {
  if (!result.fallbacks.length) return result
  let { assets } = result
  const ids = new Map<string, Stored | null>()
  for (const { box, markup, nodeId, reasons } of result.fallbacks) {
    const scale = Math.min(SHARPNESS, LONGEST_SIDE / Math.max(box.w, box.h))
    const [w, h] = [box.w, box.h].map((side) => Math.max(1, Math.round(side * scale))) as [number, number]
    const svg = markup()
    const made = svg && (await rasterise(svg, w, h).catch(() => undefined))
    const { part, src } = made || { src: undefined, part: undefined }
    if (part && isDrawImageSrc(src)) {
      const put = putAsset(assets, src, { w: Math.round(w * part.w), h: Math.round(h * part.h) })
      assets = put.assets
      const shown = { x: box.x + part.x * box.w, y: box.y + part.y * box.h, w: part.w * box.w, h: part.h * box.h }
      ids.set(nodeId, { assetId: put.id, box: shown })
      continue
    }
    ids.set(nodeId, null)
    result.report.counts.images--
    if (part && !(part.w > 0)) continue
    result.report.note(
      'rasterfail',
      `1 element (${reasons.join(', ')}) could not be rasterised and was left out.`,
      '{n} elements could not be rasterised and were left out.',
    )
  }
  return { ...result, assets, fallbacks: [], layers: result.layers.map((layer) => ({ ...layer, nodes: withAssets(layer.nodes, ids) })) }
}

export function buildImportedDrawing(result: SvgImportResult, newId: (prefix: string) => string): DrawDocV2 {
  const [w, h] = [artboardSide(Math.round(result.width), USUAL.w), artboardSide(Math.round(result.height), USUAL.h)]
  if (w !== Math.round(result.width) || h !== Math.round(result.height))
    result.report.note(
      'board',
      `The artboard was resized to ${w} × ${h} (OmbrixDraw artboards are ${artboardSide(0, 1)} to ${artboardSide(1e9, 1)} pixels a side); the art keeps its size.`,
      '',
    )
  const imported = result.layers.length ? result.layers : [{ name: 'Layer 1', nodes: [], ...PLAIN }]
  const layers = imported.map(({ blend, name, nodes, opacity, visible }): DrawLayer => {
    return { id: newId('lyr'), kind: 'vector', name, visible, locked: false, opacity, blend, objects: nodes }
  })
  return normalizeDrawDoc({
    schemaVersion: 2,
    minWriterVersion: 2,
    artboards: [{ id: V1_ARTBOARD_ID, name: V1_ARTBOARD_NAME, x: 0, y: 0, w, h, background: result.background ?? { type: 'none' } }],
    activeArtboardId: V1_ARTBOARD_ID,
    layers,
    activeLayerId: layers.at(-1)?.id,
    assets: result.assets,
    swatches: [],
    guides: [],
    settings: {},
  })
}

/** Without anything to draw with: what would become pixels stays a vector picture. */
export function keepFallbacksAsVectors(result: SvgImportResult): SvgImportResult {
  let { assets } = result
  const ids = new Map<string, Stored | null>()
  for (const { box, markup, nodeId } of result.fallbacks) {
    const svg = markup()
    if (!svg) {
      ids.set(nodeId, null)
      continue
    }
    const put = putAsset(assets, `data:image/svg+xml;charset=utf-8,${encodeURIComponent(svg)}`, {
      w: Math.max(1, Math.round(box.w)),
      h: Math.max(1, Math.round(box.h)),
    })
    assets = put.assets
    ids.set(nodeId, { assetId: put.id, box })
  }
  return { ...result, assets, fallbacks: [], layers: result.layers.map((layer) => ({ ...layer, nodes: withAssets(layer.nodes, ids) })) }
}
