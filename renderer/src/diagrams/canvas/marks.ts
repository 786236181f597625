// What lies over the page without belonging to it: frames of what is selected, handles, ports, guides. All of it keeps its size on
// the screen, whatever the zoom.
import { center, nodeBox, portId, portPoint, rotatePt, type TurnedBox } from '../../../../shared/diagrams/boxes.ts'
import { isContainer, isLocked, isShown } from '../../../../shared/diagrams/layers.ts'
import { getShape, shapePorts } from '../../../../shared/diagrams/registry.ts'
import { pointAlong } from '../../../../shared/diagrams/routing/lines.ts'
import type { PageRoutes } from '../../../../shared/diagrams/routing/page.ts'
import type { MapEdge, MapLayer, MapNode, MapPoint, Routing } from '../../../../shared/diagrams/types.ts'
import { glyphOf } from '../../lib/icons/SymbolIcon.tsx'
import { missingOf } from '../data/shownNode.ts'
import { type DiagramState, pageOf } from '../editor/session.ts'
import type { GuideLine } from '../graph/guides.ts'
import type { DiagramCamera } from './camera.ts'
import styles from './marks.module.css'

/** A line that is being drawn, and the shape it would end at. */
export interface DrawnLink {
  path: string
  target: string | null
}
export interface Passing {
  /** In style lengths of the canvas. */
  marquee: { x: number; y: number; w: number; h: number } | null
  /** A shape that is being drawn. */
  outline: { x: number; y: number; w: number; h: number } | null
  link: DrawnLink | null
}

interface Handle {
  /** What a press on it means: a word, then what it is about. */
  mark: string
  at: MapPoint
  look: string | undefined
  tip?: string
  icon?: string
  turn?: number
  cursor?: string
  /** Lies along a whole side, unseen. */
  length?: number
}

const SVG = 'http://www.w3.org/2000/svg'
/** Marks in lengths of the page. */
const ON_PAGE = ['frames', 'locked', 'target', 'link'] as const
const FRAME_GAP = 5
const ROTATE = { up: 34, aside: 28 }
const QUICK_ADD = 26
const QUICK_ASIDE = 24
/** Smaller shapes would vanish below their handles. */
const ROOM_FOR_BUTTONS = 40
const MOST_WITH_PORTS = 12
const LEAST_WITH_BADGES = 0.4

export const CORNERS = [
  [-1, -1],
  [0, -1],
  [1, -1],
  [1, 0],
  [1, 1],
  [0, 1],
  [-1, 1],
  [-1, 0],
] as const
const CURSORS = ['nwse', 'ns', 'nesw', 'ew'] as const
const QUICK = [
  ['up', 0, -1, 'arrow_upward', 'above'],
  ['right', 1, 0, 'arrow_forward', 'to the right'],
  ['down', 0, 1, 'arrow_downward', 'below'],
  ['left', -1, 0, 'arrow_back', 'to the left'],
] as const

export const routingOf = (edge: MapEdge, fallback: Routing | undefined): Routing => edge.routing ?? fallback ?? 'orthogonal'

const path = (points: readonly MapPoint[], closed = false) =>
  points.map(({ x, y }, at) => `${at ? 'L' : 'M'}${x.toFixed(1)} ${y.toFixed(1)}`).join('') + (closed ? 'Z' : '')

export class DiagramMarks {
  readonly #camera: DiagramCamera
  readonly #paths = new Map<string, SVGPathElement>()
  readonly #svg: SVGSVGElement
  readonly #handleLayer: HTMLElement
  #handles = new Map<string, HTMLElement>()
  #framed: readonly unknown[] | null = null

  constructor(svg: SVGSVGElement, handles: HTMLElement, camera: DiagramCamera) {
    this.#svg = svg
    this.#handleLayer = handles
    this.#camera = camera
    svg.replaceChildren()
    handles.replaceChildren()
  }

  #path(name: string, d: string, className: string | undefined): void {
    const known = this.#paths.get(name)
    if (!d) {
      known?.removeAttribute('d')
      return
    }
    const element = known ?? this.#svg.appendChild(document.createElementNS(SVG, 'path'))
    if (!known) {
      if (className) element.setAttribute('class', className)
      this.#paths.set(name, element)
    }
    element.setAttribute('d', d)
  }

  /** A place of a box, so far away from it on the screen. */
  #onPage(box: TurnedBox, fx: number, fy: number, gapX: number, gapY: number): MapPoint {
    const { zoom } = this.#camera.view
    return rotatePt({ x: box.x + fx * box.w + gapX / zoom, y: box.y + fy * box.h + gapY / zoom }, center(box), box.rotation)
  }
  #place(box: TurnedBox, fx: number, fy: number, gapX: number, gapY: number): MapPoint {
    return this.#camera.toCanvas(this.#onPage(box, fx, fy, gapX, gapY))
  }
  #frame(box: TurnedBox): string {
    const corner = (fx: number, fy: number) => this.#onPage(box, fx, fy, (2 * fx - 1) * FRAME_GAP, (2 * fy - 1) * FRAME_GAP)
    return path([corner(0, 0), corner(1, 0), corner(1, 1), corner(0, 1)], true)
  }

  /** A thousand frames are made once for a selection; panning only moves them. */
  #drawFrames(nodes: readonly MapNode[], free: readonly MapNode[], locked: readonly MapNode[], selection: DiagramState['selection']): void {
    const { zoom } = this.#camera.view
    const key = [nodes, selection, zoom, locked.length]
    if (this.#framed?.every((one, at) => one === key[at])) return
    this.#framed = key
    this.#path('frames', free.map((node) => this.#frame(nodeBox(node))).join(''), styles.frame)
    this.#path('locked', locked.map((node) => this.#frame(nodeBox(node))).join(''), styles.lockedFrame)
  }

  draw(state: DiagramState, routes: PageRoutes, passing: Passing, readOnly: boolean): void {
    const { selection, live, editing } = state
    const { nodes, edges, layers } = pageOf(state)
    const settings = state.body.settings ?? {}
    const selected = selection.nodes.size ? nodes.filter((node) => selection.nodes.has(node.id) && isShown(node, layers)) : []
    const [free, locked] = [selected.filter((node) => !isLocked(node, layers)), selected.filter((node) => isLocked(node, layers))]
    this.#drawFrames(nodes, free, locked, selection)
    this.#path('guides', this.#guides(state.guides), styles.guide)
    const box = ({ x, y, w, h }: { x: number; y: number; w: number; h: number }) => `M${x} ${y}h${w}v${h}h${-w}Z`
    this.#path('marquee', passing.marquee ? box(passing.marquee) : '', styles.marquee)
    this.#path('outline', passing.outline ? box(passing.outline) : '', styles.outline)

    const target = passing.link?.target ? nodes.find(({ id }) => id === passing.link?.target) : undefined
    this.#path('target', target ? this.#frame(nodeBox(target)) : '', styles.target)
    this.#link(passing.link)

    const handles: Handle[] = []
    if (!live) this.#badges(nodes, selection.nodes, layers, handles)
    const isWorking = !readOnly && state.tool === 'select'
    if (isWorking && !live && !editing) {
      const single = selected.length === 1 && free[0]
      if (single) this.#shapeHandles(single, edges, routes, handles)
      for (const node of free.length <= MOST_WITH_PORTS ? free : []) this.#ports(node, handles, !!single)
    }
    if (target && isWorking) this.#ports(target, handles, false)
    if (isWorking && !editing && selection.edges.size && !selection.nodes.size) {
      for (const edge of selection.edges.size <= MOST_WITH_PORTS ? edges : []) {
        if (selection.edges.has(edge.id) && !isLocked(edge, layers)) {
          const points = routes.get(edge.id)?.points
          if (points) this.#lineHandles(edge, points, routingOf(edge, settings.defaultRouting), handles)
        }
      }
    }
    this.#show(handles)
  }

  #guides(guides: readonly GuideLine[]): string {
    return guides
      .map(({ axis, pos, from, to }) => {
        const ends = [from, to].map((at) => this.#camera.toCanvas(axis === 'x' ? { x: pos, y: at } : { x: at, y: pos }))
        return path(ends)
      })
      .join('')
  }

  /** Small signs at the corners of shapes. */
  #badges(nodes: readonly MapNode[], chosen: ReadonlySet<string>, layers: readonly MapLayer[] | undefined, handles: Handle[]): void {
    if (this.#camera.view.zoom < LEAST_WITH_BADGES) return
    for (const node of nodes) {
      const isChosen = chosen.has(node.id)
      if (!node.link && !node.binding && !isChosen) continue
      if (!isShown(node, layers)) continue
      const box = nodeBox(node)
      const put = (word: string, fx: number, fy: number, icon: string, tip: string, look = styles.badge) =>
        handles.push({ mark: `${word} ${node.id}`, at: this.#place(box, fx, fy, 0, 0), look, icon, tip })
      if (node.link && !isChosen) put('open', 1, 1, 'link', node.link)
      if (isChosen && isLocked(node, layers)) put('locked', 0, 0, 'lock', 'Locked')
      const missing = node.binding && missingOf(node)
      if (missing) {
        const why = missing === 'table' ? 'The linked table no longer exists' : 'The linked row was deleted'
        put('unlinked', 1, 0, 'link_off', why, styles.warning)
      }
    }
  }

  #link(link: DrawnLink | null): void {
    this.#path('link', link?.path ?? '', styles.link)
    const { x, y, zoom } = this.#camera.view
    for (const name of ON_PAGE) this.#paths.get(name)?.setAttribute('transform', `translate(${x} ${y}) scale(${zoom})`)
  }

  #shapeHandles(node: MapNode, edges: readonly MapEdge[], routes: PageRoutes, handles: Handle[]): void {
    const box = nodeBox(node)
    const shape = getShape(node.shape)
    const { zoom } = this.#camera.view
    const turned = Math.round((node.rotation ?? 0) / 45)
    for (const [at, [hx, hy]] of CORNERS.entries()) {
      const isCorner = hx !== 0 && hy !== 0
      const length = (hx ? box.h : box.w) * zoom - 2 * FRAME_GAP
      if (!isCorner && (shape.aspectLocked || length < ROOM_FOR_BUTTONS / 2)) continue
      handles.push({
        mark: `resize ${at}`,
        at: this.#place(box, (hx + 1) / 2, (hy + 1) / 2, hx * FRAME_GAP, hy * FRAME_GAP),
        look: isCorner ? styles.corner : styles.side,
        turn: (node.rotation ?? 0) + (hx && !hy ? 90 : 0),
        cursor: `${CURSORS[(at + turned) % 4]}-resize`,
        ...(!isCorner && { length }),
      })
    }
    const isLane = shape.special === 'lane'
    if (!isLane) {
      handles.push({
        mark: 'rotate',
        at: this.#place(box, 0.5, 0, ROTATE.aside, -ROTATE.up),
        look: styles.round,
        icon: 'rotate_right',
        tip: 'Rotate (Shift snaps to 15°)',
      })
    }
    if (isContainer(node) || Math.max(box.w, box.h) * zoom < ROOM_FOR_BUTTONS) return
    for (const [way, x, y, icon, place] of QUICK) {
      // Beside a line that leaves there, or a press on the line's middle would add a shape.
      const aside = this.#isLeft(node, box, x, y, edges, routes) ? QUICK_ASIDE : 0
      const at = this.#place(box, (x + 1) / 2, (y + 1) / 2, x * QUICK_ADD - Math.abs(y) * aside, y * QUICK_ADD + Math.abs(x) * aside)
      handles.push({ mark: `add ${way}`, at, look: styles.round, icon, tip: `Add a connected shape ${place}` })
    }
  }

  /** Whether a line ends near the middle of that side. */
  #isLeft(node: MapNode, box: TurnedBox, x: number, y: number, edges: readonly MapEdge[], routes: PageRoutes): boolean {
    const middle = this.#place(box, (x + 1) / 2, (y + 1) / 2, 0, 0)
    return edges.some((edge) => {
      if (edge.source !== node.id && edge.target !== node.id) return false
      const points = routes.get(edge.id)?.points
      const ends = [edge.source === node.id && points?.[0], edge.target === node.id && points?.at(-1)]
      return ends.some((end) => {
        const at = end && this.#camera.toCanvas(end)
        return at && Math.hypot(at.x - middle.x, at.y - middle.y) < QUICK_ADD
      })
    })
  }

  #ports(node: MapNode, handles: Handle[], hasCorners: boolean): void {
    if (getShape(node.shape).special === 'lane') return
    const box = nodeBox(node)
    for (const [fx, fy] of shapePorts(node.shape)) {
      if (hasCorners && fx % 1 === 0 && fy % 1 === 0) continue
      const at = this.#camera.toCanvas(portPoint(box, fx, fy))
      handles.push({ mark: `port ${portId(fx, fy)} ${node.id}`, at, look: styles.port })
    }
  }

  #lineHandles(edge: MapEdge, points: readonly MapPoint[], routing: Routing, handles: Handle[]): void {
    const put = (mark: string, at: MapPoint, look: string | undefined, tip?: string) =>
      handles.push({ mark: `${mark} ${edge.id}`, at: this.#camera.toCanvas(at), look, ...(tip && { tip }) })
    const curved = routing === 'curved'
    const bends = curved ? (edge.waypoints ?? []) : points.slice(1, -1)
    for (const [index, bend] of bends.entries()) put(`bend ${index}`, bend, styles.bend, 'Drag to bend · double-click to remove')
    if (curved) put('curve 0', pointAlong(points, 0.5), styles.plus, 'Drag to bend the curve')
    else {
      for (let index = 0; index < points.length - 1; index++) {
        const [a, b] = [points[index] as MapPoint, points[index + 1] as MapPoint]
        if (Math.hypot(b.x - a.x, b.y - a.y) * this.#camera.view.zoom < 24) continue
        put(`insert ${index}`, { x: (a.x + b.x) / 2, y: (a.y + b.y) / 2 }, styles.plus, 'Drag to add a bend')
      }
    }
    for (const [index, end] of [points[0], points.at(-1)].entries()) if (end) put(`end ${index}`, end, styles.end)
  }

  /** Handles that stay keep their elements, and with them the pointer's hover. */
  #show(handles: readonly Handle[]): void {
    const now = new Map<string, HTMLElement>()
    for (const { mark, at, look, tip, icon, turn, cursor, length } of handles) {
      let element = this.#handles.get(mark)
      if (!element) {
        element = document.createElement('div')
        element.dataset.mark = mark
        if (look) element.className = look
        if (tip) element.dataset.tip = tip
        if (icon) {
          const glyph = element.appendChild(document.createElement('span'))
          glyph.className = 'material-symbols-outlined'
          glyph.textContent = glyphOf(icon) ?? ''
        }
        this.#handleLayer.append(element)
      }
      element.style.transform = `translate(${at.x.toFixed(1)}px, ${at.y.toFixed(1)}px) translate(-50%, -50%)${turn ? ` rotate(${turn}deg)` : ''}`
      element.style.cursor = cursor ?? ''
      if (length) element.style.width = `${length.toFixed(0)}px`
      now.set(mark, element)
    }
    for (const [mark, element] of this.#handles) if (!now.has(mark)) element.remove()
    this.#handles = now
  }
}
