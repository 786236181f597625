// Texts of SVG as those of a drawing: their lines as they stand, in one style each.
import type { DrawBox, DrawNode, DrawText } from '../doc/types.ts'
import type { Draft } from '../doc/values.ts'
import { factsOf } from '../geometry/facts.ts'
import { mapPoint } from '../geometry/matrix.ts'
import { passesSwitch } from './elementKinds.ts'
import { resolveSvgFont } from './fonts.ts'
import { foldNodeTransform } from './frames.ts'
import { isInRange } from './lengths.ts'
import { localPath } from './localPath.ts'
import { displayName } from './names.ts'
import { noteRoundGradient, readFill, readStroke } from './paints.ts'
import { paintOrder } from './shapes.ts'
import type { SvgComputedStyle } from './styles.ts'
import type { SvgElement } from './tree.ts'
import type { SvgWalk, SvgWalkContext } from './walk.ts'

interface Run {
  x: number | undefined
  y: number | undefined
  /** From where it would stand. */
  dx: number
  dy: number
  text: string
  style: SvgComputedStyle
}
interface Line {
  x: number
  y: number
  text: string
  style: SvgComputedStyle
}
const DEEPEST = 16
const PARTS: ReadonlySet<string> = new Set(['tspan', 'textPath', 'a'])
const keepsBlanks = (style: SvgComputedStyle): boolean => style.get('white-space')?.startsWith('pre') === true

interface Reading {
  runs: Run[]
  isSpread: boolean
  /** Of the whole text: parts may hide by themselves. */
  isHidden: boolean
  hidesPart: boolean
}
const isHidden = (style: SvgComputedStyle): boolean => /^(?:hidden|collapse)$/.test(style.get('visibility') ?? '')
/** Where a text on a path begins, in the units of the text. */
function startOfPath(importer: SvgWalk, element: SvgElement, viewport: { vw: number; vh: number }): { x: number; y: number } | undefined {
  const target = element.link?.trim().startsWith('#') ? importer.hrefTarget(element.link, 'use') : undefined
  if (!target || target === 'external') return undefined
  const style = importer.styleOf(target)
  const path = importer.measured(() => localPath(importer, target, style, viewport))?.path
  const start = path?.subpaths[0]?.nodes[0]
  return start && mapPoint(importer.transformOf(target, style, viewport), start)
}
const NOWHERE = { x: undefined, y: undefined, dx: 0, dy: 0 }

function readRuns(importer: SvgWalk, element: SvgElement, style: SvgComputedStyle, reading: Reading, depth = 0): void {
  const viewport = { vw: importer.rootW, vh: importer.rootH }
  /** The first of as many as there are letters. */
  const read = (name: string, axis: 'x' | 'y') => {
    const [first, ...more] =
      element
        .get(name)
        ?.trim()
        .split(/[\s,]+/) ?? []
    if (more.length) reading.isSpread = true
    return importer.length(first, axis, viewport, style.fontSize)
  }
  if (element.get('rotate') !== undefined || element.get('textLength') !== undefined) reading.isSpread = true
  const given = { x: read('x', 'x'), y: read('y', 'y'), dx: read('dx', 'x') ?? 0, dy: read('dy', 'y') ?? 0 }
  let place: typeof given | undefined = given.x === undefined && given.y === undefined && !given.dx && !given.dy ? undefined : given
  const isGone = isHidden(style) && !reading.isHidden
  const put = (words: string) => {
    if (isGone && words.trim()) reading.hidesPart = true
    reading.runs.push({ ...NOWHERE, ...place, text: isGone ? '' : words, style })
    place = undefined
  }
  for (const child of element.children) {
    if (typeof child === 'string') {
      put(keepsBlanks(style) ? child.replace(/[\n\r\t]/g, ' ') : child.replace(/[\n\r]/g, '').replaceAll('\t', ' '))
      continue
    }
    if (!child.isSvg || !PARTS.has(child.name) || !passesSwitch(child) || depth >= DEEPEST) continue
    if (child.name === 'textPath')
      importer.note('textpath', '1 text on a path was imported as plain text.', '{n} texts on paths were imported as plain text.')
    const look = importer.computeStyle(child, style)
    if (look.get('display') === 'none') continue
    if (place) put('')
    const start = child.name === 'textPath' && startOfPath(importer, child, viewport)
    if (start) reading.runs.push({ ...NOWHERE, ...start, text: '', style: look })
    readRuns(importer, child, look, reading, depth + 1)
  }
  if (place) put('')
}

const LOOK = [
  'fill',
  'fill-opacity',
  'stroke',
  'stroke-width',
  'paint-order',
  'font-family',
  'font-weight',
  'font-style',
  'letter-spacing',
  'text-anchor',
]
const isSameLook = (a: SvgComputedStyle, b: SvgComputedStyle): boolean =>
  a === b || (a.fontSize === b.fontSize && LOOK.every((name) => a.get(name) === b.get(name)))

function linesOf(runs: readonly Run[]): { lines: Line[]; isMixed: boolean; isShifted: boolean } {
  const lines: Line[] = []
  let isMixed = false
  /** Letters within a line stand higher, lower or further on. */
  let isShifted = false
  let pen = { x: 0, y: 0 }
  /** Kept, since looking through the line for every word of it would take minutes with a long one. */
  let hasWords = false
  for (const { dx, dy, style, text, x, y } of runs) {
    const isPlaced = x !== undefined || y !== undefined || !hasWords
    if (!isPlaced && (dx || dy)) isShifted = true
    const at = { x: (x ?? pen.x) + (isPlaced ? dx : 0), y: (y ?? pen.y) + (isPlaced ? dy : 0) }
    const line = lines.at(-1)
    pen = at
    const isBelow = line && isPlaced && Math.abs(at.y - line.y) > 1e-6
    // Words with a place of their own, as in the columns of a table.
    const isBeside = line && isPlaced && Math.abs(at.x - line.x) > 1e-6 && text.trim() !== ''
    if (!line || isBelow || (isBeside && hasWords)) {
      // What only says where the text begins is no line.
      if (lines.length === 1 && !hasWords) lines.pop()
      lines.push({ ...at, text, style })
      hasWords = text.trim() !== ''
      continue
    }
    if (isBeside) line.x = at.x
    if (text.trim()) {
      if (!hasWords) line.style = style
      else if (!isSameLook(line.style, style)) isMixed = true
      hasWords = true
    }
    line.text += text
  }
  for (const line of lines) if (!keepsBlanks(line.style)) line.text = line.text.replace(/ +/g, ' ').trim()
  return { lines, isMixed, isShifted }
}

/** Lines that stand below each other as one text would write them. */
function paragraphsOf(lines: readonly Line[]): Line[][] {
  const paragraphs: Line[][] = []
  for (const line of lines) {
    const own = paragraphs.at(-1)
    const [first, second] = own ?? []
    const last = own?.at(-1)
    const step = last ? line.y - last.y : 0
    const belongs =
      first !== undefined &&
      Math.abs(first.x - line.x) <= 1e-6 &&
      isSameLook(first.style, line.style) &&
      step > 0 &&
      (!second || Math.abs(step - (second.y - first.y)) <= 0.01)
    if (belongs) own?.push(line)
    else paragraphs.push([line])
  }
  return paragraphs
}

const UNDERLINED = /underline|line-through|overline/
const DOWNWARDS = /^(?:vertical|sideways|tb)/

export function importText(importer: SvgWalk, element: SvgElement, context: SvgWalkContext, style: SvgComputedStyle): DrawNode[] {
  const reading: Reading = { runs: [], isSpread: false, isHidden: isHidden(style), hidesPart: false }
  readRuns(importer, element, style, reading)
  const { isMixed, isShifted, lines } = linesOf(reading.runs)
  if (!lines.some(({ text }) => text.trim())) return []
  if (reading.isSpread || isShifted)
    importer.note(
      'textpos',
      '1 text object uses per-character positioning; its characters were laid out evenly instead.',
      '{n} text objects use per-character positioning; their characters were laid out evenly instead.',
    )
  if (isMixed)
    importer.note(
      'textmixed',
      '1 text object mixes character styles; it was imported with one style.',
      '{n} text objects mix character styles; each was imported with one style.',
    )
  if (reading.hidesPart)
    importer.note(
      'texthidden',
      '1 text object hides some of its words, which were left out; what follows them moved up.',
      '{n} text objects hide some of their words, which were left out; what follows them moved up.',
    )
  if (UNDERLINED.test(style.get('text-decoration') ?? ''))
    importer.note(
      'textdeco',
      '1 text object is underlined or struck through, which OmbrixDraw does not draw yet.',
      '{n} text objects are underlined or struck through, which OmbrixDraw does not draw yet.',
    )
  if (DOWNWARDS.test(style.get('writing-mode') ?? ''))
    importer.note(
      'textdown',
      '1 text object runs from top to bottom; it was laid out from left to right instead.',
      '{n} text objects run from top to bottom; they were laid out from left to right instead.',
    )
  const made = paragraphsOf(lines).flatMap((paragraph): DrawNode[] => {
    const object = paragraph.some(({ text }) => text) ? textNode(importer, element, paragraph, context) : undefined
    return object ? [object] : []
  })
  return made.length > 1 && !context.measure ? importer.wrap(made, { name: displayName(element) ?? 'Text' }) : made
}

const ALIGNS = { middle: 'center', end: 'right' } as const
const LETTER = 0.62
/** How far below its place a line stands that is not placed by its baseline, in shares of the font size. */
const BELOW: Readonly<Record<string, number>> = {
  central: 0.36,
  middle: 0.27,
  hanging: 0.78,
  'text-before-edge': 0.97,
  'text-after-edge': -0.24,
}
const round = (value: number, digits: number): number => Math.round(value * 10 ** digits) / 10 ** digits

function textNode(importer: SvgWalk, element: SvgElement, lines: readonly Line[], context: SvgWalkContext): DrawNode | undefined {
  const [{ style, x, y }, second] = lines as [Line, ...Line[]]
  const size = style.fontSize
  if (!isInRange(x, y, size)) return undefined
  const anchor = style.get('text-anchor')
  const align = anchor === 'middle' || anchor === 'end' ? ALIGNS[anchor] : undefined
  const given = style.get('letter-spacing')
  const spacing = given === 'normal' ? 0 : (importer.length(given, 'other', context, size) ?? 0)
  const longest = Math.max(...lines.map(({ text }) => text.length))
  const w = Math.max(8, Math.ceil(longest * (size * LETTER + Math.max(0, spacing)) + size))
  const box: DrawBox = {
    x: align === 'center' ? x - w / 2 : align ? x - w : x,
    y: y + size * ((BELOW[style.get('dominant-baseline') ?? ''] ?? 0) - 1),
    w,
    h: size * (1 + (lines.length - 1) * (second ? (second.y - y) / size : 1.2)),
  }
  const font = resolveSvgFont(style)
  if (font.unreadable)
    importer.note(
      'badfont',
      '1 font name could not be read; the default font was used.',
      '{n} font names could not be read; the default font was used.',
    )
  const texts = lines.map(({ text }) => text)
  const distance = second ? round((second.y - y) / size, 6) : 1.2
  const made: Draft<DrawText> = {
    id: context.measure ? 'm' : importer.newId('txt'),
    type: 'text',
    x: box.x,
    y: box.y,
    w,
    text: texts.join('\n'),
    lines: texts,
    fontSize: size,
    fill: { type: 'none' },
  }
  if (font.family) made.fontFamily = font.family
  if (font.weight !== undefined && font.weight !== 400) made.fontWeight = font.weight
  if (font.italic) made.italic = true
  if (align) made.align = align
  if (Math.abs(distance - 1.2) > 1e-9) made.lineHeight = distance
  if (spacing) made.letterSpacing = round(spacing, 4)
  const folded = foldNodeTransform<DrawText>(made, context.ctm)
  if (context.measure) return folded
  if (!importer.produce()) return undefined
  importer.report.counts.texts++
  const place = { objectBox: () => box, ctm: context.ctm, target: () => factsOf(folded).bounds ?? box }
  const stroke = style.has('stroke') ? readStroke(importer, style, place) : undefined
  const { exact, paint: fill } = readFill(importer, style, place)
  if (exact) noteRoundGradient(importer)
  const look = importer.common(element, style)
  const order = paintOrder(style)
  if (!stroke || fill.type === 'none' || order.indexOf('fill') < order.indexOf('stroke'))
    return { ...folded, fill, ...(stroke && { stroke }), ...look }
  // Letters paint their outline last: one that lies behind them, as on maps, is a text of its own.
  const outline: DrawText = { ...folded, id: importer.newId('txt'), fill: { type: 'none' }, stroke }
  return importer.wrap([outline, { ...folded, fill }], { name: 'Text', ...look })[0]
}
