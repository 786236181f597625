// Moves the desk. Gestures write plain numbers into the store; once a frame they become one transform on the layer of all widgets.
import type { DeskView } from '../../lib/deskGeometry/view.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { isArranged } from '../frame/places.ts'
import { followView } from './mounting.ts'
import { markMoving } from './moving.ts'

const REST = 120
const TRAVEL = 280
const DOTS = 20

let travelUntil = 0
let rewrite = () => {}
/** After the frames have been arranged otherwise, or as before. */
export const redrawCamera = () => rewrite()

/** Lets the next change of the view be a short journey instead of a jump. */
/** The view moves by itself. */
export const isTravelling = () => performance.now() < travelUntil

export function travelTo(view: DeskView) {
  travelUntil = performance.now() + TRAVEL
  useWidgetStore.setState(view)
}

/** Spacing of the dots at a zoom: doubled or halved before they get too dense or too thin. */
function dotScale(zoom: number): number {
  let scale = zoom
  while (scale < 0.71) scale *= 2
  while (scale > 1.42) scale /= 2
  return scale
}

/** Keeps both layers where the store says; returns what ends it. */
export function startCamera(world: HTMLElement, dots: HTMLElement, shield: HTMLElement): () => void {
  let frame = 0
  let rest: ReturnType<typeof setTimeout> | undefined
  let restFrame = 0
  let shown: DeskView = { zoom: Number.NaN, panX: 0, panY: 0 }

  const write = () => {
    frame = 0
    const { zoom, panX, panY } = useWidgetStore.getState()
    if (isArranged()) {
      world.style.transform = ''
      world.style.transition = ''
      shown = { ...shown, zoom: Number.NaN }
      return
    }
    if (zoom === shown.zoom && panX === shown.panX && panY === shown.panY) return
    const transition = performance.now() < travelUntil ? `transform ${TRAVEL}ms var(--ease)` : ''
    if (world.style.transition !== transition) {
      world.style.transition = transition
      dots.style.transition = transition
    }
    // Whole pixels keep text sharp while the desk is at its own size.
    const [x, y] = zoom === 1 ? [Math.round(panX), Math.round(panY)] : [panX, panY]
    world.style.transform = `translate(${x}px, ${y}px) scale(${zoom})`
    // The dots sit out a change of scale: drawing them anew at every step would cost more than all widgets together.
    if (zoom !== shown.zoom && !Number.isNaN(shown.zoom)) dots.hidden = true
    else if (!dots.hidden) placeDots(zoom, x, y)
    shown = { zoom, panX, panY }
    // Without a layer of its own the whole desk would be painted again at every step; kept for ever, zoomed text would stay blurred.
    if (!rest) {
      world.style.willChange = 'transform'
      // Widgets that only pass under the pointer must not wake.
      shield.hidden = false
      markMoving('view', true)
    }
    clearTimeout(rest)
    rest = setTimeout(restSoon, REST)
    followView(true)
  }
  const placeDots = (zoom: number, x: number, y: number) => {
    const scale = dotScale(zoom)
    const tile = DOTS * scale
    const shift = (pan: number) => (((pan % tile) + tile) % tile) - tile
    dots.style.transform = `translate(${shift(x)}px, ${shift(y)}px) scale(${scale})`
  }
  // A busy machine may take longer than that for one picture: with a step still waiting, the gesture is not over.
  const restSoon = () => {
    restFrame = requestAnimationFrame(() => {
      if (frame) rest = setTimeout(restSoon, REST)
      else settle()
    })
  }
  /** From afar the names of sections are what one finds one's way by. */
  const scaleNames = () => {
    const scale = String(Math.round(4 * Math.min(2.5, Math.max(1, 1 / shown.zoom))) / 4)
    if (world.style.getPropertyValue('--name-scale') !== scale) world.style.setProperty('--name-scale', scale)
  }
  const settle = () => {
    rest = undefined
    scaleNames()
    markMoving('view', false)
    if (dots.hidden) {
      dots.hidden = false
      placeDots(shown.zoom, shown.panX, shown.panY)
    }
    world.style.willChange = ''
    shield.hidden = true
    followView(false)
  }
  const onMove = (event: PointerEvent) => {
    if (event.movementX || event.movementY) shield.hidden = true
  }
  shield.addEventListener('pointermove', onMove)

  const stop = useWidgetStore.subscribe((state, before) => {
    if (state.zoom !== before.zoom || state.panX !== before.panX || state.panY !== before.panY) frame ||= requestAnimationFrame(write)
  })
  write()
  scaleNames()
  rewrite = write
  return () => {
    rewrite = () => {}
    stop()
    cancelAnimationFrame(frame)
    clearTimeout(rest)
    cancelAnimationFrame(restFrame)
    shield.removeEventListener('pointermove', onMove)
    markMoving('view', false)
  }
}
