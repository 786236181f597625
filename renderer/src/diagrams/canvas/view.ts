// The canvas of a diagram: it draws the open page whenever the session or the camera changes, at most once a frame.
import { nodeBox } from '../../../../shared/diagrams/boxes.ts'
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
}

export const typingKey = (editing: Editing | null): string | null => {
  if (!editing) return null
  if ('edge' in editing) return `edge:${editing.edge}`
  return editing.cell ? null : editing.node
}

export const NOBODY: ReadonlySet<string> = new Set()
/** Closer together the lines of the grid would only be grey. */
const LEAST_GRID = 7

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

  #place(): void {
    const { grid, page, above, content, host } = this.#parts
    const { x, y, zoom } = this.session.camera.view
    const { settings } = this.session
    const theme = getTheme(settings.theme)
    const transform = `translate(${x}px, ${y}px) scale(${zoom})`
    page.style.transform = transform
    above.style.transform = transform
    content.style.transform = transform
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
