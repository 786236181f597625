// A PowerPoint file as a deck. What stands in the places for title and text becomes the slide's own; everything else lies where it lay.
import { migrateSlidesBody } from '../../../shared/slides/deck.ts'
import {
  type Box,
  type ShapeName,
  SLIDE_H,
  SLIDE_W,
  type Slide,
  type SlideDeck,
  type SlideElement,
  type TextElement,
} from '../../../shared/slides/types.ts'
import { at, childOf, childrenOf, first, numberOf, type OfficeParts, openParts, type Xml } from '../package.ts'
import { refuseOle } from '../unpack.ts'
import { borderOf, colorIn, fillOf, readTheme, type ThemeColors } from './colors.ts'
import { chartOf, tableOf } from './frames.ts'
import { plainParagraphs, richParagraphs, type TextContext } from './texts.ts'

export interface ReadDeck {
  body: SlideDeck
  skippedShapes: number
}

const EMU = 914_400
interface Paper {
  width: number
  height: number
}

const SHAPES: readonly [preset: RegExp, shape: ShapeName][] = [
  [/^(?:roundRect|round1Rect|round2SameRect|round2DiagRect|snip\w*Rect)$/, 'roundRect'],
  [/^(?:rect|flowChartProcess|flowChartPredefinedProcess|plaque)$/, 'rect'],
  [/^(?:ellipse|flowChartConnector|donut)$/, 'ellipse'],
  [/^(?:triangle|rtTriangle|flowChartExtract|flowChartMerge)$/, 'triangle'],
]
const PICTURES: Readonly<Record<string, string>> = { png: 'png', jpg: 'jpeg', jpeg: 'jpeg', gif: 'gif', webp: 'webp', svg: 'svg+xml' }
/** Written by the program on every slide. */
const FURNITURE: ReadonlySet<string> = new Set(['sldNum', 'dt', 'ftr'])

/** The things on a slide from back to front. Of alternatives, the one that every program can show. */
function* thingsOn(tree: Xml | undefined): Generator<Xml> {
  for (const node of childrenOf(tree)) {
    if (node.name === 'p:grpSp') yield* thingsOn(node)
    else if (node.name === 'mc:AlternateContent') yield* thingsOn(childOf(node, 'mc:Fallback') ?? childOf(node, 'mc:Choice'))
    else if (/^p:(?:sp|pic|graphicFrame|cxnSp)$/.test(node.name)) yield node
  }
}

const placeholderOf = (shape: Xml) => at(shape, 'p:nvSpPr', 'p:nvPr', 'p:ph')
const kindOf = (placeholder: Xml) => placeholder.attribs.type ?? 'body'

function boxOf(holder: Xml | undefined, { width, height }: Paper): Box | null {
  const place = childOf(holder, 'a:xfrm', 'p:xfrm')
  const [offset, size] = [childOf(place, 'a:off'), childOf(place, 'a:ext')]
  const [x, y, w, h] = [numberOf(offset, 'x'), numberOf(offset, 'y'), numberOf(size, 'cx'), numberOf(size, 'cy')]
  if (x === undefined || y === undefined || w === undefined || h === undefined) return null
  const across = (length: number) => Math.round((length / width) * SLIDE_W)
  const down = (length: number) => Math.round((length / height) * SLIDE_H)
  return { x: across(x), y: down(y), w: across(w), h: down(h) }
}
const share = (x: number, y: number, w: number, h: number): Box => ({ x: x * SLIDE_W, y: y * SLIDE_H, w: w * SLIDE_W, h: h * SLIDE_H })

const turnOf = (holder: Xml | undefined) => {
  const turn = Math.round((numberOf(childOf(holder, 'a:xfrm'), 'rot') ?? 0) / 60_000)
  return turn ? { rotation: turn } : {}
}

// ── what a slide takes from its layout and master ────────────────────────────
const ALIASES: Readonly<Record<string, readonly string[]>> = {
  title: ['ctrTitle'],
  ctrTitle: ['title'],
  body: ['subTitle', 'obj'],
  subTitle: ['body'],
  obj: ['body'],
}

interface Surroundings {
  /** Slide, layout and master, as far as they are there. */
  layers: readonly Xml[]
  theme: ThemeColors
  master: Xml | undefined
}

function surroundingsOf(slide: string, parts: OfficeParts): Surroundings {
  const next = (name: string | undefined, folder: string) =>
    name ? parts.relations(name).find(({ target }) => target.includes(`/${folder}/`))?.target : undefined
  const layout = next(slide, 'slideLayouts')
  const master = next(layout, 'slideMasters')
  const theme = next(master, 'theme') ?? parts.names.find((name) => /^ppt\/theme\/theme\d+\.xml$/.test(name))
  const roots = [slide, layout, master].flatMap((name) => (name ? (parts.root(name) ?? []) : []))
  const top = master ? parts.root(master) : undefined
  return { layers: roots, master: top, theme: readTheme(theme ? parts.root(theme) : undefined, childOf(top, 'p:clrMap')) }
}

const treeOf = (root: Xml | undefined) => at(root, 'p:cSld', 'p:spTree')

/** Where the title or the text stands: on the slide itself, else as its layout or master has it. */
function placeOf(kind: string, { layers }: Surroundings, paper: Paper): Box | null {
  for (const layer of layers) {
    const shapes = [...thingsOn(treeOf(layer))].filter((shape) => placeholderOf(shape))
    for (const name of [kind, ...(ALIASES[kind] ?? [])]) {
      const shape = shapes.find((one) => kindOf(placeholderOf(one) as Xml) === name && boxOf(childOf(one, 'p:spPr'), paper))
      if (shape) return boxOf(childOf(shape, 'p:spPr'), paper)
    }
  }
  return null
}

function groundOf({ layers, theme }: Surroundings): string | undefined {
  for (const layer of layers) {
    const ground = at(layer, 'p:cSld', 'p:bg')
    const color = colorIn(at(ground, 'p:bgPr', 'a:solidFill'), theme) ?? colorIn(childOf(ground, 'p:bgRef'), theme)
    if (ground) return color
  }
  return undefined
}

const styleColor = ({ master, theme }: Surroundings, name: 'p:titleStyle' | 'p:bodyStyle') =>
  colorIn(at(master, 'p:txStyles', name, 'a:lvl1pPr', 'a:defRPr', 'a:solidFill'), theme)

// ── the elements ─────────────────────────────────────────────────────────────
interface Reading extends TextContext {
  parts: OfficeParts
  slide: string
  paper: Paper
  skipped: number
}

const ANCHORS: Readonly<Record<string, TextElement['vAlign']>> = { ctr: 'middle', b: 'bottom' }

/** Without an id and a height, which depend on what else there is. */
type Found = SlideElement extends infer E ? (E extends SlideElement ? Omit<E, 'id' | 'z'> : never) : never

function shapeElements(shape: Xml, reading: Reading): Found[] {
  const { theme, paper, unit } = reading
  const properties = childOf(shape, 'p:spPr')
  const box = boxOf(properties, paper)
  const preset = childOf(properties, 'a:prstGeom')?.attribs.prst
  const known = preset ? SHAPES.find(([names]) => names.test(preset))?.[1] : undefined
  if (preset && !known) reading.skipped++
  if (!box) return []
  const fill = fillOf(shape, theme)
  const border = borderOf(shape, theme, unit)
  const look = { ...box, ...turnOf(properties) }
  const isSeen = (fill && fill.type !== 'none') || border
  const body = childOf(shape, 'p:txBody')
  const color = colorIn(at(shape, 'p:style', 'a:fontRef'), theme) ?? reading.color
  const paragraphs = richParagraphs(body, { ...reading, color })
  const vAlign = ANCHORS[childOf(body, 'a:bodyPr')?.attribs.anchor ?? '']
  // Names with a plus stand for the theme's own.
  const font = first(body, 'a:latin')?.attribs.typeface
  const fontFamily = font && !font.startsWith('+') ? font : undefined
  const text: Found[] = paragraphs.length
    ? [{ type: 'text', ...look, paragraphs, ...(vAlign && { vAlign }), ...(fontFamily && { fontFamily }) }]
    : []
  if (!known || !isSeen) return text
  return [{ type: 'shape', shape: known, ...look, ...(fill && { fill }), ...(border && { border }) }, ...text]
}

function pictureElement(picture: Xml, { parts, slide, paper }: Reading): Found[] {
  const blip = at(picture, 'p:blipFill', 'a:blip')
  const target = parts.relations(slide).find(({ id }) => id === blip?.attribs['r:embed'])?.target ?? ''
  const type = PICTURES[target.split('.').at(-1)?.toLowerCase() ?? '']
  const bytes = type && parts.bytes(target)
  if (!bytes) return []
  const properties = childOf(picture, 'p:spPr')
  const cut = at(picture, 'p:blipFill', 'a:srcRect')
  const [l = 0, t = 0, r = 0, b = 0] = ['l', 't', 'r', 'b'].map((side) => Math.min(0.99, Math.max(0, (numberOf(cut, side) ?? 0) / 100_000)))
  const alt = at(picture, 'p:nvPicPr', 'p:cNvPr')?.attribs.descr
  return [
    {
      type: 'image',
      ...(boxOf(properties, paper) ?? share(0.15, 0.15, 0.3, 0.3)),
      ...turnOf(properties),
      src: `data:image/${type};base64,${Buffer.from(bytes).toString('base64')}`,
      fit: 'contain',
      ...(alt && { alt }),
      ...(l + t + r + b > 0 && { crop: { l, t, r, b } }),
    },
  ]
}

function lineElement(line: Xml, { theme, paper, unit }: Reading): Found[] {
  const properties = childOf(line, 'p:spPr')
  const box = boxOf(properties, paper)
  const border = borderOf(line, theme, unit)
  if (!box || !border) return []
  const place = childOf(properties, 'a:xfrm')
  const [flipH, flipV] = ['flipH', 'flipV'].map((name) => /^(?:1|true)$/.test(place?.attribs[name] ?? ''))
  const [left, right, top, bottom] = [box.x, box.x + box.w, box.y, box.y + box.h]
  const end = childOf(childOf(properties, 'a:ln'), 'a:tailEnd')?.attribs.type
  return [
    {
      type: 'line',
      ...box,
      x: flipH ? right : left,
      y: flipV ? bottom : top,
      x2: flipH ? left : right,
      y2: flipV ? top : bottom,
      stroke: border.color,
      strokeWidth: border.width,
      ...(end && end !== 'none' && { arrowEnd: true }),
    },
  ]
}

function frameElement(frame: Xml, { parts, slide, paper }: Reading): Found[] {
  const box = boxOf(frame, paper)
  const table = tableOf(frame)
  if (table) return [{ type: 'table', ...(box ?? share(0.1, 0.1, 0.8, 0.4)), ...table }]
  const chart = chartOf(frame, slide, parts)
  return chart ? [{ type: 'chart', ...(box ?? share(0.1, 0.1, 0.6, 0.5)), chart }] : []
}

function elementsOf(thing: Xml, reading: Reading): Found[] {
  if (thing.name === 'p:pic') return pictureElement(thing, reading)
  if (thing.name === 'p:cxnSp' || at(thing, 'p:spPr', 'a:prstGeom')?.attribs.prst === 'line') return lineElement(thing, reading)
  return thing.name === 'p:sp' ? shapeElements(thing, reading) : frameElement(thing, reading)
}

function notesOf(slide: string, parts: OfficeParts): string {
  const notes = parts.relations(slide).find(({ target }) => /notesSlide\d+\.xml$/.test(target))?.target
  return [...thingsOn(treeOf(notes ? parts.root(notes) : undefined))]
    .filter((shape) => !FURNITURE.has(placeholderOf(shape)?.attribs.type ?? ''))
    .flatMap((shape) => plainParagraphs(childOf(shape, 'p:txBody')))
    .join('\n')
}

/** As the presentation lists them; the numbers in their names say nothing when it does. */
function slideNames(parts: OfficeParts): string[] {
  const presentation = 'ppt/presentation.xml'
  const targets = new Map(parts.relations(presentation).map(({ id, target }) => [id, target]))
  const listed = childrenOf(childOf(parts.root(presentation), 'p:sldIdLst')).flatMap(
    ({ attribs }) => targets.get(attribs['r:id'] ?? '') ?? [],
  )
  if (listed.length) return listed.filter((name) => parts.names.includes(name))
  const number = (name: string) => Number(/\d+/.exec(name.split('/').at(-1) ?? '')?.[0])
  return parts.names.filter((name) => /^ppt\/slides\/slide\d+\.xml$/.test(name)).sort((a, b) => number(a) - number(b))
}

export function readSlides(file: Uint8Array): ReadDeck {
  refuseOle(file)
  const parts = openParts(file)
  const names = slideNames(parts)
  if (!names.length) throw new Error('No slides found in that file.')
  const size = first(parts.root('ppt/presentation.xml'), 'p:sldSz')
  const paper = { width: numberOf(size, 'cx') || 12_192_000, height: numberOf(size, 'cy') || 6_858_000 }
  const unit = SLIDE_W / (paper.width / EMU) / 72
  let skippedShapes = 0

  const slides = names.map((name, index): Slide => {
    const around = surroundingsOf(name, parts)
    const { theme } = around
    const reading: Reading = { parts, slide: name, paper, theme, unit, color: theme.get('tx1'), skipped: 0 }
    const titles: string[] = []
    const bullets: string[] = []
    const found: { at: number; element: Found }[] = []
    const places = { title: 0, body: 0 }
    for (const [order, thing] of [...thingsOn(treeOf(parts.root(name)))].entries()) {
      const placeholder = thing.name === 'p:sp' ? placeholderOf(thing) : undefined
      if (!placeholder) {
        for (const element of elementsOf(thing, reading)) found.push({ at: order, element })
        continue
      }
      const kind = kindOf(placeholder)
      if (FURNITURE.has(kind)) continue
      const isTitle = kind === 'title' || kind === 'ctrTitle'
      const body = childOf(thing, 'p:txBody')
      if (isTitle) titles.push(...plainParagraphs(body, ' '))
      else bullets.push(...plainParagraphs(body))
      places[isTitle ? 'title' : 'body'] = order
    }
    skippedShapes += reading.skipped
    const layout = bullets.length ? 'title-content' : 'title'
    const legacy = { id: `imp-${index}`, title: titles.join(' '), bullets, notes: notesOf(name, parts), layout }
    const [slide] = migrateSlidesBody({ slides: [legacy] }).slides as [Slide]
    const own = slide.elements.flatMap((element): SlideElement[] => {
      const role = element.type === 'text' ? element.styleRole : undefined
      if (element.type !== 'text' || !role || (role === 'title' && !titles.length)) return []
      const color = styleColor(around, role === 'title' ? 'p:titleStyle' : 'p:bodyStyle')
      const paragraphs = color
        ? element.paragraphs.map((paragraph) => ({ ...paragraph, runs: paragraph.runs.map((run) => ({ ...run, color })) }))
        : element.paragraphs
      return [{ ...element, ...placeOf(role, around, paper), paragraphs, z: 10 + places[role] }]
    })
    const elements = found.map(({ at: order, element }, k) => ({ ...element, id: `imp-${index}-${k}`, z: 10 + order }) as SlideElement)
    const ground = groundOf(around)
    return { ...slide, ...(ground && { background: { type: 'solid', color: ground } }), elements: [...own, ...elements] }
  })
  return { body: migrateSlidesBody({ schemaVersion: 2, theme: 'ombri-default', slides }), skippedShapes }
}
