// Mounts the frames near the view: what is in sight first, a few at each frame of the screen, so that no step of a gesture waits.
import type { Rect } from '../../../../shared/placement/types.ts'
import { pageZoom } from '../../lib/kit/place.ts'
import { useWidgetStore, widgetById } from '../../lib/stores/widgets.ts'
import { bodyOfKind } from '../../lib/widgetBodies.ts'
import { CULLING } from '../constants.ts'
import { enliven, forgetLive, isLive } from '../frame/liveFrames.ts'
import { allPlaces, isArranged } from '../frame/places.ts'
import { meets, selectVisibleWidgets } from './culling.ts'
import { canvasBox, canvasElement } from './surface.ts'
import { Waking } from './waking.ts'

/** How long frames may be mounted before the next picture, and how many are in any case: each step has the whole layer laid out. */
interface Step {
  budgetMs: number
  least: number
}
const IN_GESTURE: Step = { budgetMs: 2, least: 1 }
const AT_REST: Step = { budgetMs: 10, least: 8 }
const OPENING: Step = { budgetMs: 40, least: 80 }
/** Added to the distance of what need not be there yet. */
const OUT_OF_SIGHT = 1e6
/** Below this zoom the words on a widget can hardly be read. */
const NEAR = 0.5
/** So many live bodies cost little at any zoom. */
const FEW = 80

/** What is known of the open desk. The next one starts afresh. */
const afresh = () => ({
  mounted: [] as readonly string[],
  wanted: new Set() as ReadonlySet<string>,
  /** The view for which that was worked out. */
  covered: null as Rect | null,
  isZooming: false,
  mountFrame: 0,
  /** Widgets in sight are still to be mounted. */
  lacksSeen: false,
})
const desk = {
  ...afresh(),
  isCovered: false,
  isMoving: false,
  lastZoom: 1,
  paper: null as SVGSVGElement | null,
  /** Milliseconds that mounting one frame takes here, learnt as it happens. */
  cost: 1,
  publishedAt: 0,
  publishedCount: 0,
}
const listeners = new Set<() => void>()

export const mountedWidgets = (): readonly string[] => desk.mounted
export function onMountedWidgets(run: () => void): () => void {
  listeners.add(run)
  return () => void listeners.delete(run)
}

function publish(next: readonly string[]) {
  desk.publishedCount = next.length - desk.mounted.length
  forgetLive(new Set(next))
  desk.publishedAt = performance.now()
  desk.mounted = next
  for (const run of listeners) run()
  drawPaper()
}

/** The drawing that shows blank sheets where widgets are about to be mounted, so that the desk is never empty where it is not. */
export function setPaper(element: SVGSVGElement | null) {
  desk.paper = element
}

function drawPaper() {
  if (!desk.paper) return
  const has = new Set(desk.mounted)
  const places = allPlaces()
  const sheets = new Map<string, string>()
  for (const id of desk.wanted) {
    const place = has.has(id) ? undefined : places.get(id)
    if (!place || place.as === 'section') continue
    const widget = widgetById(id)
    const colour = (widget?.kind === 'sticky' && widget.color) || ''
    sheets.set(colour, `${sheets.get(colour) ?? ''}M${place.x} ${place.y}h${place.width}v${place.height}h${-place.width}z`)
  }
  for (const path of desk.paper.querySelectorAll('path')) {
    if (!sheets.has(path.dataset.colour ?? '')) path.remove()
  }
  for (const [colour, shape] of sheets) {
    let path = desk.paper.querySelector(`path[data-colour="${CSS.escape(colour)}"]`)
    if (!path) {
      path = document.createElementNS('http://www.w3.org/2000/svg', 'path')
      path.setAttribute('data-colour', colour)
      if (colour) path.setAttribute('fill', colour)
      desk.paper.append(path)
    }
    if (path.getAttribute('d') !== shape) path.setAttribute('d', shape)
  }
}

/** Called when the frames last published are in the document. */
export function framesMounted() {
  // Laying them out costs as much as making them, and is due in this same frame anyway.
  if (desk.publishedCount > 0) void canvasElement()?.offsetHeight
  if (desk.publishedCount > 0) desk.cost = 0.6 * desk.cost + (0.4 * (performance.now() - desk.publishedAt)) / desk.publishedCount
  desk.publishedCount = 0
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
  for (const id of desk.mounted) {
    const widget = widgetById(id)
    // While a gesture lasts no living body goes. A frame at rest costs nothing to bring back, but a lot to carry along.
    if ((desk.isMoving && isLive(id)) || (widget && bodyOfKind(widget.kind)?.keepMounted?.(widget))) ids.add(id)
  }
  return new Set([...ids].filter((id): id is string => !!id && allPlaces().has(id)))
}

/** While another view covers the desk, what is mounted stays and nothing is added. */
export function keepMounted(on: boolean) {
  if (desk.isCovered === on) return
  desk.isCovered = on
  if (!on && useWidgetStore.getState().layoutHydratedFor) recull()
}

/** Looks again at what should be mounted. */
export function recull() {
  if (desk.isCovered) return
  const zoom = shownZoom()
  const view = viewOnDesk()
  desk.covered = view
  const places = allPlaces()
  const shown = [...places.values()].filter((place) => place.as !== 'card')
  desk.wanted = selectVisibleWidgets(shown, view, {
    exempt: exempt(),
    before: new Set(desk.mounted),
    inner: CULLING.inner / zoom,
    outer: CULLING.outer / zoom,
  })
  const isComplete = desk.mounted.filter((id) => desk.wanted.has(id)).length === desk.wanted.size
  // What goes, goes together with what comes: each change has the whole layer put together anew.
  if (!isComplete) desk.mountFrame ||= requestAnimationFrame(mountMore)
  else if (desk.wanted.size < desk.mounted.length) return publish(desk.mounted.filter((id) => desk.wanted.has(id)))
  drawPaper()
}

/** Opening a desk: what is in sight appears with the first frame. */
export function mountAfresh() {
  unmountAll()
  // Added while the desk was still loading, it is being written in by now.
  enliven(useWidgetStore.getState().activeWidgetId)
  recull()
  cancelAnimationFrame(desk.mountFrame)
  desk.mountFrame = 0
  mountSome(OPENING)
}

const mountMore = () => mountSome(desk.isMoving ? IN_GESTURE : AT_REST)

function mountSome({ budgetMs, least }: Step) {
  desk.mountFrame = 0
  // Zooming out brings hundreds into sight. They are blank sheets until the scale has settled.
  if (desk.isZooming) return
  const has = new Set(desk.mounted)
  const view = viewOnDesk()
  const [x, y] = [view.x + view.width / 2, view.y + view.height / 2]
  const places = allPlaces()
  const waiting = [...desk.wanted].flatMap((id) => {
    const place = places.get(id)
    if (!place || has.has(id)) return []
    const far = Math.hypot(place.x + place.width / 2 - x, place.y + place.height / 2 - y)
    return [{ id, far: meets(place, view) ? far : far + OUT_OF_SIGHT }]
  })
  desk.lacksSeen = false
  if (!waiting.length) return waking.start()
  waiting.sort((a, b) => a.far - b.far)
  const seen = waiting.filter(({ far }) => far < OUT_OF_SIGHT).length
  const count = Math.max(Math.min(least, seen || least), Math.floor(budgetMs / Math.max(0.05, desk.cost)))
  // Frames keep their order in the document: moving one there would reload the page inside it.
  publish([...desk.mounted.filter((id) => desk.wanted.has(id)), ...waiting.slice(0, count).map(({ id }) => id)])
  if (waiting.length > count) desk.mountFrame = requestAnimationFrame(mountMore)
  desk.lacksSeen = seen > count
  // What nobody sees yet need not be there before the others can be used.
  if (!desk.lacksSeen) waking.start()
}

const waking = new Waking({
  mounted: mountedWidgets,
  // Of hundreds far away nobody could use one.
  isQuiet: () => !desk.isMoving && !desk.lacksSeen && (shownZoom() >= NEAR || desk.mounted.length <= FEW),
  isSeen() {
    const view = viewOnDesk()
    const places = allPlaces()
    return (id) => {
      const place = places.get(id)
      return !!place && meets(place, view)
    }
  },
})

/** After each step of the camera: only a view that has come near the edge of what is mounted asks for more. */
export function followView(moving: boolean) {
  const ended = desk.isMoving && !moving
  desk.isMoving = moving
  const zoom = shownZoom()
  desk.isZooming = moving && (desk.isZooming || zoom !== desk.lastZoom)
  desk.lastZoom = zoom
  const view = viewOnDesk()
  const slack = CULLING.inner / 2 / zoom
  const isMounted =
    desk.covered &&
    view.x >= desk.covered.x - slack &&
    view.y >= desk.covered.y - slack &&
    view.x + view.width <= desk.covered.x + desk.covered.width + slack &&
    view.y + view.height <= desk.covered.y + desk.covered.height + slack
  if (!isMounted || ended) recull()
  if (ended) waking.start()
}

export function unmountAll() {
  cancelAnimationFrame(desk.mountFrame)
  const { mounted } = desk
  Object.assign(desk, afresh(), { mounted })
  if (mounted.length) publish([])
}
