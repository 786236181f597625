// What part of the page is seen. It lives outside React: panning and zooming set one transform and nothing else.
import { createStore } from 'zustand'
import type { PlainBox } from '../../../../shared/diagrams/boxes.ts'
import type { MapPoint, MapViewport } from '../../../../shared/diagrams/types.ts'

const LEAST = 0.05
const MOST = 8
const STEP = 1.25
const MARGIN = 48

interface ClientPoint {
  clientX: number
  clientY: number
}

export class DiagramCamera {
  /** Where the page's origin lies on the canvas, in style lengths, and how large it is shown. */
  readonly store = createStore<MapViewport>(() => ({ x: 0, y: 0, zoom: 1 }))
  element: HTMLElement | null = null
  #held: { left: number; top: number; scale: number; w: number; h: number } | null = null

  get view(): MapViewport {
    return this.store.getState()
  }
  get size(): { w: number; h: number } {
    if (this.#held) return this.#held
    return { w: this.element?.clientWidth || 800, h: this.element?.clientHeight || 600 }
  }

  /** A place on the canvas in style lengths: a desk and the window have zooms of their own. */
  onCanvas({ clientX, clientY }: ClientPoint): MapPoint {
    const { left, top, scale } = this.#held ?? this.#measure()
    return { x: (clientX - left) / scale, y: (clientY - top) / scale }
  }
  #measure() {
    const box = this.element?.getBoundingClientRect()
    const size = this.size
    if (!box || !this.element) return { left: 0, top: 0, scale: 1, ...size }
    return { left: box.left, top: box.top, scale: box.width / this.element.offsetWidth || 1, ...size }
  }
  /** While a button is held the canvas stays where it is. Asking for its place would lay out the page with every move. */
  hold(isHeld: boolean): void {
    this.#held = null
    if (isHeld) this.#held = this.#measure()
  }
  toPage({ x, y }: MapPoint): MapPoint {
    const { view } = this
    return { x: (x - view.x) / view.zoom, y: (y - view.y) / view.zoom }
  }
  toCanvas({ x, y }: MapPoint): MapPoint {
    const { view } = this
    return { x: x * view.zoom + view.x, y: y * view.zoom + view.y }
  }
  onPage(point: ClientPoint): MapPoint {
    return this.toPage(this.onCanvas(point))
  }
  get middle(): MapPoint {
    const { w, h } = this.size
    return this.toPage({ x: w / 2, y: h / 2 })
  }
  /** The part of the page that is seen. */
  get seen(): PlainBox {
    const { w, h } = this.size
    const { zoom } = this.view
    return { ...this.toPage({ x: 0, y: 0 }), w: w / zoom, h: h / zoom }
  }

  set(view: MapViewport): void {
    this.store.setState(view)
  }
  panBy(dx: number, dy: number): void {
    const { x, y, zoom } = this.view
    this.set({ x: x + dx, y: y + dy, zoom })
  }
  /** Keeps the given place of the canvas where it is. */
  zoomTo(wanted: number, at?: MapPoint): void {
    const zoom = Math.min(MOST, Math.max(LEAST, wanted))
    const { w, h } = this.size
    const still = at ?? { x: w / 2, y: h / 2 }
    const { x, y } = this.toPage(still)
    this.set({ x: still.x - x * zoom, y: still.y - y * zoom, zoom })
  }
  zoomIn = (): void => this.zoomTo(this.view.zoom * STEP)
  zoomOut = (): void => this.zoomTo(this.view.zoom / STEP)

  fit({ x, y, w, h }: PlainBox, most = 1): void {
    const { size } = this
    const zoom = Math.min(
      most,
      MOST,
      Math.max(LEAST, Math.min((size.w - 2 * MARGIN) / Math.max(1, w), (size.h - 2 * MARGIN) / Math.max(1, h))),
    )
    this.set({ x: (size.w - w * zoom) / 2 - x * zoom, y: (size.h - h * zoom) / 2 - y * zoom, zoom })
  }
  /** Goes there only when it is not wholly seen. */
  reveal(box: PlainBox): void {
    const { seen, size } = this
    const isSeen = box.x >= seen.x && box.y >= seen.y && box.x + box.w <= seen.x + seen.w && box.y + box.h <= seen.y + seen.h
    if (isSeen) return
    const { zoom } = this.view
    if (box.w * zoom > size.w || box.h * zoom > size.h) this.fit(box)
    else this.set({ x: size.w / 2 - (box.x + box.w / 2) * zoom, y: size.h / 2 - (box.y + box.h / 2) * zoom, zoom })
  }
}
