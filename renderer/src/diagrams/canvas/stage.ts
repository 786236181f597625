// The shapes and lines of a page as SVG, drawn by the same code as the pictures that leave the application. After a change only
// what it touched is drawn again; a shape that merely moved is moved.
import { isContainer, paintOrder, shownGraph } from '../../../../shared/diagrams/layers.ts'
import { getShape, nodeSize } from '../../../../shared/diagrams/registry.ts'
import { createPageRouter, type PageRoutes } from '../../../../shared/diagrams/routing/page.ts'
import type { RouteResult } from '../../../../shared/diagrams/routing/route.ts'
import { esc, resolveEdgeStyle } from '../../../../shared/diagrams/styles.ts'
import { edgeLabelSvg, edgeSvg } from '../../../../shared/diagrams/svg/edge.ts'
import { ICON_FONT, nodeSvg, SHADOW_ID } from '../../../../shared/diagrams/svg/node.ts'
import { getTheme } from '../../../../shared/diagrams/themes.ts'
import type { MapEdge, MapNode, MapSettings } from '../../../../shared/diagrams/types.ts'
import type { DiagramGraph } from '../graph/graph.ts'

const SVG = 'http://www.w3.org/2000/svg'
const MOST_NEW_LINES = 150
/** On a page with more shapes, lines make way for a dragged one only when it rests: each that moves has all the others painted again. */
const MOST_THAT_MAKE_WAY = 300
const SHADOW = `<defs><filter id="${SHADOW_ID}" x="-20%" y="-20%" width="140%" height="160%"><feDropShadow dx="0" dy="3" stdDeviation="2.5" flood-opacity="0.22"/></filter></defs>`

export interface StageInput {
  graph: DiagramGraph
  settings: MapSettings
  selectedEdges: ReadonlySet<string>
  /** Something follows the pointer: only the lines that it concerns are routed; the rest is put right when it rests. */
  live: boolean
  /** Shapes that move by the same way: the lines between them move along. */
  moving: ReadonlySet<string>
  /** What the hand holds, shapes or a line: drawn above the rest, which need not be painted again meanwhile. */
  held: ReadonlySet<string>
  /** What a shape shows, when that is not what is stored. */
  shownAs: (node: MapNode) => MapNode
  /** The text that is being typed stands in a field instead. */
  typing: string | null
}

interface DrawnNode {
  element: SVGGElement
  /** As it was drawn, but for its place. */
  node: MapNode
  at: { x: number; y: number }
  typing: boolean
}
interface DrawnEdge {
  element: SVGGElement
  label: SVGGElement | null
  edge: MapEdge
  route: RouteResult
  selected: boolean
  typing: boolean
}

function parse(pictures: readonly string[]): SVGGElement[] {
  const text = `<svg xmlns="${SVG}">${pictures.join('')}</svg>`
  const { documentElement } = new DOMParser().parseFromString(text, 'image/svg+xml')
  return Array.from(document.importNode(documentElement, true).children) as SVGGElement[]
}

/** Many pictures at once: reading them one by one takes several times as long. One that cannot be read must not take the others along. */
function parseAll(pictures: readonly string[]): SVGGElement[] {
  if (!pictures.length) return []
  const parsed = parse(pictures)
  if (parsed.length === pictures.length && parsed.every(({ nodeName }) => nodeName === 'g')) return parsed
  return pictures.map((picture) => {
    const [only] = parse([picture])
    return only?.nodeName === 'g' ? only : document.createElementNS(SVG, 'g')
  })
}

const sameButPlace = (a: MapNode, b: MapNode): boolean => {
  const keys = Object.keys(b) as (keyof MapNode)[]
  return keys.length === Object.keys(a).length && keys.every((key) => key === 'x' || key === 'y' || a[key] === b[key])
}

/** A picture that is still to be chosen; on paper there is nothing. */
function pictureToCome(w: number, h: number, ink: string): string {
  const size = Math.min(28, 0.4 * h)
  const text = (y: number, font: string, fontSize: number, words: string) =>
    `<text x="${w / 2}" y="${y}" font-family="${font}" font-size="${fontSize}" fill="${ink}" text-anchor="middle" dominant-baseline="central">${words}</text>`
  const frame = `<rect x="0.5" y="0.5" width="${w - 1}" height="${h - 1}" rx="4" fill="none" stroke="${ink}" stroke-dasharray="4 4" stroke-opacity="0.6"/>`
  return `${frame}${text(h / 2 - 8, ICON_FONT, size, 'image')}${text(h / 2 + size / 2 + 4, 'Inter, system-ui, sans-serif', 11, 'Add an image in the inspector')}`
}

function nodePicture(node: MapNode, theme: string | undefined, typing: boolean): string {
  const { w, h } = nodeSize(node)
  const look = { ...node, x: 0, y: 0, ...(typing && { label: '' }) }
  const container = isContainer(node) ? ' data-container=""' : ''
  const label = esc(node.label.trim().split('\n')[0] ?? '')
  const turn = node.rotation ? ` transform="rotate(${node.rotation} ${w / 2} ${h / 2})"` : ''
  // The invisible ground lets a shape without a fill be taken anywhere. Round as a box is, or its corners would show around one pointed at.
  const ground = `<rect data-ground="" width="${w}" height="${h}" rx="6"${turn} fill="none" pointer-events="all"/>`
  const isBare = getShape(node.shape).special === 'image' && !node.image
  const missing = isBare ? `<g${turn}>${pictureToCome(w, h, esc(getTheme(theme).textColor))}</g>` : ''
  return `<g data-node="${esc(node.id)}"${container} role="img" aria-label="${label}">${ground}${missing}${nodeSvg(look, theme)}</g>`
}

function edgePicture(edge: MapEdge, route: RouteResult, selected: boolean, theme: string | undefined, background: string): string {
  const look = selected ? { ...edge, stroke: 'currentColor' } : edge
  const path = (mark: string) => `<path data-${mark}="" d="${route.path}"/>`
  const body = edgeSvg(look, route, theme, background)
  // In the line's own width, and lighter than its colour: on a solid line they would not be seen otherwise.
  const width = resolveEdgeStyle(edge, theme).strokeWidth
  const flow = edge.animated ? `<path data-flow="" d="${route.path}" stroke="${esc(background)}" stroke-width="${width}"/>` : ''
  return `<g data-edge="${esc(edge.id)}"${selected ? ' data-selected=""' : ''}>${selected ? path('halo') : ''}${body}${flow}${path('hit')}</g>`
}

const labelPicture = (edge: MapEdge, route: RouteResult, theme: string | undefined, background: string): string =>
  `<g data-edge="${esc(edge.id)}">${edgeLabelSvg(edge, route, theme, background)}</g>`

const LAYERS = ['containers', 'edges', 'labels', 'shapes'] as const
type Layers = Record<(typeof LAYERS)[number], SVGGElement>

function layersIn(svg: SVGSVGElement): Layers {
  const layer = () => svg.appendChild(document.createElementNS(SVG, 'g'))
  svg.replaceChildren(...parse([SHADOW]))
  return { containers: layer(), edges: layer(), labels: layer(), shapes: layer() }
}

/** Puts elements into their order. */
function arrange(layer: SVGGElement, elements: readonly SVGGElement[]): void {
  let next = layer.firstChild
  for (const element of elements) {
    if (element === next) next = next.nextSibling
    else layer.insertBefore(element, next)
  }
}

export class DiagramStage {
  routes: PageRoutes = new Map()
  readonly #rest: Layers
  readonly #above: Layers
  /** Some lines wait for their ways: draw once more. */
  isUnfinished = false
  /** Lines that were moved along as pictures and have not been routed since. */
  readonly #shifted = new Set<string>()
  /** Lines that had to make way for what is held. */
  readonly #stirred = new Set<string>()
  #nodes = new Map<string, DrawnNode>()
  #edges = new Map<string, DrawnEdge>()
  readonly #router = createPageRouter()
  #look = ''
  /** One of the shapes that move together, where it stood before. */
  #start: { id: string; x: number; y: number } | null = null

  constructor(rest: SVGSVGElement, above: SVGSVGElement) {
    this.#rest = layersIn(rest)
    this.#above = layersIn(above)
  }

  /** How far the shapes that move together have come. */
  #way(nodes: readonly MapNode[], moving: ReadonlySet<string>): { dx: number; dy: number } {
    const [first] = moving
    if (first === undefined) {
      this.#start = null
      return { dx: 0, dy: 0 }
    }
    if (this.#start?.id !== first) {
      const drawn = this.#nodes.get(first)?.at
      this.#start = drawn ? { id: first, ...drawn } : null
    }
    const now = nodes.find(({ id }) => id === first)
    return now && this.#start ? { dx: now.x - this.#start.x, dy: now.y - this.#start.y } : { dx: 0, dy: 0 }
  }

  draw({ graph, settings, selectedEdges, live, moving, held, shownAs, typing }: StageInput): void {
    const { theme, defaultRouting = 'orthogonal' } = settings
    const background = settings.background ?? getTheme(theme).background
    const look = `${theme} ${background}`
    if (look !== this.#look) {
      this.#look = look
      this.#nodes.clear()
      this.#edges.clear()
      this.#shifted.clear()
      for (const layer of [...Object.values(this.#rest), ...Object.values(this.#above)]) layer.replaceChildren()
    }
    const shown = shownGraph(graph, graph.layers)
    const { dx, dy } = this.#way(shown.nodes, moving)
    const isCarried = ({ id, source, target }: MapEdge) =>
      moving.size > 1 && moving.has(source) && moving.has(target) && this.#edges.has(id)
    // A large page has its lines a few at a time: all at once they would hold up the window.
    let room = MOST_NEW_LINES
    const routed = shown.edges.filter((edge) => {
      if (isCarried(edge)) return false
      return (this.#edges.has(edge.id) && !this.#shifted.has(edge.id)) || room-- > 0
    })
    this.isUnfinished = room < 0
    this.routes = this.#router(shown.nodes, routed, {
      defaultRouting,
      lineJumps: !!settings.lineJumps && !live,
      draft: live,
      runOver: shown.nodes.length > MOST_THAT_MAKE_WAY,
    })
    const order = paintOrder(shown, graph.layers, held)

    const pictures: string[] = []
    const take: ((element: SVGGElement) => void)[] = []
    const nodes = new Map<string, DrawnNode>()
    for (const own of [...order.containers, ...order.shapes]) {
      const node = shownAs(own)
      const before = this.#nodes.get(node.id)
      const { x, y } = node
      const place = (element: SVGGElement) => element.setAttribute('transform', `translate(${x} ${y})`)
      const isTyped = typing === node.id
      if (before && before.typing === isTyped && (before.node === node || sameButPlace(before.node, node))) {
        if (before.at.x !== x || before.at.y !== y) place(before.element)
        nodes.set(node.id, { element: before.element, node, at: { x, y }, typing: isTyped })
        continue
      }
      pictures.push(nodePicture(node, theme, isTyped))
      take.push((element) => {
        place(element)
        before?.element.replaceWith(element)
        nodes.set(node.id, { element, node, at: { x, y }, typing: isTyped })
      })
    }
    const edges = new Map<string, DrawnEdge>()
    for (const edge of order.edges) {
      const before = this.#edges.get(edge.id)
      const route = this.routes.get(edge.id)
      if (!route) {
        if (!before) continue
        if (isCarried(edge)) {
          this.#shifted.add(edge.id)
          for (const element of [before.element, before.label]) element?.setAttribute('transform', `translate(${dx} ${dy})`)
        }
        if (this.#shifted.has(edge.id)) edges.set(edge.id, before)
        continue
      }
      this.#shifted.delete(edge.id)
      const selected = selectedEdges.has(edge.id)
      const isTyped = typing === `edge:${edge.id}`
      if (before && before.edge === edge && before.route === route && before.selected === selected && before.typing === isTyped) {
        edges.set(edge.id, before)
        continue
      }
      pictures.push(edgePicture(edge, route, selected, theme, background))
      take.push((element) => {
        before?.element.replaceWith(element)
        before?.label?.remove()
        if (live) this.#stirred.add(edge.id)
        edges.set(edge.id, { element, label: null, edge, route, selected, typing: isTyped })
      })
      if (!edge.label || isTyped) continue
      pictures.push(labelPicture(edge, route, theme, background))
      take.push((label) => {
        const drawn = edges.get(edge.id)
        if (drawn) drawn.label = label
      })
    }
    for (const [index, element] of parseAll(pictures).entries()) take[index]?.(element)
    // Whatever stayed behind between them would make all that follow change their places.
    for (const [id, { element }] of this.#nodes) if (!nodes.has(id)) element.remove()
    for (const [id, { element, label }] of this.#edges) {
      if (edges.has(id)) continue
      element.remove()
      label?.remove()
    }
    this.#nodes = nodes
    this.#edges = edges
    if (!live) this.#stirred.clear()
    const isAbove = (item: MapNode | MapEdge) =>
      held.has(item.id) || ('source' in item && (held.has(item.source) || held.has(item.target) || this.#stirred.has(item.id)))
    for (const name of LAYERS) {
      const [above, rest]: [SVGGElement[], SVGGElement[]] = [[], []]
      for (const item of order[name === 'labels' ? 'edges' : name]) {
        const element = name === 'labels' ? edges.get(item.id)?.label : (name === 'edges' ? edges : nodes).get(item.id)?.element
        if (element) (isAbove(item) ? above : rest).push(element)
      }
      // First those that leave, or all that follow would change their places.
      arrange(this.#above[name], above)
      arrange(this.#rest[name], rest)
    }
  }
}
