// Charts and drawn shapes of Word as pictures, the way charts and shapes are drawn here.
import { chartToSvg } from '../../../shared/design/render/chartSvg.ts'
import { wrapText } from '../../../shared/diagrams/svg/text.ts'
import { escapeHtml } from '../../../shared/printing/escapeHtml.ts'
import type { Border, Fill } from '../../../shared/slides/types.ts'
import { all, childOf, childrenOf, first, numberOf, type OfficeParts, textOf, type Xml } from '../package.ts'
import { borderOf, colorIn, fillOf, opacityOf, readTheme, type ThemeColors } from '../slides/colors.ts'
import { chartOf } from '../slides/frames.ts'
import { outlineOf } from '../slides/outlines.ts'
import { type Place, type Placed, placedIn, placeInGroup } from '../slides/place.ts'

export interface DrawnPicture {
  /**
   * A data address that carries the whole SVG in base64. The SVG names twice its real size, so
   * whoever places it has to set `width` as well.
   */
  src: string
  /** Pixels. */
  width: number
  alt: string
}
/** What stands in the boxes of a diagram, each with those that hang on it. */
export interface DiagramEntry {
  text: string
  /**
   * In reading order. Those under a point without words are lifted to the level above, so no entry
   * here has an empty `text`.
   */
  inside: readonly DiagramEntry[]
}
/** What the converter leaves out of a paragraph. `added`: somebody suggests it. */
export interface ParagraphLook {
  added?: true
  /** Of the size of its letters. */
  lineHeight?: number
  /** How deep a task stands. */
  depth?: number
  /** "text-align" of items and headings of tables, whose style says what they are. */
  side?: string
  /** Of an item that does not follow the one before. */
  number?: number
}
/** `levels`: which headings the contents name. */
export type Drawn = DrawnPicture | { entries: readonly DiagramEntry[] } | { levels: number } | { paragraph: ParagraphLook }

/**
 * English Metric Units in one pixel: 914400 to the inch, divided by 96. An extent of 1905000 is
 * 200 pixels.
 */
const EMU = 9525
/** Sharp also when it is shown or printed larger. */
const SHARPNESS = 2
/** Both programs draw alike and name the parts of a shape by themselves. */
const SLIDE_NAMES: Readonly<Record<string, string>> = {
  'wps:spPr': 'p:spPr',
  'wps:style': 'p:style',
  'wpg:grpSpPr': 'p:grpSpPr',
  'dsp:spPr': 'p:spPr',
  'dsp:style': 'p:style',
  'dsp:grpSpPr': 'p:grpSpPr',
  'a:spPr': 'p:spPr',
  'a:style': 'p:style',
  'a:grpSpPr': 'p:grpSpPr',
}

/**
 * A shape ready to be drawn: `placed` is in pixels with all groups around it worked in, while
 * `thing` keeps the parsed element for its words.
 */
interface Shape {
  thing: Xml
  properties: Xml | undefined
  placed: Placed
  fill: Fill | undefined
  border: Border | undefined
}

/**
 * The fields stay as the constructor sets them, but drawing renames elements in the parsed tree
 * that is handed in. Drawing the same element again still works, because names that are already
 * changed are left alone.
 */
export class Drawings {
  readonly #parts: OfficeParts
  /**
   * The part that holds the drawings: the ids of charts and diagrams are looked up among its
   * relations.
   */
  readonly #main: string
  readonly #theme: ThemeColors

  constructor(parts: OfficeParts, main: string) {
    this.#parts = parts
    this.#main = main
    const theme = parts.names.find((name) => /^word\/theme\/theme\d*\.xml$/i.test(name))
    this.#theme = readTheme(theme ? parts.root(theme) : undefined, undefined)
  }

  /** Nothing for what has no form here, and for what lies behind the words. */
  pictureOf(drawing: Xml): DrawnPicture | null {
    const frame = childOf(drawing, 'wp:inline', 'wp:anchor')
    const extent = childOf(frame, 'wp:extent')
    const [width, height] = [(numberOf(extent, 'cx') ?? 0) / EMU, (numberOf(extent, 'cy') ?? 0) / EMU]
    // A missing extent counts as width 0 and so ends here too.
    if (!frame || frame.attribs.behindDoc === '1' || width < 1) return null
    const { descr, title } = childOf(frame, 'wp:docPr')?.attribs ?? {}
    const about = descr || title || ''
    // The frame of a diagram holds ids rather than words, so its description has to come from the
    // data part, and only when the file gives none itself.
    if (first(frame, 'dgm:relIds')) {
      const svg = this.#diagram(frame, width, height)
      return svg ? asPicture(svg, width, about || wordsIn(this.entriesOf(drawing))) : null
    }
    const svg = first(frame, 'c:chart') ? this.#chart(frame, width, height) : this.#shapes(frame)
    return svg ? asPicture(svg, width, about || all(frame, 'a:p').map(lineOf).filter(Boolean).join(', ')) : null
  }

  #dataOf(drawing: Xml): Xml | undefined {
    // The frame names its data by a relation id. A missing relation gives undefined, and the
    // diagram then has no entries.
    const id = first(drawing, 'dgm:relIds')?.attribs['r:dm']
    const data = this.#parts.relations(this.#main).find((relation) => relation.id === id)?.target
    return data ? this.#parts.root(data) : undefined
  }

  /** The words of a diagram in the order in which people read it. */
  entriesOf(drawing: Xml): readonly DiagramEntry[] {
    const data = this.#dataOf(drawing)
    const points = new Map(all(data, 'dgm:pt').map((point) => [point.attribs.modelId ?? '', point]))
    // A link without a type is a parent with its child. Links of other types tie points to their
    // presentation and would bring in points that are not content.
    const links = all(data, 'dgm:cxn').filter(({ attribs }) => (attribs.type ?? 'parOf') === 'parOf')
    // Each point is taken once, where it is first reached. This also ends the recursion if links
    // run in a circle.
    const seen = new Set<string>()
    const entriesBelow = (id: string): DiagramEntry[] =>
      links
        .filter(({ attribs }) => attribs.srcId === id)
        .toSorted((a, b) => (numberOf(a, 'srcOrd') ?? 0) - (numberOf(b, 'srcOrd') ?? 0))
        .flatMap(({ attribs: { destId = '' } }) => {
          if (seen.has(destId)) return []
          seen.add(destId)
          const inside = entriesBelow(destId)
          const text = all(childOf(points.get(destId), 'dgm:t'), 'a:p')
            .map(lineOf)
            .filter(Boolean)
            .join(' ')
          // One without words of its own is only what the others hang on.
          return text ? [{ text, inside }] : inside
        })
    // The point of type "doc" is the root, has no words to show, and is where the top entries
    // hang.
    const root = [...points].find(([, { attribs }]) => attribs.type === 'doc')?.[0] ?? ''
    return entriesBelow(root)
  }

  /** The plain shapes of older files. */
  pictureOfOld(pict: Xml): DrawnPicture | null {
    // Only a single shape is drawn. Two shapes, or one beside a free form or a line, give nothing,
    // since their places relative to each other are not worked out here.
    const [shape, ...more] = ['v:rect', 'v:roundrect', 'v:oval'].flatMap((name) => all(pict, name))
    if (!shape || more.length || first(pict, 'v:shape') || first(pict, 'v:line')) return null
    const { style = '', fillcolor = 'white', strokecolor = 'black', filled, stroked, alt = '' } = shape.attribs
    const [w, h] = ['width', 'height'].map((side) => lengthIn(style, side))
    // Word may add a theme index, as in "#4472c4 [3204]"; only the colour in front is kept. The
    // result goes into the markup unescaped, so nothing but a hex value or letters may pass.
    // Anything else becomes "none".
    const colors = [fillcolor, strokecolor].map((color) => /^(?:#[\da-f]{3,6}|[a-z]+)/i.exec(color)?.[0] ?? 'none')
    // A side without a readable length is 0 and ends here. A negative z-index puts the shape
    // behind the words.
    if (!w || !h || /z-index:\s*-/.test(style)) return null
    const outline = plainOutline({ 'v:rect': 'rect', 'v:roundrect': 'roundRect', 'v:oval': 'ellipse' }[shape.name] ?? '', w, h)
    // A missing value is not off: such a shape is filled and outlined, in white and black unless
    // it names colours.
    const isOff = (value: string | undefined) => /^(?:f|false)$/.test(value ?? '')
    const look = `fill="${isOff(filled) ? 'none' : colors[0]}" stroke="${isOff(stroked) ? 'none' : colors[1]}"`
    // One pixel of room on each side keeps the outline from being cut at the edge. A shape of 96
    // by 48 gets the viewBox "-1 -1 98 50" and a size of 196 by 100.
    const size = `width="${Math.ceil((w + 2) * SHARPNESS)}" height="${Math.ceil((h + 2) * SHARPNESS)}" viewBox="-1 -1 ${w + 2} ${h + 2}"`
    return asPicture(`<svg xmlns="http://www.w3.org/2000/svg" ${size}><path d="${outline}" ${look}/></svg>`, w, alt)
  }

  #chart(frame: Xml, width: number, height: number): string | null {
    const chart = chartOf(frame, this.#main, this.#parts)
    if (!chart) return null
    // A very small chart is laid out at no less than 160 by 100. The picture still reports the
    // width of its frame, so it is shown scaled down.
    const size = { width: Math.max(160, Math.round(width)), height: Math.max(100, Math.round(height)) }
    const svg = chartToSvg(chart, size.width, size.height)
    // Just the first pair of sizes is replaced, that of the outer element; what was laid out
    // inside stays as it is.
    return svg.replace(/ width="\d+" height="\d+"/, ` width="${size.width * SHARPNESS}" height="${size.height * SHARPNESS}"`)
  }

  #shapes(frame: Xml): string | null {
    const data = childOf(childOf(frame, 'a:graphic'), 'a:graphicData')
    const shapes = this.#shapesIn(data, (own) => own)
    // What came from a slide has its words in its shapes.
    const isSlide = !!childOf(data, 'lc:lockedCanvas')
    const drawn = shapes.map((shape) => (isSlide ? this.#withWords(shape) : drawShape(shape)))
    // One form that cannot be drawn gives up the whole drawing, rather than showing it with a gap.
    // This also has to come before the sums below, which are infinite for an empty list.
    if (!drawn.length || drawn.includes(null)) return null
    // Half of the thickest border lies outside its shape, and half a pixel is added for soft
    // edges. With a border of 3 the edge is 2: a shape at x 10 that is 100 wide gives left 8 and
    // width 104.
    const edge = Math.max(...shapes.map(({ border }) => border?.width ?? 0)) / 2 + 0.5
    const left = Math.min(...shapes.map(({ placed }) => placed.x)) - edge
    const top = Math.min(...shapes.map(({ placed }) => placed.y)) - edge
    const width = Math.max(...shapes.map(({ placed }) => placed.x + placed.w)) + edge - left
    const height = Math.max(...shapes.map(({ placed }) => placed.y + placed.h)) + edge - top
    const size = `width="${Math.ceil(width * SHARPNESS)}" height="${Math.ceil(height * SHARPNESS)}"`
    return `<svg xmlns="http://www.w3.org/2000/svg" ${size} viewBox="${[left, top, width, height].map(short).join(' ')}">${drawn.join('')}</svg>`
  }

  /** Word lays its diagrams out anew each time, and keeps its last drawing beside them. */
  #diagram(frame: Xml, width: number, height: number): string | null {
    const named = first(this.#dataOf(frame), 'dsp:dataModelExt')?.attribs.relId
    const relations = this.#parts.relations(this.#main)
    const drawings = relations.filter(({ target }) => /\/diagrams\/drawing\d*\.xml$/i.test(target))
    // If the named relation is not found, a lone drawing part must be the right one. With several
    // there is no telling which, so none is taken.
    const part = relations.find(({ id }) => id === named)?.target ?? (drawings.length === 1 ? drawings[0]?.target : undefined)
    const shapes = this.#shapesIn(childOf(part ? this.#parts.root(part) : undefined, 'dsp:spTree'), (own) => own)
    if (!shapes.length) return null
    const drawn = shapes.map((shape) => this.#withWords(shape))
    // Unlike in `#shapes`, the view is the frame itself and not the bounds of the shapes, so empty
    // room around them is kept.
    const size = `width="${Math.ceil(width * SHARPNESS)}" height="${Math.ceil(height * SHARPNESS)}"`
    return `<svg xmlns="http://www.w3.org/2000/svg" ${size} viewBox="0 0 ${short(width)} ${short(height)}">${drawn.join('')}</svg>`
  }

  /** A box of a form that is not known here is still a box. */
  #withWords(shape: Shape): string {
    // The words come second because SVG paints later elements over earlier ones.
    return `${drawShape(shape, true) ?? ''}${writeWords(shape, this.#theme)}`
  }

  /**
   * `place` turns coordinates of this level into those of the outermost one. Each group passes
   * down its own, built on the one it was given, so nested groups add up. Elements that are
   * neither group nor shape are passed over.
   */
  #shapesIn(holder: Xml | undefined, place: Place): Shape[] {
    return childrenOf(holder).flatMap((thing): Shape[] => {
      if (/^(?:wpg:wgp|wpg:grpSp|wpc:wpc|dsp:grpSp|lc:lockedCanvas|a:grpSp)$/.test(thing.name)) {
        rename(thing)
        return this.#shapesIn(thing, placeInGroup(thing, place))
      }
      if (!/^(?:wps:wsp|dsp:sp|a:sp|a:cxnSp)$/.test(thing.name)) return []
      // Has to come before the lookup below, which finds the properties only under their slide
      // name.
      rename(thing)
      const properties = childOf(thing, 'p:spPr')
      const own = placedIn(properties, place)
      if (!own) return []
      // Only here do EMU become pixels; `place` works in the units of the file. Turn and flips are
      // carried over unchanged.
      const placed = { ...own, x: own.x / EMU, y: own.y / EMU, w: own.w / EMU, h: own.h / EMU }
      return [{ thing, properties, placed, fill: fillOf(thing, this.#theme), border: borderOf(thing, this.#theme, 96 / 72) }]
    })
  }
}

const asPicture = (svg: string, width: number, alt: string): DrawnPicture => ({
  src: `data:image/svg+xml;base64,${Buffer.from(svg).toString('base64')}`,
  width: Math.round(width),
  alt,
})

/** "width:72pt" in pixels. */
export function lengthIn(style: string, side: string): number {
  // The name must stand at the start or right after a semicolon, so "width" is not found inside
  // "mso-width-percent". A length without a known unit gives 0.
  const [, value, unit = ''] = new RegExp(`(?:^|;)\\s*${side}:\\s*([\\d.]+)(pt|px|in|cm|mm)`).exec(style) ?? []
  const pixels = { pt: 96 / 72, px: 1, in: 96, cm: 96 / 2.54, mm: 96 / 25.4 }[unit] ?? 0
  return Math.round(Number(value) * pixels) || 0
}

function rename(thing: Xml): void {
  // Reaches the direct children only; deeper ones get their turn when `#shapesIn` comes to their
  // group or shape.
  for (const part of childrenOf(thing)) part.name = SLIDE_NAMES[part.name] ?? part.name
}

const short = (value: number) => Number(value.toFixed(1))

/** The forms for which slides have shapes of their own. */
function plainOutline(preset: string, w: number, h: number): string | undefined {
  if (/^(?:rect|flowChartProcess)$/.test(preset)) return `M0 0H${w}V${h}H0Z`
  // Runs from the top left to the bottom right; the other diagonal comes from a flip in
  // `drawShape`.
  if (/^(?:line|straightConnector1)$/.test(preset)) return `M0 0L${w} ${h}`
  // Two half arcs, because an arc that ends where it starts is not drawn at all.
  if (/^(?:ellipse|flowChartConnector)$/.test(preset))
    return `M0 ${h / 2}A${w / 2} ${h / 2} 0 1 1 ${w} ${h / 2}A${w / 2} ${h / 2} 0 1 1 0 ${h / 2}Z`
  if (preset === 'triangle') return `M${w / 2} 0L${w} ${h}H0Z`
  if (!/^(?:round\w*Rect|flowChartAlternateProcess|flowChartTerminator)$/.test(preset)) return undefined
  // A box of 120 by 60 gets corners of about 10, and a terminator gets 30, which makes its ends
  // half circles.
  const r = Math.min(w, h) * (preset === 'flowChartTerminator' ? 0.5 : 0.167)
  return `M${r} 0H${w - r}A${r} ${r} 0 0 1 ${w} ${r}V${h - r}A${r} ${r} 0 0 1 ${w - r} ${h}H${r}A${r} ${r} 0 0 1 0 ${h - r}V${r}A${r} ${r} 0 0 1 ${r} 0Z`
}

/** `isBox`: a form that is not known here is drawn as a plain box. */
function drawShape({ properties, placed, fill, border }: Shape, isBox = false): string | null {
  const { x, y, w, h, turn, flipH, flipV } = placed
  const preset = childOf(properties, 'a:prstGeom')?.attribs.prst ?? ''
  const known = plainOutline(preset, short(w), short(h)) ?? outlineOf(properties, { w: Math.max(1, w), h: Math.max(1, h) })
  const outline = known ?? (isBox ? plainOutline('rect', short(w), short(h)) : undefined)
  if (!outline) return null
  const isOpen = /^(?:line|straightConnector1)$/.test(preset)
  const paint = isOpen || !fill || fill.type === 'none' ? 'none' : (fill.color ?? 'none')
  const dashes = border?.style === 'dashed' ? ` stroke-dasharray="${border.width * 4} ${border.width * 3}"` : ''
  const stroke = border ? ` stroke="${border.color}" stroke-width="${border.width}" stroke-linejoin="round"${dashes}` : ''
  const middle = `${short(x + w / 2)} ${short(y + h / 2)}`
  const mirror = flipH || flipV ? ` scale(${flipH ? -1 : 1} ${flipV ? -1 : 1})` : ''
  // Read from right to left: the centre moves to the origin, is mirrored, turned, then moved to
  // its place, so turning and mirroring keep the centre still. For a box of 100 by 40 at 10, 20
  // this is translate(60 40), then the turn, then translate(-50 -20).
  const place = `translate(${middle})${turn ? ` rotate(${short(turn)})` : ''}${mirror} translate(${short(-w / 2)} ${short(-h / 2)})`
  const opacity = opacityOf(properties)
  return `<path transform="${place}" d="${outline}" fill="${paint}" fill-rule="evenodd"${opacity < 1 ? ` fill-opacity="${opacity}"` : ''}${stroke}/>`
}

/**
 * Runs are joined without a space, since Word may split a single word among several of them.
 */
const lineOf = (paragraph: Xml): string => all(paragraph, 'a:t').map(textOf).join('').trim()
const wordsIn = (entries: readonly DiagramEntry[]): string =>
  entries.map(({ text, inside }) => [text, wordsIn(inside)].filter(Boolean).join(', ')).join(', ')

/** Bold letters are wider by a tenth. */
const [LINE, INSET, BOLD] = [1.2, 4, 1.1]
/** In the middle of its box, as diagrams have them, or at the side that they name. */
function writeWords({ thing, placed }: Shape, theme: ThemeColors): string {
  const own = childOf(childOf(thing, 'a:txSp'), 'a:txBody')
  const body = own ?? childOf(thing, 'dsp:txBody')
  const paragraphs = childrenOf(body).filter(({ name }) => name === 'a:p')
  // A diagram may give the words a box apart from the shape. Each value that is missing falls back
  // to the shape, multiplied by `EMU` so that the division fits both.
  const frame = childOf(thing, 'dsp:txXfrm')
  const [corner, extent] = [childOf(frame, 'a:off'), childOf(frame, 'a:ext')]
  const box = {
    x: (numberOf(corner, 'x') ?? placed.x * EMU) / EMU,
    y: (numberOf(corner, 'y') ?? placed.y * EMU) / EMU,
    w: (numberOf(extent, 'cx') ?? placed.w * EMU) / EMU,
    h: (numberOf(extent, 'cy') ?? placed.h * EMU) / EMU,
  }
  const styled = colorIn(childOf(childOf(thing, 'p:style'), 'a:fontRef'), theme)
  const lines = paragraphs.flatMap((paragraph) => {
    // The first run speaks for the whole paragraph: its size, weight and colour hold for every
    // line of it.
    const look = first(paragraph, 'a:rPr')
    // Hundredths of a point.
    const size = ((numberOf(look, 'sz') ?? 1200) / 100) * (96 / 72)
    const properties = childOf(paragraph, 'a:pPr')
    const bullet = childOf(properties, 'a:buChar')?.attribs.char
    const side = properties?.attribs.algn ?? (bullet || own ? 'l' : 'ctr')
    const colour = colorIn(childOf(look, 'a:solidFill'), theme) ?? styled ?? '#1c1917'
    const text = lineOf(paragraph)
    const isBold = look?.attribs.b === '1'
    const wrapped = text
      ? wrapText(`${bullet ? '• ' : ''}${text}`, Math.max(1, box.w - 2 * INSET), size * (isBold ? BOLD : 1), MOST_LINES)
      : []
    return wrapped.map((line) => ({ line, size, side, colour, isBold }))
  })
  const height = lines.reduce((sum, { size }) => sum + size * LINE, 0)
  const anchor = childOf(body, 'a:bodyPr')?.attribs.anchor ?? (own ? 't' : 'ctr')
  // `y` is the top of the first line. Two lines of 16 pixels take 38.4, so in a box 100 high they
  // start 30.8 below its top.
  let y = box.y + (anchor === 't' ? INSET : anchor === 'b' ? box.h - height - INSET : (box.h - height) / 2)
  const written = lines.map(({ line, size, side, colour, isBold }) => {
    // Moves to the bottom of the line, so the lines must be written in order. The baseline then
    // sits 0.28 of the letter size above it.
    y += size * LINE
    const x = side === 'l' ? box.x + INSET : side === 'r' ? box.x + box.w - INSET : box.x + box.w / 2
    const end = { l: 'start', r: 'end' }[side] ?? 'middle'
    const weight = isBold ? ' font-weight="700"' : ''
    const place = `x="${short(x)}" y="${short(y - size * 0.28)}" text-anchor="${end}"`
    return `<text ${place} font-family="Inter, Calibri, sans-serif" font-size="${short(size)}"${weight} fill="${colour}">${escapeHtml(line)}</text>`
  })
  return written.join('')
}
/**
 * For each paragraph, not for the whole box.
 */
const MOST_LINES = 60

// ── how they come through the converter, which knows none of them ────────────
/** Signs that no text has: a picture's number stands between them until the markup is put together. */
const [OPEN, CLOSE] = ['\u{10fff0}', '\u{10fff1}']
export const markOf = (index: number): string => `${OPEN}${index}${CLOSE}`
/**
 * The signs are spelled out again in the pattern and must match `OPEN` and `CLOSE`. Since a
 * function supplies the replacement, a "$" in the written markup is kept as it is.
 */
export const replaceMarks = (text: string, write: (index: number) => string): string =>
  text.replace(/\u{10fff0}(\d+)\u{10fff1}/gu, (_, index: string) => write(Number(index)))
