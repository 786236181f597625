// Moving and sizing tiles by hand and by key, and dragging the ground to scroll.
import type { Spot } from '../../../../../shared/placement/types.ts'
import { pageZoom } from '../../../lib/kit/place.ts'
import { useWidgetStore } from '../../../lib/stores/widgets.ts'
import { followPointer, markDragging } from '../../canvas/followPointer.ts'
import { CONTROLS } from '../../canvas/press.ts'
import { canvasElement } from '../../canvas/surface.ts'
import { DRAG_THRESHOLD } from '../../constants.ts'
import { frameElement, settleFrames } from '../../frame/frameElements.ts'
import { guardArrangeDrag, isArrangingBlocked } from '../../menus/arrangeGate.ts'
import { GAP, MARGIN, PITCH, type Span, tileRect, type WorkcentreTile } from './grid.ts'
import { clearTileFix, layoutOf, type Mins, moveTile, resizeTileFromEdge, type TileEdge } from './layout.ts'
import { changeWorkcentre, useWorkcentreStore } from './workcentre.ts'

/** What is on the screen, for whoever works with it between two drawings. */
export interface TilesNow {
  cols: number
  colW: number
  mins: Mins
  base: readonly WorkcentreTile[]
  shown: readonly WorkcentreTile[]
}
let now: TilesNow = { cols: 1, colW: 1, mins: {}, base: [], shown: [] }
export const tilesNow = () => now
export function setTilesNow(next: TilesNow) {
  now = next
}

const EDGES: Readonly<Record<string, TileEdge>> = { e: 'r', s: 'b', se: 'rb' }
const BAND = 48

/** From the corner of the grid, in its own lengths. */
export function toGrid({ clientX, clientY }: { clientX: number; clientY: number }): Spot {
  const surface = canvasElement()
  if (!surface) return { x: 0, y: 0 }
  const { left, top } = surface.getBoundingClientRect()
  return { x: clientX - left - MARGIN, y: clientY - top + surface.scrollTop * pageZoom() - MARGIN }
}

const within = (value: number, least: number, most: number) => Math.max(least, Math.min(most, value))
export const cellAt = ({ x, y }: Spot, round: (value: number) => number): Spot => ({
  x: within(round(x / (now.colW + GAP)), 0, now.cols - 1),
  y: Math.max(0, round(y / PITCH)),
})

const settle = () => settleFrames(now.shown.map(({ id }) => id))

function finish(label: string, { cols }: TilesNow) {
  const { drag } = useWorkcentreStore.getState()
  settle()
  if (drag) changeWorkcentre(label, layoutOf(cols, drag.base))
  useWorkcentreStore.setState({ drag: null })
}

function dragTile(press: PointerEvent, id: string) {
  const start = now
  const tile = start.shown.find((one) => one.id === id)
  if (!tile) return
  const rect = tileRect(tile, start.colW)
  const grabbed = toGrid(press)
  const offset = { x: grabbed.x - rect.x, y: grabbed.y - rect.y }
  let pointer: PointerEvent = press
  let moved = false
  let frame = 0
  const show = () => {
    const at = toGrid(pointer)
    const corner = { x: at.x - offset.x, y: at.y - offset.y }
    // Each step starts from the tiles as they were pressed, or the way there would leave its traces.
    const base = moveTile(start.base, id, cellAt(corner, Math.round), start.cols, start.mins)
    settleFrames(base.map((one) => one.id).filter((one) => one !== id))
    useWorkcentreStore.setState({ drag: { base, floating: { id, ...corner, width: rect.width, height: rect.height } } })
  }
  const scroll = () => {
    frame = requestAnimationFrame(scroll)
    const surface = canvasElement()
    if (!surface) return
    const { top, bottom } = surface.getBoundingClientRect()
    const before = surface.scrollTop
    if (pointer.clientY < top + BAND) surface.scrollTop -= (top + BAND - pointer.clientY) / 3
    if (pointer.clientY > bottom - BAND) surface.scrollTop += (pointer.clientY - (bottom - BAND)) / 3
    if (surface.scrollTop !== before) show()
  }
  const rest = () => {
    cancelAnimationFrame(frame)
    markDragging(false)
    frameElement(id)?.removeAttribute('data-lifted')
  }
  followPointer(press, canvasElement(), {
    move(event) {
      pointer = event
      if (!moved && Math.hypot(event.clientX - press.clientX, event.clientY - press.clientY) <= DRAG_THRESHOLD) return
      if (!moved) {
        moved = true
        markDragging(true)
        frameElement(id)?.setAttribute('data-lifted', '')
        frame = requestAnimationFrame(scroll)
      }
      show()
    },
    end() {
      rest()
      if (moved) finish('Move tile', start)
    },
    cancel() {
      rest()
      settle()
      useWorkcentreStore.setState({ drag: null })
    },
  })
}

function sizeTile(press: PointerEvent, id: string, edge: TileEdge) {
  const start = now
  const tile = start.shown.find((one) => one.id === id)
  if (!tile) return
  let moved = false
  markDragging(true)
  followPointer(press, canvasElement(), {
    move(event) {
      const dw = Math.round((event.clientX - press.clientX) / (start.colW + GAP))
      const dh = Math.round((event.clientY - press.clientY) / PITCH)
      if (!moved && !dw && !dh) return
      moved = true
      const size: Span = { w: tile.w + dw, h: tile.h + dh }
      settle()
      const base = resizeTileFromEdge(start.base, start.shown, id, size, edge, start.cols, start.mins)
      useWorkcentreStore.setState({ drag: { base, floating: null } })
    },
    end() {
      markDragging(false)
      if (moved) finish('Resize tile', start)
    },
    cancel() {
      markDragging(false)
      useWorkcentreStore.setState({ drag: null })
    },
  })
}

/** The speed of a throw, frame by frame, until it has run out. */
export function flingSteps(speed: number, decay = 0.94, stop = 0.15): number[] {
  const steps: number[] = []
  for (let now = speed; steps.length < 600 && Math.abs(now) >= stop; now *= decay) steps.push(now)
  return steps
}

let fling = 0
export const stopFling = () => cancelAnimationFrame(fling)

function dragGround(press: PointerEvent) {
  const surface = canvasElement()
  stopFling()
  if (!surface || press.button !== 0) return
  // The bar at the side scrolls by itself.
  if (press.clientX > surface.getBoundingClientRect().left + surface.clientWidth * pageZoom()) return
  let last = { y: press.clientY, time: press.timeStamp }
  let speed = 0
  surface.dataset.panning = ''
  const rest = () => delete surface.dataset.panning
  followPointer(press, surface, {
    move({ clientY, timeStamp }) {
      const dy = clientY - last.y
      surface.scrollTop -= dy / pageZoom()
      speed = 0.7 * speed + 0.3 * ((-dy / Math.max(1, timeStamp - last.time)) * 16.7)
      last = { y: clientY, time: timeStamp }
    },
    end({ timeStamp }) {
      rest()
      if (timeStamp - last.time >= 80 || matchMedia('(prefers-reduced-motion: reduce)').matches) return
      const steps = flingSteps(speed)
      const step = () => {
        const next = steps.shift()
        if (next === undefined) return
        surface.scrollTop += next
        fling = requestAnimationFrame(step)
      }
      step()
    },
    cancel: rest,
  })
}

export function pressTiles(event: PointerEvent) {
  const target = event.target as HTMLElement
  const id = target.closest<HTMLElement>('[data-widget-id]')?.dataset.widgetId
  if (!id) return dragGround(event)
  if (event.button !== 0) return
  if (useWidgetStore.getState().activeWidgetId !== id) useWidgetStore.getState().setActive(id)
  const edge = EDGES[target.closest<HTMLElement>('[data-resize]')?.dataset.resize ?? '']
  if (edge) {
    event.preventDefault()
    return guardArrangeDrag(event, 'resize') || sizeTile(event, id, edge)
  }
  if (target.closest('[data-widget-header]') && !target.closest(CONTROLS) && !guardArrangeDrag(event, 'move')) dragTile(event, id)
}

export function fitTileAgain(id: string) {
  if (isArrangingBlocked('resize')) return
  settle()
  changeWorkcentre('Fit tile', layoutOf(now.cols, clearTileFix(now.base, id)))
}

const ARROWS: Readonly<Record<string, readonly [number, number]>> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
}

/** Alt and an arrow move the tile that has the keyboard; with Shift they size it. */
export function keyOnTile(event: KeyboardEvent) {
  const by = ARROWS[event.key]
  const id = (event.target as Element).closest?.<HTMLElement>('[data-tile]')?.dataset.widgetId
  if (!by || !event.altKey || event.ctrlKey || event.metaKey || !id) return
  event.preventDefault()
  event.stopPropagation()
  if (isArrangingBlocked(event.shiftKey ? 'resize' : 'move')) return
  const { base, shown, cols, mins } = now
  const tile = base.find((one) => one.id === id)
  const seen = shown.find((one) => one.id === id)
  if (!tile || !seen) return
  const [dx, dy] = by
  settle()
  if (event.shiftKey) {
    const size = { w: seen.w + dx, h: seen.h + dy }
    changeWorkcentre('Resize tile', layoutOf(cols, resizeTileFromEdge(base, shown, id, size, dx ? 'r' : 'b', cols, mins)))
  } else changeWorkcentre('Move tile', layoutOf(cols, moveTile(base, id, { x: tile.x + dx, y: tile.y + dy }, cols, mins)))
}
