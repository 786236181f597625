// Mounts the frames near the view: what is in sight first, a few at each frame of the screen, so that no step of a gesture waits.
import { flushSync } from 'react-dom'
import type { Rect } from '../../../../shared/placement/types.ts'
import { pageZoom } from '../../lib/kit/place.ts'
import { useWidgetStore, widgetById } from '../../lib/stores/widgets.ts'
import { bodyOfKind } from '../../lib/widgetBodies.ts'
import { CULLING } from '../constants.ts'
import { enliven, forgetLive, isLive } from '../frame/liveFrames.ts'
import { allPlaces, isArranged } from '../frame/places.ts'
import { meets, selectVisibleWidgets } from './culling.ts'
import { canvasBox, canvasElement } from './surface.ts'

const GESTURE_BUDGET = 2
const REST_BUDGET = 10
const OPENING_BUDGET = 40
/** At first, and whenever the user does something. */
const WAKE_BUDGET = 6
/** More than the time of one picture, as long as nothing moves. */
const QUIET_WAKE_BUDGET = 24
/** Below this zoom the words on a widget can hardly be read. */
const NEAR = 0.5
/** So many live bodies cost little at any zoom. */
const FEW = 80
const nowhere: Rect = { x: Number.POSITIVE_INFINITY, y: 0, width: 0, height: 0 }

let mounted: readonly string[] = []
let wanted: ReadonlySet<string> = new Set()
let covered: Rect | null = null
let isCovered = false
let isMoving = false
let isZooming = false
let lastZoom = 1
let paper: SVGSVGElement | null = null
let frame = 0
let wakeFrame = 0
/** Milliseconds that mounting one frame takes here, learnt as it happens. */
let cost = 1
let publishedAt = 0
let publishedCount = 0
const listeners = new Set<() => void>()

export const mountedWidgets = (): readonly string[] => mounted
export function onMountedWidgets(run: () => void): () => void {
  listeners.add(run)
  return () => void listeners.delete(run)
}

function publish(next: readonly string[]) {
  publishedCount = next.length - mounted.length
  forgetLive(new Set(next))
  publishedAt = performance.now()
  mounted = next
  for (const run of listeners) run()
  drawPaper()
}

/** The drawing that shows blank sheets where widgets are about to be mounted, so that the desk is never empty where it is not. */
export function setPaper(element: SVGSVGElement | null) {
  paper = element
}

function drawPaper() {
  if (!paper) return
  const has = new Set(mounted)
  const places = allPlaces()
  const sheets = new Map<string, string>()
  for (const id of wanted) {
    const place = has.has(id) ? undefined : places.get(id)
    if (!place || place.as === 'section') continue
    const widget = widgetById(id)
    const colour = (widget?.kind === 'sticky' && widget.color) || ''
    sheets.set(colour, `${sheets.get(colour) ?? ''}M${place.x} ${place.y}h${place.width}v${place.height}h${-place.width}z`)
  }
  for (const path of paper.querySelectorAll('path')) {
    if (!sheets.has(path.dataset.colour ?? '')) path.remove()
  }
  for (const [colour, shape] of sheets) {
    let path = paper.querySelector(`path[data-colour="${CSS.escape(colour)}"]`)
    if (!path) {
      path = document.createElementNS('http://www.w3.org/2000/svg', 'path')
      path.setAttribute('data-colour', colour)
      if (colour) path.setAttribute('fill', colour)
      paper.append(path)
    }
    if (path.getAttribute('d') !== shape) path.setAttribute('d', shape)
  }
}

/** Called when the frames last published are in the document. */
export function framesMounted() {
  // Laying them out costs as much as making them, and is due in this same frame anyway.
  if (publishedCount > 0) void canvasElement()?.offsetHeight
  if (publishedCount > 0) cost = 0.6 * cost + (0.4 * (performance.now() - publishedAt)) / publishedCount
  publishedCount = 0
}

/** Tiles are shown at their own size, and scrolled. */
const shownZoom = () => (isArranged() ? 1 : useWidgetStore.getState().zoom)

export function viewOnDesk(): Rect {
  const { zoom, panX, panY } = useWidgetStore.getState()
  const { width, height } = canvasBox()
  if (isArranged()) return { x: 0, y: (canvasElement()?.scrollTop ?? 0) * pageZoom(), width, height }
  return { x: -panX / zoom, y: -panY / zoom, width: width / zoom, height: height / zoom }
}

/** Widgets that must not be taken out of the document wherever the view is. */
function exempt(): Set<string> {
  const { activeWidgetId, focusedWidgetId, dragOverride, groupStart } = useWidgetStore.getState()
  const ids = new Set([activeWidgetId, focusedWidgetId, dragOverride?.widgetId, ...Object.keys(groupStart ?? {})])
  for (const id of mounted) {
    const widget = widgetById(id)
    // While a gesture lasts no living body goes. A frame at rest costs nothing to bring back, but a lot to carry along.
    if ((isMoving && isLive(id)) || (widget && bodyOfKind(widget.kind)?.keepMounted?.(widget))) ids.add(id)
  }
  return new Set([...ids].filter((id): id is string => !!id && allPlaces().has(id)))
}

/** While another view covers the desk, what is mounted stays and nothing is added. */
export function keepMounted(on: boolean) {
  if (isCovered === on) return
  isCovered = on
  if (!on && useWidgetStore.getState().layoutHydratedFor) recull()
}

/** Looks again at what should be mounted. */
export function recull() {
  if (isCovered) return
  const zoom = shownZoom()
  const view = viewOnDesk()
  covered = view
  const places = allPlaces()
  const shown = [...places.values()].filter((place) => place.as !== 'card')
  wanted = selectVisibleWidgets(shown, view, {
    exempt: exempt(),
    before: new Set(mounted),
    inner: CULLING.inner / zoom,
    outer: CULLING.outer / zoom,
  })
  const isComplete = mounted.filter((id) => wanted.has(id)).length === wanted.size
  // What goes, goes together with what comes: each change has the whole layer put together anew.
  if (!isComplete) frame ||= requestAnimationFrame(mountSome)
  else if (wanted.size < mounted.length) return publish(mounted.filter((id) => wanted.has(id)))
  drawPaper()
}

/** Opening a desk: what is in sight appears with the first frame. */
export function mountAfresh() {
  unmountAll()
  recull()
  cancelAnimationFrame(frame)
  frame = 0
  mountSome(0, OPENING_BUDGET)
}

function mountSome(_time: number, budget = isMoving ? GESTURE_BUDGET : REST_BUDGET) {
  frame = 0
  // Zooming out brings hundreds into sight. They are blank sheets until the scale has settled.
  if (isZooming) return
  const has = new Set(mounted)
  const view = viewOnDesk()
  const [x, y] = [view.x + view.width / 2, view.y + view.height / 2]
  const places = allPlaces()
  const waiting = [...wanted].flatMap((id) => {
    const place = places.get(id)
    if (!place || has.has(id)) return []
    const far = Math.hypot(place.x + place.width / 2 - x, place.y + place.height / 2 - y)
    return [{ id, far: meets(place, view) ? far : far + 1e6 }]
  })
  if (!waiting.length) return
  waiting.sort((a, b) => a.far - b.far)
  const count = Math.max(1, Math.floor(budget / Math.max(0.05, cost)))
  // Frames keep their order in the document: moving one there would reload the page inside it.
  publish([...mounted.filter((id) => wanted.has(id)), ...waiting.slice(0, count).map(({ id }) => id)])
  if (waiting.length > count) frame = requestAnimationFrame(mountSome)
  else wakeSoon()
}

/** Bodies come alive once the desk stands still: those in sight first, then those around. Of hundreds far away nobody could use one. */
function wakeSoon() {
  if (isMoving || wakeFrame || (shownZoom() < NEAR && mounted.length > FEW)) return
  wakeFrame = requestAnimationFrame(() => {
    // What has just been mounted is seen first.
    wakeFrame = requestAnimationFrame(() => wakeSome(WAKE_BUDGET))
  })
}

const { scheduling } = navigator as { scheduling?: { isInputPending(options: { includeContinuous: boolean }): boolean } }
const isInputPending = () => !!scheduling?.isInputPending({ includeContinuous: true })

/** Whether the body can come alive at once. Otherwise it is looked at again when its code has come. */
function hasCode(id: string): boolean {
  const body = bodyOfKind(widgetById(id)?.kind ?? '')
  if (!body || body.isSettled) return true
  if (!awaited.has(body)) {
    awaited.add(body)
    void body
      .load()
      .catch(() => {})
      .then(wakeSoon)
  }
  return false
}
const awaited = new WeakSet<object>()

function wakeSome(budget: number) {
  wakeFrame = 0
  if (isMoving || frame) return
  const view = viewOnDesk()
  const asleep = mounted.filter((id) => !isLive(id) && hasCode(id))
  if (!asleep.length) return
  const places = allPlaces()
  const isSeen = (id: string) => meets(places.get(id) ?? nowhere, view)
  const inOrder = [...asleep.filter(isSeen), ...asleep.filter((id) => !isSeen(id))]
  const start = performance.now()
  for (const id of inOrder) {
    // At once, so that the time it takes is known before the next one begins.
    flushSync(() => enliven(id))
    if (performance.now() - start > (isInputPending() ? WAKE_BUDGET : budget)) break
  }
  wakeFrame = requestAnimationFrame(() => wakeSome(QUIET_WAKE_BUDGET))
}

/** After each step of the camera: only a view that has come near the edge of what is mounted asks for more. */
export function followView(moving: boolean) {
  const ended = isMoving && !moving
  isMoving = moving
  const zoom = shownZoom()
  isZooming = moving && (isZooming || zoom !== lastZoom)
  lastZoom = zoom
  const view = viewOnDesk()
  const slack = CULLING.inner / 2 / zoom
  const isMounted =
    covered &&
    view.x >= covered.x - slack &&
    view.y >= covered.y - slack &&
    view.x + view.width <= covered.x + covered.width + slack &&
    view.y + view.height <= covered.y + covered.height + slack
  if (!isMounted || ended) recull()
  if (ended) wakeSoon()
}

export function unmountAll() {
  cancelAnimationFrame(frame)
  frame = 0
  isZooming = false
  wanted = new Set()
  covered = null
  if (mounted.length) publish([])
}
