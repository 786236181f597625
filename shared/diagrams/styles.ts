// How a shape or line looks: theme, then the shape's own style, then what the
// user set. Canvas and pictures both ask here, so that they look alike.

import { dist, polyLength } from './boxes.ts'
import { getShape } from './registry.ts'
import type { ShapeDefinition } from './shapes/kit.ts'
import { getTheme, type MapTheme } from './themes.ts'
import type { ArrowKind, Dash, MapBindingRule, MapEdge, MapNode, MapNodeStyle, MapPoint } from './types.ts'

export interface ResolvedNodeStyle extends Required<Omit<MapNodeStyle, 'radius'>> {
  radius?: number
}

export interface ResolvedEdgeStyle {
  stroke: string
  strokeWidth: number
  dash: Dash
  startArrow: ArrowKind
  endArrow: ArrowKind
  fontSize: number
  textColor: string
}

const COLOR = /^(#[\da-f]{3,8}|[a-z]+|(rgb|hsl)a?\([\d\s.,%/a-z+-]*\)|(hwb|lab|lch|oklab|oklch|color)\([\d\s.,%/a-z+-]*\))$/i
/** Plain colours only: a `url(…)` from a file would load an address as soon as the diagram is drawn. */
export const isColor = (value: string | undefined): value is string => value !== undefined && COLOR.test(value)

const PICTURE = /^data:image\/(png|jpe?g|gif|webp|avif|bmp|svg\+xml)[;,]/i
/** Pictures lie in the diagram itself; other addresses are not fetched. */
export const isPicture = (value: string | undefined): value is string => value !== undefined && PICTURE.test(value)

/** The patch's present values over those of the base. */
export function overlay<T extends object>(base: T, patch?: Partial<T>): T {
  if (!patch) return base
  const result = { ...base }
  for (const key of Object.keys(patch) as (keyof T)[]) {
    const value = patch[key]
    if (value !== undefined) result[key] = value as T[keyof T]
  }
  return result
}

function withColors(style: MapNodeStyle | undefined): MapNodeStyle | undefined {
  if (!style) return undefined
  const checked = { ...style }
  for (const key of ['fill', 'stroke', 'textColor'] as const) if (!isColor(checked[key])) delete checked[key]
  return checked
}

const lineArt = new Map<ShapeDefinition, boolean>()
/** Whether the label stands beside or below what is drawn, on the page itself. */
function labelledOnPage(shape: ShapeDefinition): boolean {
  if (shape.container || shape.special === 'text' || shape.special === 'icon') return true
  const known = lineArt.get(shape) ?? shape.draw(shape.w, shape.h).parts[0]?.paint === 'none'
  lineArt.set(shape, known)
  return known
}

function baseStyle(node: MapNode, theme: MapTheme): ResolvedNodeStyle {
  const shape = getShape(node.shape)
  const color = [node.color, shape.color].find(isColor) ?? theme.stroke
  const tint = theme.fillMode === 'tint'
  // Where fills are strong, labels are white: on the page nobody could read them.
  const unfilled = (node.style?.fill ?? shape.defaultStyle?.fill) === 'none'
  const bare = unfilled || labelledOnPage(shape)
  const pageText = tint && theme.fillOpacity > 0.5 && bare ? theme.line : theme.textColor
  const style: ResolvedNodeStyle = {
    fill: tint ? color : theme.fill,
    // A fill that belongs to the shape, as a sticky note's, is not tinted.
    fillOpacity: isColor(shape.defaultStyle?.fill) && shape.defaultStyle.fill !== 'none' ? 1 : theme.fillOpacity,
    stroke: theme.strokeMode === 'shape' ? color : theme.stroke,
    strokeWidth: theme.strokeWidth,
    strokeDash: 'solid',
    opacity: 1,
    shadow: false,
    fontFamily: theme.fontFamily,
    fontSize: theme.fontSize,
    bold: false,
    italic: false,
    underline: false,
    strike: false,
    textColor: pageText,
    textAlign: 'center',
    vAlign: 'middle',
  }
  const ombrix = theme.id === 'ombrix'
  if (ombrix && shape.id === 'process') Object.assign(style, { fill: '#ffffff', fillOpacity: 1 })
  // Without a fill or with dashes, the outline is the shape.
  if (!theme.strokeWidth && (unfilled || shape.defaultStyle?.strokeDash)) style.strokeWidth = theme.lineWidth
  if (shape.container && tint) style.fillOpacity = Math.min(style.fillOpacity, 0.05)
  if (shape.special === 'text') {
    Object.assign(style, { fill: 'none', stroke: 'none', strokeWidth: 0, textColor: ombrix ? color : pageText })
  }
  if (shape.special === 'sticky') style.textColor = '#1c1917'
  return style
}

/** `rule` is the binding rule that matched the shape's table row; its colours win over all others. */
export function resolveNodeStyle(node: MapNode, themeId?: string, rule?: MapBindingRule): ResolvedNodeStyle {
  const base = baseStyle(node, getTheme(themeId))
  const style = overlay(overlay(base, getShape(node.shape).defaultStyle), withColors(node.style))
  if (!rule) return style
  const result = { ...style }
  if (isColor(rule.fill)) Object.assign(result, { fill: rule.fill, fillOpacity: Math.max(style.fillOpacity, 0.85) })
  if (isColor(rule.stroke)) result.stroke = rule.stroke
  if (isColor(rule.textColor)) result.textColor = rule.textColor
  return result
}

export function resolveEdgeStyle(edge: MapEdge, themeId?: string, defaultEndArrow: ArrowKind = 'arrow'): ResolvedEdgeStyle {
  const theme = getTheme(themeId)
  const dark = theme.id === 'blueprint' || theme.id === 'dark'
  return {
    stroke: isColor(edge.stroke) ? edge.stroke : theme.line,
    strokeWidth: edge.strokeWidth ?? theme.lineWidth,
    dash: edge.dash ?? edge.style,
    startArrow: edge.startArrow ?? 'none',
    endArrow: edge.endArrow ?? defaultEndArrow,
    fontSize: edge.fontSize ?? 11,
    textColor: isColor(edge.textColor) ? edge.textColor : dark ? theme.textColor : '#334155',
  }
}

/** The colour of inner lines, marks and glyphs. On a strong fill of the same colour it is shaded, so that they show there and on the page. */
export function inkOf({ fill, fillOpacity, stroke, textColor }: ResolvedNodeStyle): string {
  if (stroke === 'none') return textColor
  const channels = /^#([\da-f]{2})([\da-f]{2})([\da-f]{2})$/i
    .exec(stroke)
    ?.slice(1)
    .map((hex) => Number.parseInt(hex, 16))
  if (fill !== stroke || fillOpacity <= 0.5 || !channels) return stroke
  const [r = 0, g = 0, b = 0] = channels
  const towards = 0.3 * r + 0.6 * g + 0.1 * b < 60 ? 255 : 0
  const shaded = channels.map((value) => Math.round(0.55 * value + 0.45 * towards))
  return `#${shaded.map((value) => value.toString(16).padStart(2, '0')).join('')}`
}

const DASH_ARRAYS: Partial<Record<Dash, readonly number[]>> = { dashed: [6, 4], dotted: [1, 2.5], dashdot: [7, 3, 1, 3] }

/** The dash pattern as text, or nothing for an unbroken line. */
export const dashArray = (dash: Dash | undefined, width: number): string | undefined =>
  dash && DASH_ARRAYS[dash]?.map((part) => part * Math.max(1, width)).join(' ')

const ENTITIES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' }

/** Text for XML. What XML does not permit is left out: one such character makes the whole file unreadable. */
export const esc = (text: string): string =>
  text.replace(/[&<>"\uFFFE\uFFFF\p{Cs}]|(?![\t\n\r])\p{Cc}/gu, (character) => ENTITIES[character] ?? '')

export function tableDims(node: Pick<MapNode, 'cells' | 'shape'>): { rows: number; cols: number } {
  if (node.cells?.length) return { rows: node.cells.length, cols: Math.max(1, ...node.cells.map((row) => row.length)) }
  const size = /(\d+)x(\d+)/.exec(node.shape)
  return { cols: Number(size?.[1] ?? 3) || 1, rows: Number(size?.[2] ?? 3) || 1 }
}

/** What a shape says, for files that know no tables: its label, and each row of its cells on a line. */
export const wordsOf = ({ label, cells = [] }: Pick<MapNode, 'label' | 'cells'>): string =>
  [label, ...cells.map((row) => row.filter((text) => text.trim()).join(' | '))].filter((line) => line.trim()).join('\n')

/** How far along a route, from 0 to 1, its point nearest to the given one lies. */
export function routeFractionNearPoint(route: readonly MapPoint[], point: MapPoint): number {
  const length = polyLength(route)
  if (!length) return 0
  let [best, nearest, before] = [0, Number.POSITIVE_INFINITY, 0]
  for (let i = 1; i < route.length; i++) {
    const [a, b] = [route[i - 1] as MapPoint, route[i] as MapPoint]
    const [dx, dy, long] = [b.x - a.x, b.y - a.y, dist(a, b)]
    const t = long ? Math.max(0, Math.min(1, ((point.x - a.x) * dx + (point.y - a.y) * dy) / long ** 2)) : 0
    const distance = dist(point, { x: a.x + t * dx, y: a.y + t * dy })
    if (distance < nearest) [best, nearest] = [before + t * long, distance]
    before += long
  }
  return best / length
}
