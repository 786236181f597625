// One line as SVG: the line itself with its heads, and its label.
import { fmt } from '../numbers.ts'
import { arrowHeadPath } from '../routing/arrowHeads.ts'
import type { RouteResult } from '../routing/route.ts'
import { dashArray, esc, type ResolvedEdgeStyle, resolveEdgeStyle } from '../styles.ts'
import type { MapEdge } from '../types.ts'
import { LINE_HEIGHT, textUnits, wrapText } from './text.ts'

/**
 * Grows with the line: a width of 2 gives 9.4. The room for a label is reckoned with the same
 * size, so a change here also moves its line breaks.
 */
const headSize = ({ strokeWidth }: { strokeWidth: number }) => 5 + 2.2 * strokeWidth
/** How far the plate of a label goes beyond its words on either side. */
const PLATE = 4

/**
 * The background is needed for heads that are filled with the page's colour, which hides the end
 * of the line beneath them.
 */
export function edgeSvg(edge: MapEdge, route: RouteResult, themeId: string | undefined, background: string): string {
  const style = resolveEdgeStyle(edge, themeId)
  const color = esc(style.stroke)
  const dashes = dashArray(style.dash, style.strokeWidth)
  const out = [
    `<path class="obx-edge" d="${route.path}" fill="none" stroke="${color}" stroke-width="${style.strokeWidth}"${dashes ? ` stroke-dasharray="${dashes}"` : ''} stroke-linejoin="round"/>`,
  ]
  // Both are undefined for a route without points, and then no heads are drawn.
  const [first, last] = [route.points[0], route.points.at(-1)]
  const size = headSize(style)
  const heads = [
    ...(first ? arrowHeadPath(style.startArrow, first, route.startAngle, size) : []),
    ...(last ? arrowHeadPath(style.endArrow, last, route.endAngle, size) : []),
  ]
  for (const head of heads) {
    // The head says which of three fills it wants; the looked-up value is already escaped for the
    // attribute.
    const fill = { stroke: color, background: esc(background), none: 'none' }[head.fill]
    out.push(
      `<path class="obx-arrowhead" d="${head.d}" fill="${fill}" stroke="${color}" stroke-width="${Math.max(1, 0.9 * style.strokeWidth)}" stroke-linejoin="round"/>`,
    )
  }
  return out.join('')
}

/** Drawn after all lines, or the later ones would run across the words. */
export function edgeLabelSvg(edge: MapEdge, route: RouteResult, themeId: string | undefined, background: string): string {
  // An empty label would otherwise leave a bare plate on the line.
  if (!edge.label) return ''
  const style = resolveEdgeStyle(edge, themeId)
  const { fontSize, textColor } = style
  return edgeLabel(linesBetween(edge.label, route, style), route.labelPoint, fontSize, textColor, background)
}

/**
 * An estimate from the characters, as no font is measured here: 10 units at size 11 count as 61.6.
 */
const widthOf = (text: string, fontSize: number) => textUnits(text) * fontSize * 0.56

/** Along a level line the shapes at its ends would cover what is wider, "€ 5,000" must not read "€ 5,00", and it would cover the heads. */
function linesBetween(label: string, { points, labelPoint }: RouteResult, style: ResolvedEdgeStyle): string[] {
  const { fontSize, startArrow, endArrow } = style
  const lines = label.split(/\r?\n/)
  // Level means that every route point lies within 1 of the label's height. On other routes the
  // label keeps the line breaks it was given.
  const isLevel = points.every(({ y }) => Math.abs(y - labelPoint.y) < 1)
  // The free distance from the label to one end, less the head and the plate's margin there. A
  // missing end counts as the label's own place, which leaves no room.
  const reach = (end = labelPoint, head?: string) => Math.abs(end.x - labelPoint.x) - (head === 'none' ? 0 : headSize(style) + PLATE)
  // The label is centred on its point, so the shorter side counts twice. With ends 100 away on
  // both sides, a line of width 2 and one arrow, that side has 100 - 13.4 = 86.6, and the room is
  // 173.2.
  const room = 2 * Math.max(0, Math.min(reach(points[0], startArrow), reach(points.at(-1), endArrow)))
  if (!isLevel || lines.every((line) => widthOf(line, fontSize) <= room)) return lines
  // The wrapping width never falls below the widest word, so a word may stick out over the room
  // rather than be split.
  const longest = Math.max(...label.split(/\s+/).map((word) => widthOf(word, fontSize)))
  return wrapText(label, Math.max(room, longest), fontSize, Number.POSITIVE_INFINITY)
}

function edgeLabel(lines: string[], at: { x: number; y: number }, fontSize: number, textColor: string, background: string): string {
  const height = LINE_HEIGHT * fontSize
  const w = Math.max(...lines.map((line) => widthOf(line, fontSize))) + 2 * PLATE
  const h = lines.length * height + 4
  const plate = `<rect x="${fmt(at.x - w / 2)}" y="${fmt(at.y - h / 2)}" width="${fmt(w)}" height="${fmt(h)}" rx="3" fill="${esc(background)}" fill-opacity="0.92"/>`
  const texts = lines.map((line, i) => {
    // Spreads the lines evenly around the point: two lines stand half a line height above and
    // below it, a single one exactly on it.
    const y = fmt(at.y + (i - (lines.length - 1) / 2) * height)
    return `<text x="${fmt(at.x)}" y="${y}" font-family="Inter, system-ui, sans-serif" font-size="${fontSize}" fill="${esc(textColor)}" text-anchor="middle" dominant-baseline="central">${esc(line)}</text>`
  })
  return plate + texts.join('')
}
