// A page of a diagram as one SVG document that needs nothing beside it.
import { aabb, nodeBox } from '../boxes.ts'
import { paintOrder, shownGraph } from '../layers.ts'
import { fmt } from '../numbers.ts'
import { type PageRoutes, routeAll } from '../routing/page.ts'
import { esc, isColor } from '../styles.ts'
import { getTheme } from '../themes.ts'
import type { MapBody, MapGraph } from '../types.ts'
import { nodeIcon } from './compartments.ts'
import { edgeLabelSvg, edgeSvg } from './edge.ts'
import { type IconOutlines, nodeSvg, SHADOW_ID } from './node.ts'

export interface MapSvgOptions {
  /**
   * Space on each side of the content, 48 when left out. Lines count towards the content by their
   * route points alone, so labels and heads that reach further have to fit in here.
   */
  padding?: number
  /** Instead of the diagram's and its theme's; "none" leaves it transparent. */
  background?: string
  /** Outlines by icon name. An icon without one is written as text in the icon font. */
  icons?: IconOutlines
}

export interface MapSvg {
  svg: string
  width: number
  height: number
}

/** What is shown, with its lines routed: several pictures of one diagram need this only once. */
export interface DrawnDiagram {
  /**
   * Kept beside the shown part because painting still reads the settings and the layers from it.
   */
  body: MapBody
  shown: MapGraph
  routes: PageRoutes
}

/** The names of all icons that a page shows. */
export const iconsOf = ({ nodes }: Pick<MapGraph, 'nodes'>): string[] => [...new Set(nodes.flatMap((node) => nodeIcon(node) ?? []))]

/**
 * Routes are computed from the shown nodes and edges alone, so the result fits this visibility.
 * After a change to the body or its layers it has to be made anew.
 */
export function drawDiagram(body: MapBody): DrawnDiagram {
  const shown = shownGraph(body, body.layers)
  const { lineJumps, defaultRouting } = body.settings ?? {}
  return { body, shown, routes: routeAll(shown.nodes, shown.edges, { lineJumps, defaultRouting }) }
}

function contentBounds({ shown, routes }: DrawnDiagram) {
  // Without this the bounds would stay infinite, and no usable size or offset could be computed
  // from them.
  if (!shown.nodes.length) return { x1: 0, y1: 0, x2: 320, y2: 180 }
  const bounds = { x1: Infinity, y1: Infinity, x2: -Infinity, y2: -Infinity }
  const take = (x1: number, y1: number, x2: number, y2: number) => {
    bounds.x1 = Math.min(bounds.x1, x1)
    bounds.y1 = Math.min(bounds.y1, y1)
    bounds.x2 = Math.max(bounds.x2, x2)
    bounds.y2 = Math.max(bounds.y2, y2)
  }
  for (const node of shown.nodes) {
    const box = aabb(nodeBox(node))
    take(box.x1, box.y1, box.x2, box.y2)
  }
  for (const route of routes.values()) for (const { x, y } of route.points) take(x, y, x, y)
  return bounds
}

export function paintDiagram(drawn: DrawnDiagram, options: MapSvgOptions = {}): MapSvg {
  const { body, shown, routes } = drawn
  const { settings, layers } = body
  const padding = options.padding ?? 48
  const themeId = settings?.theme
  // The first value that passes as a colour wins, so an unusable one falls through to the next.
  // The word "none" passes the check as well, which is how a transparent page gets here.
  const background = [options.background, settings?.background].find(isColor) ?? getTheme(themeId).background
  const bounds = contentBounds(drawn)
  // Content from x = 100 to 280 gives 180 + 2 * 48 = 276. The lower limit of 1 keeps the size
  // positive even with a negative padding.
  const width = Math.max(1, Math.round(bounds.x2 - bounds.x1 + 2 * padding))
  const height = Math.max(1, Math.round(bounds.y2 - bounds.y1 + 2 * padding))

  const shadow = shown.nodes.some((node) => node.style?.shadow)
    ? `<defs><filter id="${SHADOW_ID}" x="-20%" y="-20%" width="140%" height="160%"><feDropShadow dx="0" dy="3" stdDeviation="2.5" flood-opacity="0.22"/></filter></defs>`
    : ''
  const order = paintOrder(shown, layers)
  // SVG paints in document order: containers, then all lines, then all line labels, then the other
  // shapes. The edges are walked twice so that no line crosses the label of another.
  const content = [
    ...order.containers.map((node) => nodeSvg(node, themeId, options.icons)),
    ...[edgeSvg, edgeLabelSvg].flatMap((draw) =>
      order.edges.map((edge) => {
        // An edge for which routing gave no result is left out, line and label alike.
        const route = routes.get(edge.id)
        return route ? draw(edge, route, themeId, background) : ''
      }),
    ),
    ...order.shapes.map((node) => nodeSvg(node, themeId, options.icons)),
  ]
  // The view box starts at 0,0, so the group moves the content instead: with a left bound of -20
  // and a padding of 48 it shifts by 68.
  const svg = [
    `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 ${width} ${height}">`,
    shadow,
    background === 'none' ? '' : `<rect width="${width}" height="${height}" fill="${esc(background)}"/>`,
    `<g transform="translate(${fmt(padding - bounds.x1)} ${fmt(padding - bounds.y1)})">${content.join('')}</g></svg>`,
  ]
  return { svg: svg.join(''), width, height }
}

export const mapToSvg = (body: MapBody, options?: MapSvgOptions): MapSvg => paintDiagram(drawDiagram(body), options)
