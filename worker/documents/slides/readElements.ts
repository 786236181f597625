// What stands on a slide of PowerPoint as elements of a slide here.
import { stretchPath } from '../../../shared/slides/outline.ts'
import { USUAL_INSETS } from '../../../shared/slides/shapeWords.ts'
import {
  type Border,
  type Box,
  type Fill,
  type Paragraph,
  type ShapeName,
  type Sides,
  SLIDE_H,
  SLIDE_W,
  type SlideElement,
  type TextElement,
  type Words,
} from '../../../shared/slides/types.ts'
import { type Loss, Losses } from '../losses.ts'
import { all, at, childOf, childrenOf, first, isOn, numberOf, type OfficeParts, type Xml } from '../package.ts'
import { borderOf, colorIn, fillOf, opacityOf, shadowOf } from './colors.ts'
import { chartOf, tableOf } from './frames.ts'
import { USUAL_LINE } from './lines.ts'
import { outlineOf } from './outlines.ts'
import { boxOf, endsOf, type Place, type Placed, placedIn, placeInFrame, turnOf } from './place.ts'
import { masterStyle, type Placeholder, placeholderOf, placeLayers, type Surroundings } from './surroundings.ts'
import { lineHeightOf, richParagraphs, type TextContext } from './texts.ts'

/** Without an id and a height, which depend on what else there is. */
export type Found = SlideElement extends infer E ? (E extends SlideElement ? Omit<E, 'id' | 'z'> : never) : never

/** What the user is told in the end. */
export class Shortfall {
  readonly #seen = new Set<Xml>()
  readonly losses = new Losses()
  /** Shapes that became plain boxes. */
  boxes = 0

  lose(kind: Loss, node: Xml): Found[] {
    // What lies behind every slide is missing once.
    if (!this.#seen.has(node)) this.losses.add(kind)
    this.#seen.add(node)
    return []
  }
  box(node: Xml): void {
    if (!this.#seen.has(node)) this.boxes++
    this.#seen.add(node)
  }
}

export interface Reading {
  parts: OfficeParts
  around: Surroundings
  /** Units of a slide in one point. */
  unit: number
  place: Place
  /** The part that the thing stands in, with its pictures. */
  layer: string
  shortfall: Shortfall
}

const share = (x: number, y: number, w: number, h: number): Box => ({ x: x * SLIDE_W, y: y * SLIDE_H, w: w * SLIDE_W, h: h * SLIDE_H })

// ── shapes ───────────────────────────────────────────────────────────────────
const SHAPES: readonly [preset: RegExp, shape: ShapeName][] = [
  [
    /^(?:roundRect|round1Rect|round2SameRect|round2DiagRect|snip\w*Rect|flowChartAlternateProcess|flowChartTerminator|wedgeRoundRectCallout)$/,
    'roundRect',
  ],
  [/^(?:rect|flowChartProcess|flowChartPredefinedProcess|plaque|wedgeRectCallout)$/, 'rect'],
  [/^(?:ellipse|flowChartConnector|donut|wedgeEllipseCallout)$/, 'ellipse'],
  [/^(?:triangle|rtTriangle|flowChartExtract|flowChartMerge)$/, 'triangle'],
]
const CALLOUT = /^wedge/
/** Strokes around or beside something: a box would hide it. */
const OPEN = /^(?:arc|\w*(?:Bracket|Brace|bracketPair|bracePair|Connector\d))$/i

/** A share of the shorter side. */
function radiusOf(properties: Xml | undefined, { w, h }: Box): number {
  const said = /\d+/.exec(first(properties, 'a:gd')?.attribs.fmla ?? '')?.[0] ?? 16_667
  return Math.round((Math.min(50_000, Number(said)) / 100_000) * Math.min(w, h))
}

interface Look {
  fill: Fill | undefined
  border: Border | undefined
}

function shapeElement(shape: Xml, placed: Placed, look: Look, { shortfall }: Reading): Found[] {
  const { fill, border } = look
  if ((!fill || fill.type === 'none') && !border) return []
  const properties = childOf(shape, 'p:spPr')
  const preset = childOf(properties, 'a:prstGeom')?.attribs.prst
  const known = preset ? SHAPES.find(([names]) => names.test(preset))?.[1] : undefined
  const opacity = opacityOf(properties)
  const shadow = shadowOf(properties)
  const common = { ...boxOf(placed), ...turnOf(placed), ...(opacity < 1 && { opacity }), ...(shadow && { shadow }) }
  const plain = { ...(fill && { fill }), ...(border && { border }) }
  const size = { w: Math.max(1, placed.w), h: Math.max(1, placed.h) }
  const drawn = known && !CALLOUT.test(preset ?? '') ? undefined : outlineOf(properties, size)
  if (drawn) {
    const path = stretchPath(drawn, placed.flipH ? -1 : 1, placed.flipV ? -1 : 1, size)
    return [{ type: 'shape', shape: known ?? 'rect', outline: { path, w: Math.round(size.w), h: Math.round(size.h) }, ...common, ...plain }]
  }
  // One that stands on its head is turned.
  const turned = known === 'triangle' && placed.flipV ? turnOf({ ...placed, turn: placed.turn + 180 }) : {}
  const radius = preset === 'roundRect' ? { cornerRadius: radiusOf(properties, placed) } : {}
  if (known) return [{ type: 'shape', shape: known, ...common, ...turned, ...radius, ...plain }]
  if (OPEN.test(preset ?? '') || !fill || fill.type === 'none') return shortfall.lose('shape', shape)
  shortfall.box(shape)
  return [{ type: 'shape', shape: 'rect', ...common, ...plain }]
}

// ── words ────────────────────────────────────────────────────────────────────
const ANCHORS: Readonly<Record<string, TextElement['vAlign']>> = { ctr: 'middle', b: 'bottom' }
const INSET = { tIns: 45_720, rIns: 91_440, bIns: 45_720, lIns: 91_440 }
const POINT = 12_700

/** The margins between a shape and its words. */
function insetsOf(bodies: readonly (Xml | undefined)[], unit: number): Sides {
  const inset = (name: keyof typeof INSET) => {
    const said = bodies.map((body) => numberOf(body, name)).find((value) => value !== undefined)
    return Math.round(((said ?? INSET[name]) / POINT) * unit * 10) / 10
  }
  return { top: inset('tIns'), right: inset('rIns'), bottom: inset('bIns'), left: inset('lIns') }
}

function insideOf(placed: Placed, { top, right, bottom, left }: Sides): Placed {
  if (placed.w <= left + right || placed.h <= top + bottom) return placed
  return { ...placed, x: placed.x + left, y: placed.y + top, w: placed.w - left - right, h: placed.h - top - bottom }
}

/** The room that a font brings which stands in for a missing one. */
const SPARE = 1.11
/** Of a sign to its size, on the average, and in the widest fonts. */
const SIGN = 0.55
const WIDE_SIGN = 0.65

/** Some boxes never break their lines: they are as wide as their words, in any font. */
function withLongLines(box: Placed, paragraphs: readonly Paragraph[]): Placed {
  const needed = Math.max(
    ...paragraphs.map(({ runs }) => runs.reduce((sum, { text, fontSize = 0 }) => sum + (text.length + 1) * fontSize * WIDE_SIGN, 0)),
  )
  const more = Math.max(0, needed - box.w)
  const align = paragraphs[0]?.align
  const before = align === 'right' ? more : align === 'center' ? more / 2 : 0
  return { ...box, x: box.x - before, w: box.w + more }
}

/** Lines are a little higher here, and a text box hides what does not fit: it grows to where the words go on. */
function withRoom(box: Placed, { paragraphs, vAlign, lineHeight = USUAL_LINE }: Words): Placed {
  const needed = paragraphs.reduce((sum, { runs }) => {
    const size = Math.max(...runs.map(({ fontSize = 0 }) => fontSize))
    const width = runs.reduce((length, { text, fontSize = size }) => length + text.length * fontSize * SIGN, 0)
    return sum + Math.max(1, Math.ceil(width / Math.max(1, box.w))) * size * lineHeight * SPARE
  }, 0)
  const more = Math.max(0, needed - box.h)
  const above = vAlign === 'bottom' ? more : vAlign === 'middle' ? more / 2 : 0
  return { ...box, y: box.y - above, h: box.h + more }
}

function fontOf(body: Xml | undefined, styles: TextContext['styles'], { fonts }: Surroundings): string | undefined {
  const looks = styles.map((style) => at(style, 'a:lvl1pPr', 'a:defRPr', 'a:latin'))
  const named = (first(body, 'a:latin') ?? looks.find((look) => look))?.attribs.typeface
  // Names with a plus stand for the theme's own.
  const face = named?.startsWith('+mj') ? fonts.major : named?.startsWith('+mn') || !named ? fonts.minor : named
  return face && `${face}, sans-serif`
}

interface Written extends Words {
  insets: Sides
  /** Of all its words: faint ones behind a slide. */
  opacity: number
  /** Its lines never break. */
  isUnbroken: boolean
}

function wordsIn(shape: Xml, holder: Placeholder | undefined, { around, unit }: Reading): Written | null {
  const { theme } = around
  const layers = holder ? placeLayers(shape, holder, around) : [shape]
  const body = childOf(shape, 'p:txBody')
  const bodies = layers.map((layer) => at(layer, 'p:txBody', 'a:bodyPr'))
  const styles = [...layers.map((layer) => at(layer, 'p:txBody', 'a:lstStyle')), masterStyle(around, holder?.kind)]
  const color = colorIn(at(shape, 'p:style', 'a:fontRef'), theme)
  const paragraphs = richParagraphs(body, { theme, unit, color, styles })
  if (!paragraphs.length) return null
  const vAlign = ANCHORS[bodies.find((one) => one?.attribs.anchor)?.attribs.anchor ?? '']
  const fontFamily = fontOf(body, styles, around)
  const lineHeight = lineHeightOf(body, { styles, unit })
  return {
    paragraphs,
    ...(lineHeight && { lineHeight }),
    ...(vAlign && { vAlign }),
    ...(fontFamily && { fontFamily }),
    insets: insetsOf(bodies, unit),
    opacity: all(body, 'a:r').every((run) => opacityOf(childOf(run, 'a:rPr')) < 1) ? opacityOf(childOf(first(body, 'a:r'), 'a:rPr')) : 1,
    isUnbroken: bodies.find((one) => one?.attribs.wrap)?.attribs.wrap === 'none',
  }
}

function textElement({ insets, isUnbroken, opacity, ...words }: Written, placed: Placed, holder: Placeholder | undefined): Found {
  const { paragraphs } = words
  const inside = insideOf(placed, insets)
  return {
    type: 'text',
    ...boxOf(withRoom(isUnbroken ? withLongLines(inside, paragraphs) : inside, words)),
    ...turnOf(placed),
    ...words,
    ...(opacity < 1 && { opacity }),
    ...(holder && { styleRole: holder.kind === 'title' ? ('title' as const) : ('body' as const) }),
  }
}

const isUsual = (insets: Sides) => SIDES.every((side) => Math.abs(insets[side] - USUAL_INSETS[side]) < 0.5)
const SIDES = ['top', 'right', 'bottom', 'left'] as const

/** Words belong to the shape that they stand in, where a shape here can hold them: none that runs over its sides, or stands on its head. */
function joinWords(ground: readonly Found[], { insets, isUnbroken, opacity: _, ...words }: Written, placed: Placed): Found[] | null {
  const [shape] = ground
  if (shape?.type !== 'shape' || placed.flipV) return null
  if (isUnbroken && withLongLines(insideOf(placed, insets), words.paragraphs).w > placed.w) return null
  return [{ ...shape, ...words, vAlign: words.vAlign ?? 'top', ...(!isUsual(insets) && { insets }) }]
}

/** Where a place says nothing itself, its layout or master does. */
function placedOf(thing: Xml, holder: Placeholder | undefined, { around, place }: Reading): Placed | null {
  for (const layer of holder ? placeLayers(thing, holder, around) : [thing]) {
    const placed = placedIn(childOf(layer, 'p:spPr') ?? layer, place)
    if (placed) return placed
  }
  return null
}

function shapeElements(shape: Xml, holder: Placeholder | undefined, reading: Reading): Found[] {
  const placed = placedOf(shape, holder, reading)
  if (!placed) return []
  const { theme } = reading.around
  const filled = at(shape, 'p:spPr', 'a:blipFill')
  const look = { fill: fillOf(shape, theme), border: borderOf(shape, theme, reading.unit) }
  const ground = filled ? pictureIn(shape, filled, placed, reading) : shapeElement(shape, placed, look, reading)
  if (first(shape, 'm:oMath')) reading.shortfall.lose('equation', shape)
  const words = wordsIn(shape, holder, reading)
  if (!words) return ground
  return (!holder && joinWords(ground, words, placed)) || [...ground, textElement(words, placed, holder)]
}

// ── pictures, lines and frames ───────────────────────────────────────────────
const PICTURES: Readonly<Record<string, string>> = { png: 'png', jpg: 'jpeg', jpeg: 'jpeg', gif: 'gif', webp: 'webp', svg: 'svg+xml' }
/** Of a picture behind every slide, which each of them gets. */
const MOST_REPEATED_BYTES = 256 * 1024

/** `fill`: what names the picture and its cut. */
function pictureIn(
  thing: Xml,
  fill: Xml | undefined,
  placed: Box & Partial<Placed>,
  { parts, around, layer, shortfall, unit }: Reading,
): Found[] {
  const id = childOf(fill, 'a:blip')?.attribs['r:embed']
  const target = parts.relations(layer).find((relation) => relation.id === id)?.target ?? ''
  const type = PICTURES[target.split('.').at(-1)?.toLowerCase() ?? '']
  const bytes = type && parts.bytes(target)
  if (!bytes || (layer !== around.slide && bytes.length > MOST_REPEATED_BYTES)) return shortfall.lose('picture', thing)
  const cut = childOf(fill, 'a:srcRect')
  const [l = 0, t = 0, r = 0, b = 0] = ['l', 't', 'r', 'b'].map((side) => Math.min(0.99, Math.max(0, (numberOf(cut, side) ?? 0) / 100_000)))
  const alt = childOf(
    childrenOf(thing).find(({ name }) => /^p:nv\w*Pr$/.test(name)),
    'p:cNvPr',
  )?.attribs.descr
  const shadow = shadowOf(childOf(thing, 'p:spPr'))
  const border = borderOf(thing, around.theme, unit)
  const opacity = (numberOf(at(fill, 'a:blip', 'a:alphaModFix'), 'amt') ?? 100_000) / 100_000
  const isRound = at(thing, 'p:spPr', 'a:prstGeom')?.attribs.prst === 'ellipse'
  return [
    {
      type: 'image',
      ...boxOf(placed),
      ...(placed.turn && turnOf(placed as Placed)),
      src: `data:image/${type};base64,${Buffer.from(bytes).toString('base64')}`,
      fit: 'contain',
      ...(alt && { alt }),
      ...(opacity < 1 && { opacity: Math.max(0, opacity) }),
      ...(shadow && { shadow }),
      ...(border && { border }),
      ...(isRound && { cornerRadius: Math.round(Math.max(placed.w, placed.h) / 2) }),
      ...(l + t + r + b > 0 && { crop: { l, t, r, b } }),
    },
  ]
}

function pictureElement(picture: Xml, holder: Placeholder | undefined, reading: Reading): Found[] {
  const about = at(picture, 'p:nvPicPr', 'p:nvPr')
  if (childOf(about, 'a:videoFile')) reading.shortfall.lose('film', picture)
  if (childOf(about, 'a:audioFile', 'a:wavAudioFile', 'a:audioCd')) reading.shortfall.lose('sound', picture)
  return pictureIn(picture, childOf(picture, 'p:blipFill'), placedOf(picture, holder, reading) ?? share(0.15, 0.15, 0.3, 0.3), reading)
}

/** Arrows have one head here: where both ends have one, it is the last. */
function lineElement(line: Xml, { around, unit, place }: Reading): Found[] {
  const properties = childOf(line, 'p:spPr')
  const placed = placedIn(properties, place)
  const border = borderOf(line, around.theme, unit)
  if (!placed || !border) return []
  const hasHead = (name: string) => !/^(?:none)?$/.test(at(properties, 'a:ln', name)?.attribs.type ?? '')
  const { x, y, x2, y2 } = endsOf(placed)
  const opacity = opacityOf(childOf(properties, 'a:ln'))
  const isBackwards = hasHead('a:headEnd') && !hasHead('a:tailEnd')
  return [
    {
      type: 'line',
      ...(isBackwards ? { x: x2, y: y2, x2: x, y2: y } : { x, y, x2, y2 }),
      w: Math.abs(x2 - x),
      h: Math.abs(y2 - y),
      stroke: border.color,
      strokeWidth: border.width,
      ...(opacity < 1 && { opacity }),
      ...((isBackwards || hasHead('a:tailEnd')) && { arrowEnd: true }),
    },
  ]
}

/** A diagram is data, mostly with a drawing of how it last looked. Without one its words become a list. */
function diagramElements(frame: Xml, placed: Placed, reading: Reading): Found[] {
  const { parts, layer, around, unit, shortfall } = reading
  const targets = new Map(parts.relations(layer).map(({ id, target }) => [id, target]))
  const data = parts.root(targets.get(at(frame, 'a:graphic', 'a:graphicData', 'dgm:relIds')?.attribs['r:dm'] ?? '') ?? '')
  const drawing = parts.bytes(targets.get(first(data, 'dsp:dataModelExt')?.attribs.relId ?? '') ?? '')
  if (drawing) {
    // Its shapes are those of slides under another name.
    const root = parts.parse(new TextDecoder().decode(drawing).replace(/(<\/?)dsp:/g, '$1p:'))
    const shapes = childrenOf(childOf(root, 'p:spTree')).filter(({ name }) => name === 'p:sp')
    return shapes.flatMap((shape) => elementsOf(shape, { ...reading, place: placeInFrame(frame, reading.place) }))
  }
  shortfall.lose('diagram', frame)
  const paragraphs = all(data, 'dgm:t').flatMap((body) => richParagraphs(body, { theme: around.theme, unit, styles: [around.usualText] }))
  const listed = paragraphs.map((paragraph) => ({ ...paragraph, listStyle: 'bullet' as const }))
  return listed.length ? [{ type: 'text', ...boxOf(withRoom(placed, { paragraphs: listed })), paragraphs: listed }] : []
}

function frameElement(frame: Xml, holder: Placeholder | undefined, reading: Reading): Found[] {
  const { parts, unit, layer, shortfall } = reading
  const placed = placedOf(frame, holder, reading)
  const box = placed && boxOf(placed)
  const table = tableOf(frame, unit, reading.around.theme, parts)
  if (table) return [{ type: 'table', ...(box ?? share(0.1, 0.1, 0.8, 0.4)), ...table }]
  const chart = chartOf(frame, layer, parts)
  if (chart) return [{ type: 'chart', ...(box ?? share(0.1, 0.1, 0.6, 0.5)), chart }]
  if (placed && first(frame, 'dgm:relIds')) return diagramElements(frame, placed, reading)
  // Objects of other programs carry a picture of themselves.
  const picture = first(frame, 'p:pic')
  const shown = picture && box ? pictureIn(picture, childOf(picture, 'p:blipFill'), box, reading) : []
  return shown.length ? shown : shortfall.lose('object', frame)
}

export function elementsOf(thing: Xml, reading: Reading): Found[] {
  const holder = placeholderOf(thing)
  if (holder?.kind === 'furniture' || isOn(at(thing, 'p:nvSpPr', 'p:cNvPr'), 'hidden')) return []
  if (thing.name === 'p:pic') return pictureElement(thing, holder, reading)
  if (thing.name === 'p:cxnSp' || at(thing, 'p:spPr', 'a:prstGeom')?.attribs.prst === 'line') return lineElement(thing, reading)
  return thing.name === 'p:sp' ? shapeElements(thing, holder, reading) : frameElement(thing, holder, reading)
}
