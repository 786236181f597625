// The canvas of a diagram: it draws the open page whenever the session or the camera changes, at most once a frame.
import { nodeBox, type PlainBox } from '../../../../shared/diagrams/boxes.ts'
import { isShown } from '../../../../shared/diagrams/layers.ts'
import { getTheme } from '../../../../shared/diagrams/themes.ts'
import type { MapNode } from '../../../../shared/diagrams/types.ts'
import { type DiagramSession, type Editing, pageOf } from '../editor/session.ts'
import { boundsOfNodes } from '../graph/graph.ts'
import { DiagramMarks, type Passing } from './marks.ts'
import { DiagramStage } from './stage.ts'

export interface CanvasParts {
  host: HTMLElement
  grid: HTMLElement
  page: SVGSVGElement
  /** Over the page: what the hand holds. */
  above: SVGSVGElement
  /** What stands on the page as ordinary elements: fields and live widgets. */
  content: HTMLElement
  marks: SVGSVGElement
  handles: HTMLElement
  /** Over everything while something follows the pointer: the shapes below would light up one after another. */
  shield: HTMLElement
}

export const typingKey = (editing: Editing | null): string | null => {
  if (!editing) return null
  if ('edge' in editing) return `edge:${editing.edge}`
  return editing.cell ? null : editing.node
}

export const NOBODY: ReadonlySet<string> = new Set()
/** Closer together the lines of the grid would only be grey. */
const LEAST_GRID = 7
/** Lines and labels reach this far beyond the shapes. */
const SURFACE_MARGIN = 600
/** It grows by such steps, so that a drag does not lay it out anew each time. */
const SURFACE_STEP = 1000

export class DiagramView {
  readonly session: DiagramSession
  readonly stage: DiagramStage
  readonly passing: Passing = { marquee: null, outline: null, link: null }
  /** The shapes that a drag moves together. */
  moving: ReadonlySet<string> = NOBODY
  /** Everything that the pointer changes just now. */
  held: ReadonlySet<string> = NOBODY
  shownAs: (node: MapNode) => MapNode = (node) => node
  readonly #parts: CanvasParts
  readonly #marks: DiagramMarks
  #frame = 0
  #stale = true
  /** The parts of the page that are drawn on. Without an edge, every frame of a drag would go through all that is painted. */
  readonly #surfaces = new Map<SVGSVGElement, PlainBox>()
  #placed = ''
  readonly #stop: (() => void)[] = []

  constructor(session: DiagramSession, parts: CanvasParts) {
    this.session = session
    this.#parts = parts
    session.camera.element = parts.host
    this.stage = new DiagramStage(parts.page, parts.above)
    this.#marks = new DiagramMarks(parts.marks, parts.handles, session.camera)
    this.#stop.push(
      session.store.subscribe((now, before) => {
        if (now.body !== before.body || now.page !== before.page || now.selection !== before.selection) this.#stale = true
        if (now.live !== before.live || now.editing !== before.editing) this.#stale = true
        // A page that merely changed its place among the others stays as it is seen.
        if (now.page !== before.page && pageOf(now).nodes !== pageOf(before).nodes) this.session.showPage()
        this.request()
      }),
      session.camera.store.subscribe(() => this.request()),
    )
    this.draw()
  }

  /** Something else that the pictures show has changed. */
  redraw(): void {
    this.#stale = true
    this.request()
  }
  request(): void {
    this.#frame ||= requestAnimationFrame(() => this.draw())
  }

  draw(): void {
    cancelAnimationFrame(this.#frame)
    this.#frame = 0
    const { session } = this
    const { state } = session
    if (this.#stale) this.#fitSurface()
    this.#place()
    if (this.#stale) {
      this.#stale = false
      this.stage.draw({
        graph: pageOf(state),
        settings: session.settings,
        selectedEdges: state.selection.edges,
        live: state.live,
        moving: this.moving,
        held: this.held,
        shownAs: this.shownAs,
        typing: typingKey(state.editing),
      })
      if (this.stage.isUnfinished) {
        this.#stale = true
        this.request()
      }
    }
    this.#marks.draw(state, this.stage.routes, this.passing, session.readOnly)
  }

  #fitSurface(): void {
    const { nodes } = this.session.page
    const box = nodes.length ? boundsOfNodes(nodes) : { x: 0, y: 0, w: 0, h: 0 }
    const down = (value: number) => Math.floor((value - SURFACE_MARGIN) / SURFACE_STEP) * SURFACE_STEP
    const up = (value: number) => Math.ceil((value + SURFACE_MARGIN) / SURFACE_STEP) * SURFACE_STEP
    const [x, y] = [down(box.x), down(box.y)]
    const next = { x, y, w: up(box.x + box.w) - x, h: up(box.y + box.h) - y }
    this.#lay(this.#parts.above, next)
    // What is held lies above: all the rest need not be laid out anew before the hand lets go.
    if (!this.session.state.live || !this.#surfaces.has(this.#parts.page)) this.#lay(this.#parts.page, next)
  }

  #lay(svg: SVGSVGElement, next: PlainBox): void {
    const before = this.#surfaces.get(svg)
    if (before && before.x === next.x && before.y === next.y && before.w === next.w && before.h === next.h) return
    this.#surfaces.set(svg, next)
    this.#placed = ''
    svg.setAttribute('viewBox', `${next.x} ${next.y} ${next.w} ${next.h}`)
    svg.style.width = `${next.w}px`
    svg.style.height = `${next.h}px`
  }

  #place(): void {
    const { grid, page, above, content, host } = this.#parts
    const { x, y, zoom } = this.session.camera.view
    const { settings } = this.session
    // A drag changes none of it, and writing a style has the page looked through.
    const placed = [x, y, zoom, settings.theme, settings.background, settings.gridSize, settings.grid].join(' ')
    if (placed === this.#placed) return
    this.#placed = placed
    const theme = getTheme(settings.theme)
    for (const svg of [page, above]) {
      const { x: left, y: top } = this.#surfaces.get(svg) ?? { x: 0, y: 0 }
      const transform = `translate(${x + left * zoom}px, ${y + top * zoom}px) scale(${zoom})`
      if (svg.style.transform !== transform) svg.style.transform = transform
    }
    content.style.transform = `translate(${x}px, ${y}px) scale(${zoom})`
    host.style.backgroundColor = settings.background ?? theme.background
    let size = (settings.gridSize ?? 16) * zoom
    while (size < LEAST_GRID) size *= 4
    grid.hidden = settings.grid === false
    grid.style.setProperty('--line', theme.grid)
    grid.style.backgroundSize = `${size}px ${size}px`
    // Moving it by the remainder costs nothing; another background position would be painted anew.
    grid.style.inset = `${-size}px`
    grid.style.transform = `translate(${((x % size) + size) % size}px, ${((y % size) + size) % size}px)`
  }

  /** With the pointer's look at the press, which would else change with what lies below. */
  coverPage(cursor: string): void {
    const { shield } = this.#parts
    shield.style.cursor = cursor
    shield.hidden = false
  }
  uncoverPage(): void {
    this.#parts.shield.hidden = true
  }

  fit(): void {
    const { nodes, layers } = this.session.page
    const shown = nodes.filter((node) => isShown(node, layers))
    if (shown.length) this.session.camera.fit(boundsOfNodes(shown))
    else this.session.camera.set({ x: 0, y: 0, zoom: 1 })
  }

  nodeAt(id: string | undefined): MapNode | undefined {
    return id === undefined ? undefined : this.session.page.nodes.find((node) => node.id === id)
  }
  boxOf(id: string) {
    const node = this.nodeAt(id)
    return node && nodeBox(node)
  }

  end(): void {
    cancelAnimationFrame(this.#frame)
    for (const stop of this.#stop) stop()
    if (this.session.camera.element === this.#parts.host) this.session.camera.element = null
  }
}
