// Fills and strokes of SVG as those of a drawing.
import type { DrawPaint, DrawStroke } from '../doc/types.ts'
import type { Draft } from '../doc/values.ts'
import { strokeScale } from '../geometry/matrix.ts'
import { type CssColour, parseCssColor } from './colours.ts'
import { gradientSpec, isGradient, type MappedGradient, mapGradientToBox } from './gradients.ts'
import { parseNumberOrPercent, parseShare } from './lengths.ts'
import type { SvgComputedStyle } from './styles.ts'
import { isAnisotropic } from './transforms.ts'
import type { PaintPlace, SvgWalk } from './walk.ts'

const NO_PAINT: DrawPaint = { type: 'none' }
const round = (value: number): number => Math.round(value * 10_000) / 10_000

function colourPaint({ alpha, hex }: CssColour, opacity: number): DrawPaint {
  const seen = round(Math.max(0, Math.min(1, alpha * opacity)))
  return { type: 'solid', color: hex, ...(seen < 1 && { opacity: seen }) }
}

export function readPaint(
  importer: SvgWalk,
  given: string | undefined,
  opacity: number,
  style: SvgComputedStyle,
  place: PaintPlace,
  isFill: boolean,
): MappedGradient {
  const value = (given ?? (isFill ? 'black' : 'none')).trim()
  if (value === 'none') return { paint: NO_PAINT }
  if (value === 'context-fill' || value === 'context-stroke') {
    const { markerPaints } = importer
    if (!markerPaints) return { paint: NO_PAINT }
    const isOfFill = value === 'context-fill'
    const own = isOfFill ? markerPaints.fill : markerPaints.stroke
    if (own?.startsWith('context-')) return { paint: NO_PAINT }
    if (importer.resource(own, 'paint', 'pattern')) {
      importer.note(
        'contextpattern',
        '1 shape takes a pattern from what uses it, which OmbrixDraw cannot draw; it was imported without it.',
        '{n} shapes take a pattern from what uses them, which OmbrixDraw cannot draw; they were imported without it.',
      )
      return { paint: NO_PAINT }
    }
    return readPaint(importer, own, opacity, markerPaints.style, { ...place, ...markerPaints.place }, isOfFill)
  }
  const colourOf = (text: string) => parseCssColor(/^currentcolor$/i.test(text) ? (style.get('color') ?? 'black') : text)
  const colour = colourOf(value)
  if (colour) return { paint: colourPaint(colour, opacity) }
  if (/^url\(/i.test(value)) {
    const rest = value.slice(value.indexOf(')') + 1).trim()
    // With anything else behind it the whole value says nothing.
    if (rest && rest !== 'none' && !colourOf(rest)) return unread(importer, value, isFill)
    const target = importer.urlTarget(value, 'paint')
    if (target && target !== 'external' && isGradient(target)) {
      const spec = gradientSpec(importer, target)
      const made = mapGradientToBox(importer, spec, place.objectBox(), place.ctm, place.target(), Math.max(0, Math.min(1, opacity)))
      // Shares of a box without a width or a height say nothing.
      if (made.paint.type !== 'none' || !spec.stops.length) return made
    }
    const fallback = colourOf(rest)
    return { paint: fallback ? colourPaint(fallback, opacity) : NO_PAINT }
  }
  return unread(importer, value, isFill)
}
function unread(importer: SvgWalk, value: string, isFill: boolean): MappedGradient {
  importer.note(
    'badcolor',
    `1 colour could not be read ("${value.slice(0, 40)}") and was imported as ${isFill ? 'black' : 'no stroke'}.`,
    '{n} colours could not be read and were imported with their defaults.',
  )
  return { paint: isFill ? { type: 'solid', color: '#000000' } : NO_PAINT }
}

export const readFill = (importer: SvgWalk, style: SvgComputedStyle, place: PaintPlace): MappedGradient =>
  readPaint(importer, style.get('fill'), parseShare(style.get('fill-opacity'), 1), style, place, true)

const oneOf = <Word extends string>(words: readonly Word[], value: string | undefined): Word | undefined =>
  words.find((word) => word === value)

function dashOf(importer: SvgWalk, style: SvgComputedStyle, factor: number, size: { vw: number; vh: number }): number[] | undefined {
  const given = style.get('stroke-dasharray')
  if (!given || given === 'none') return undefined
  const items = given
    .split(/[\s,]+/)
    .filter(Boolean)
    .map((item) => importer.length(item, 'other', size, style.fontSize))
  if (!items.every((item): item is number => item !== undefined && item >= 0) || !items.some((item) => item > 0)) return undefined
  const offset = importer.length(style.get('stroke-dashoffset'), 'other', size, style.fontSize) ?? 0
  const whole = items.length % 2 ? [...items, ...items] : items
  const list = Math.abs(offset) > 1e-9 ? shifted(whole, offset) : whole
  const cap = style.get('stroke-linecap')
  // With such ends a dash without length is a dot.
  const isDotted = list[0] === 0 && whole[0] !== 0 && (cap === 'round' || cap === 'square')
  if (isDotted)
    importer.note(
      'dashoffset',
      '1 dashed stroke has a dash offset, which OmbrixDraw does not keep; its dashes may start at a different point.',
      '{n} dashed strokes have dash offsets, which OmbrixDraw does not keep; their dashes may start at different points.',
    )
  return (isDotted ? whole : list).map((item) => round(item * factor))
}
/** Begins the pattern later, with what is left of the dash or gap there. */
function shifted(list: readonly number[], offset: number): number[] {
  const whole = list.reduce((sum, item) => sum + item, 0)
  let left = ((offset % whole) + whole) % whole
  let at = 0
  while (at < list.length - 1 && left >= (list[at] as number)) {
    left -= list[at] as number
    at++
  }
  const first = (list[at] as number) - left
  const rest = [...list.slice(at + 1), ...list.slice(0, at)]
  // A pattern begins with a dash: within a gap, with one that has no length.
  if (at % 2) return [0, first, ...rest, left]
  return left ? [first, ...rest, left, 0] : [first, ...rest]
}

/** Where nothing can be cut out of a gradient that is painted in its own space. */
export const noteRoundGradient = (importer: SvgWalk): void =>
  importer.note(
    'roundgradient',
    '1 radial gradient is an ellipse in the file; on a stroke or a text it was imported as a circle.',
    '{n} radial gradients are ellipses in the file; on strokes and texts they were imported as circles.',
  )

export function readStroke(importer: SvgWalk, style: SvgComputedStyle, place: PaintPlace): DrawStroke | undefined {
  const { exact, paint } = readPaint(importer, style.get('stroke'), parseShare(style.get('stroke-opacity'), 1), style, place, false)
  if (paint.type === 'none') return undefined
  if (exact) noteRoundGradient(importer)
  const isFixed = style.get('vector-effect') === 'non-scaling-stroke'
  const factor = isFixed ? 1 : strokeScale(place.ctm)
  const size = { vw: importer.rootW, vh: importer.rootH }
  const width = importer.length(style.get('stroke-width'), 'other', size, style.fontSize) ?? 1
  if (!(width > 0) || !(factor > 0)) return undefined
  if (!isFixed && isAnisotropic(place.ctm))
    importer.note(
      'aniso',
      '1 stroke was stretched unevenly by its transform; its width was averaged.',
      '{n} strokes were stretched unevenly by their transforms; their widths were averaged.',
    )
  const made: Draft<DrawStroke> = { paint, width: round(width * factor) }
  const cap = oneOf(['butt', 'round', 'square'], style.get('stroke-linecap'))
  const join = style.get('stroke-linejoin')
  const known = oneOf(['miter', 'round', 'bevel'], join === 'miter-clip' || join === 'arcs' ? 'miter' : join)
  const limit = parseNumberOrPercent(style.get('stroke-miterlimit'))
  const dash = dashOf(importer, style, factor, size)
  if (cap) made.cap = cap
  if (known) made.join = known
  if (limit !== undefined && limit >= 1 && limit !== 4) made.miterLimit = limit
  if (dash) made.dash = dash
  return made
}
