// Pressing the empty desk: it moves the view, with a glide after a flick, or draws a rectangle that selects.
import type { Rect, Spot } from '../../../../shared/placement/types.ts'
import type { Widget } from '../../../../shared/records/widget.ts'
import { playSonarPing } from '../../lib/sound/sounds.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { DRAG_THRESHOLD } from '../constants.ts'
import { allPlaces } from '../frame/places.ts'
import { followPointer } from './followPointer.ts'
import { canvasNavPrefs, glideDecay } from './navPrefs.ts'
import { canvasElement, toDesk, toSurface } from './surface.ts'

const FASTEST = 160
const LEAST_GLIDE = 1.2
const GLIDE_END = 0.4
const RING = 650

let glide = 0
let holdsToPan = false

export function stopGlide() {
  cancelAnimationFrame(glide)
  glide = 0
}
/** While Space is held, every press on the desk moves it. */
export function setHoldToPan(on: boolean) {
  holdsToPan = on
  canvasElement()?.toggleAttribute('data-hold-pan', on)
}

/** Widgets and sections that stand on the desk itself. Children of sections are left out, or a group would move them twice. */
export function selectableWidgets(): Widget[] {
  const places = allPlaces()
  return useWidgetStore.getState().widgets.filter(({ id }) => {
    const as = places.get(id)?.as
    return as === 'loose' || as === 'section'
  })
}

export function pressDesk(event: PointerEvent) {
  if (event.button !== 0 && event.button !== 1) return
  stopGlide()
  const pans = event.button === 1 || holdsToPan || (!event.shiftKey && canvasNavPrefs().dragPanEnabled)
  if (pans) pan(event)
  else select(event)
}

function pan(press: PointerEvent) {
  const surface = canvasElement()
  if (!surface) return
  if (press.button === 1 || holdsToPan) press.preventDefault()
  const { panX, panY, setPan } = useWidgetStore.getState()
  const prefs = canvasNavPrefs()
  let moved = false
  let last = { x: press.clientX, y: press.clientY, time: performance.now() }
  let speed: Spot = { x: 0, y: 0 }
  surface.dataset.panning = ''
  if (prefs.sonarOnGrab) {
    playSonarPing()
    ring(surface, toSurface(press))
  }
  const finish = () => {
    delete surface.dataset.panning
  }
  followPointer(press, surface, {
    move(event) {
      const [dx, dy] = [event.clientX - press.clientX, event.clientY - press.clientY]
      moved ||= Math.hypot(dx, dy) > DRAG_THRESHOLD
      setPan(panX + dx * prefs.dragSensitivity, panY + dy * prefs.dragSensitivity)
      const time = performance.now()
      const perFrame = 16 / Math.max(1, time - last.time)
      speed = {
        x: 0.35 * speed.x + 0.65 * (event.clientX - last.x) * perFrame,
        y: 0.35 * speed.y + 0.65 * (event.clientY - last.y) * perFrame,
      }
      last = { x: event.clientX, y: event.clientY, time }
    },
    end() {
      finish()
      if (!moved) return clearDesk()
      // A hand that rested before letting go did not throw the desk.
      if (prefs.momentumEnabled && performance.now() - last.time < 80)
        startGlide(speed, prefs.slingshot * prefs.dragSensitivity, prefs.glide)
    },
    cancel: finish,
  })
}

function clearDesk() {
  const { activeWidgetId, setActive, clearSelection } = useWidgetStore.getState()
  if (activeWidgetId) setActive(null)
  clearSelection()
}

function startGlide(speed: Spot, strength: number, length: number) {
  const limit = (value: number) => Math.max(-FASTEST, Math.min(FASTEST, value * strength))
  let [x, y] = [limit(speed.x), limit(speed.y)]
  if (Math.hypot(x, y) <= LEAST_GLIDE || matchMedia('(prefers-reduced-motion: reduce)').matches) return
  const decay = glideDecay(length)
  const step = () => {
    useWidgetStore.getState().panBy(x, y)
    x *= decay
    y *= decay
    glide = Math.hypot(x, y) > GLIDE_END ? requestAnimationFrame(step) : 0
  }
  glide = requestAnimationFrame(step)
}

function ring(surface: HTMLElement, at: Spot) {
  surface.querySelector('[data-sonar]')?.remove()
  const mark = document.createElement('div')
  mark.dataset.sonar = ''
  mark.style.translate = `${at.x}px ${at.y}px`
  surface.append(mark)
  setTimeout(() => mark.remove(), RING)
}

function select(press: PointerEvent) {
  const surface = canvasElement()
  if (!surface) return
  const anchor = toDesk(press)
  const places = allPlaces()
  const selectable = selectableWidgets().flatMap(({ id }) => places.get(id) ?? [])
  const frame = document.createElement('div')
  frame.dataset.marquee = ''
  surface.append(frame)
  let last: string | null = null
  followPointer(press, surface, {
    move(event) {
      const { zoom, panX, panY } = useWidgetStore.getState()
      // The view may have moved under the pointer since the press.
      const drawn = between({ x: anchor.x * zoom + panX, y: anchor.y * zoom + panY }, toSurface(event))
      frame.style.cssText = `translate: ${drawn.x}px ${drawn.y}px; width: ${drawn.width}px; height: ${drawn.height}px`
      const rect = between(anchor, toDesk(event))
      const ids = selectable.filter((place) => overlaps(rect, place)).map(({ id }) => id)
      const key = [...ids].sort().join()
      if (key === last) return
      last = key
      useWidgetStore.getState().setSelection(ids)
    },
    end() {
      frame.remove()
      if (last === null && !press.shiftKey) clearDesk()
    },
    cancel: () => frame.remove(),
  })
}

const between = (a: Spot, b: Spot): Rect => ({
  x: Math.min(a.x, b.x),
  y: Math.min(a.y, b.y),
  width: Math.abs(a.x - b.x),
  height: Math.abs(a.y - b.y),
})
const overlaps = (a: Rect, b: Rect) => a.x < b.x + b.width && a.x + a.width > b.x && a.y < b.y + b.height && a.y + a.height > b.y
