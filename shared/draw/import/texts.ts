// Texts of SVG as those of a drawing: their lines as they stand, in one style each.
import type { DrawBox, DrawNode, DrawText } from '../doc/types.ts'
import type { Draft } from '../doc/values.ts'
import { factsOf } from '../geometry/facts.ts'
import { resolveSvgFont } from './fonts.ts'
import { foldNodeTransform } from './frames.ts'
import type { SvgImporter, SvgWalkContext } from './importer.ts'
import { isInRange, parseNumberList } from './lengths.ts'
import { displayName } from './names.ts'
import { readFill, readStroke } from './paints.ts'
import type { SvgComputedStyle } from './styles.ts'
import type { SvgElement } from './tree.ts'

interface Run {
  x: number | undefined
  y: number | undefined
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
}
function readRuns(importer: SvgImporter, element: SvgElement, style: SvgComputedStyle, reading: Reading, depth = 0): void {
  const [xs, ys] = [parseNumberList(element.get('x') ?? ''), parseNumberList(element.get('y') ?? '')]
  const moves = ['dx', 'dy', 'rotate', 'textLength'].some((name) => element.get(name) !== undefined)
  if (xs.length > 1 || ys.length > 1 || moves) reading.isSpread = true
  let place: Pick<Run, 'x' | 'y'> | undefined = xs.length || ys.length ? { x: xs[0], y: ys[0] } : undefined
  const put = (text: string) => {
    reading.runs.push({ x: place?.x, y: place?.y, text, style })
    place = undefined
  }
  for (const child of element.children) {
    if (typeof child === 'string') {
      put(keepsBlanks(style) ? child.replace(/[\n\r\t]/g, ' ') : child.replace(/[\n\r]/g, '').replaceAll('\t', ' '))
      continue
    }
    if (!child.isSvg || !PARTS.has(child.name) || depth >= DEEPEST) continue
    if (child.name === 'textPath')
      importer.note('textpath', '1 text on a path was imported as plain text.', '{n} texts on paths were imported as plain text.')
    const look = importer.computeStyle(child, style)
    if (look.get('display') === 'none') continue
    if (place) put('')
    readRuns(importer, child, look, reading, depth + 1)
  }
  if (place) put('')
}

const LOOK = ['fill', 'fill-opacity', 'stroke', 'stroke-width', 'font-family', 'font-weight', 'font-style', 'letter-spacing', 'text-anchor']
const isSameLook = (a: SvgComputedStyle, b: SvgComputedStyle): boolean =>
  a === b || (a.fontSize === b.fontSize && LOOK.every((name) => a.get(name) === b.get(name)))

function linesOf(runs: readonly Run[]): { lines: Line[]; isMixed: boolean } {
  const lines: Line[] = []
  let isMixed = false
  let pen = { x: 0, y: 0 }
  /** Kept, since looking through the line for every word of it would take minutes with a long one. */
  let hasWords = false
  for (const { style, text, x, y } of runs) {
    const at = { x: x ?? pen.x, y: y ?? pen.y }
    const line = lines.at(-1)
    pen = at
    if (!line || (y !== undefined && Math.abs(y - line.y) > 1e-6)) {
      lines.push({ ...at, text, style })
      hasWords = text.trim() !== ''
      continue
    }
    if (text.trim()) {
      if (!hasWords) line.style = style
      else if (!isSameLook(line.style, style)) isMixed = true
      hasWords = true
    }
    line.text += text
  }
  for (const line of lines) if (!keepsBlanks(line.style)) line.text = line.text.replace(/ +/g, ' ').trim()
  return { lines, isMixed }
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

export function importText(importer: SvgImporter, element: SvgElement, context: SvgWalkContext, style: SvgComputedStyle): DrawNode[] {
  const reading: Reading = { runs: [], isSpread: false }
  readRuns(importer, element, style, reading)
  const { isMixed, lines } = linesOf(reading.runs)
  if (!lines.some(({ text }) => text.trim())) return []
  if (reading.isSpread)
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
  if (UNDERLINED.test(style.get('text-decoration') ?? ''))
    importer.note(
      'textdeco',
      '1 text object is underlined or struck through, which OmbrixDraw does not draw yet.',
      '{n} text objects are underlined or struck through, which OmbrixDraw does not draw yet.',
    )
  const made = paragraphsOf(lines).flatMap((paragraph): DrawNode[] => {
    const object = paragraph.some(({ text }) => text) ? textNode(importer, element, paragraph, context) : undefined
    return object ? [object] : []
  })
  return made.length > 1 && !context.measure ? importer.wrap(made, { name: displayName(element) ?? 'Text' }) : made
}

const ALIGNS = { middle: 'center', end: 'right' } as const
const LETTER = 0.62
const round = (value: number, digits: number): number => Math.round(value * 10 ** digits) / 10 ** digits

function textNode(importer: SvgImporter, element: SvgElement, lines: readonly Line[], context: SvgWalkContext): DrawText | undefined {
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
    y: y - size,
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
  return { ...folded, fill: readFill(importer, style, place).paint, ...(stroke && { stroke }), ...importer.common(element, style) }
}
