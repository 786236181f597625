// The element of the open canvas and the way between points of the window and points of the desk.
import type { Spot } from '../../../../shared/placement/types.ts'
import type { Viewport } from '../../lib/deskGeometry/view.ts'
import { pageZoom } from '../../lib/kit/place.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'

interface Surface {
  element: HTMLElement
  box: { left: number; top: number; width: number; height: number }
}
let surface: Surface | null = null

/** Measures the canvas when it appears and whenever its size changes; returns what forgets it. Move handlers read the kept box. */
export function watchSurface(element: HTMLElement, onResize: () => void): () => void {
  const measure = () => {
    const { left, top, width, height } = element.getBoundingClientRect()
    surface = { element, box: { left, top, width, height } }
    // The layers of the desk have a zoom of their own and take back that of the interface.
    element.style.setProperty('--own-zoom', String(1 / pageZoom()))
    onResize()
  }
  measure()
  const observer = new ResizeObserver(measure)
  observer.observe(element)
  addEventListener('resize', measure)
  return () => {
    observer.disconnect()
    removeEventListener('resize', measure)
    if (surface?.element === element) surface = null
  }
}

/** Null while no canvas is shown. */
export const canvasElement = (): HTMLElement | null => surface?.element ?? null
export const canvasBox = () => surface?.box ?? { left: 0, top: 0, width: 0, height: 0 }

/** From the canvas's own corner, in screen pixels. */
export function toSurface(at: { clientX: number; clientY: number }): Spot {
  const { left, top } = canvasBox()
  return { x: at.clientX - left, y: at.clientY - top }
}

export function toDesk(at: { clientX: number; clientY: number }): Spot {
  const { zoom, panX, panY } = useWidgetStore.getState()
  const { x, y } = toSurface(at)
  return { x: (x - panX) / zoom, y: (y - panY) / zoom }
}

export function viewport(): Viewport {
  const { width, height } = canvasBox()
  return { width, height, inset: useWidgetStore.getState().dockInset }
}
