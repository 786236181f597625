// Dragging widgets and sections. Until the drop only elements move: no record is written and nothing is drawn by React.
import type { Spot } from '../../../../shared/placement/types.ts'
import type { Widget } from '../../../../shared/records/widget.ts'
import { childrenOf } from '../../lib/deskGeometry/sections.ts'
import { useNoticeStore } from '../../lib/notice/notices.ts'
import { useWidgetStore, widgetById } from '../../lib/stores/widgets.ts'
import { followPointer, markDragging } from '../canvas/followPointer.ts'
import { canvasElement, toDesk, toSurface } from '../canvas/surface.ts'
import { DRAG_THRESHOLD, HOVER_CHECK_INTERVAL } from '../constants.ts'
import { finishSectionDrag, finishWidgetDrag, sectionUnderPoint, showPlace } from './dropWidget.ts'
import { frameElement, moveFrame, settleFrames } from './frameElements.ts'
import { inReach } from './pinZones.ts'
import { placeOf } from './places.ts'

const failed = () => useNoticeStore.getState().show({ text: 'The change could not be saved. Please try it again.', icon: 'warning' }, 8000)

/** When a section was last put down: the click that ends its drag must not open it. */
let sectionDropped = 0
export const hasJustDraggedSection = () => performance.now() - sectionDropped < 250

function elementsOf(widget: Widget): string[] {
  if (widget.kind !== 'section') return [widget.id]
  return [widget.id, ...childrenOf(widget.id, useWidgetStore.getState().widgets).map((child) => child.id)]
}

/** More widgets than this are lifted without their large shadow: drawing that for each would hold up the hand. */
const MOST_SHADOWS = 6

const lift = (ids: readonly string[], on: boolean) => {
  for (const id of ids) {
    const element = frameElement(id)
    if (on) element?.setAttribute('data-lifted', ids.length > MOST_SHADOWS ? 'many' : '')
    else element?.removeAttribute('data-lifted')
  }
}

/** What was pressed keeps the pointer, so that a click or a double click that moves nothing still reaches it. */
function heldBy({ target }: PointerEvent): Element | null {
  return target instanceof Element && !target.matches('[data-shield]') ? target : canvasElement()
}

export function dragFrame(press: PointerEvent, id: string) {
  const widget = widgetById(id)
  if (widget?.pinned) return dragPinned(press, widget)
  const start = placeOf(id)
  if (!widget || !start) return
  const store = useWidgetStore
  const grabbed = toDesk(press)
  const isLoose = start.as === 'loose'
  let pointer: { clientX: number; clientY: number } = press
  let moved = false
  let group = false
  let frame = 0
  let checked = 0
  let laterCheck: ReturnType<typeof setTimeout> | undefined
  let leading = [id]
  let starts = new Map<string, Spot>()
  let at: Spot = start
  let stopWatching = () => {}

  const begin = () => {
    moved = true
    markDragging(true)
    const { selectedIds, clearSelection, beginGroupDrag, setActive } = store.getState()
    group = selectedIds.includes(id) && selectedIds.length > 1 && (isLoose || start.as === 'section')
    if (group) beginGroupDrag(id)
    else if (selectedIds.length && !selectedIds.includes(id)) clearSelection()
    if (widget.kind === 'section') setActive(id)
    const together = group ? selectedIds.flatMap((one) => widgetById(one) ?? []) : [widget]
    leading = together.flatMap(elementsOf)
    starts = new Map(leading.flatMap((one) => placeOf(one) ?? []).map((place) => [place.id, place]))
    lift(leading, true)
    // The view may move under a resting pointer, near an edge or by the wheel.
    stopWatching = store.subscribe((state, before) => {
      if (state.panX !== before.panX || state.panY !== before.panY || state.zoom !== before.zoom) frame ||= requestAnimationFrame(show)
    })
  }
  const show = () => {
    // The drop shows at once: a picture asked for before it must not lift the frame again.
    cancelAnimationFrame(frame)
    frame = 0
    const now = toDesk(pointer)
    const [dx, dy] = [now.x - grabbed.x, now.y - grabbed.y]
    at = { x: start.x + dx, y: start.y + dy }
    for (const [one, from] of starts) moveFrame(one, { x: from.x + dx, y: from.y + dy })
    const { setDragOverride, setGroupDelta, setHoveredSection } = store.getState()
    setDragOverride({ widgetId: id, ...at })
    if (group) return setGroupDelta(dx, dy)
    // At most once in a while, and once more when the pointer has come to rest.
    const wait = checked + HOVER_CHECK_INTERVAL - performance.now()
    clearTimeout(laterCheck)
    const look = () => {
      checked = performance.now()
      setHoveredSection(sectionUnderPoint(at.x, at.y))
    }
    if (isLoose && wait <= 0) look()
    else if (isLoose) laterCheck = setTimeout(look, wait)
  }
  const finish = () => {
    stopWatching()
    cancelAnimationFrame(frame)
    clearTimeout(laterCheck)
    if (!moved) return
    markDragging(false)
    lift(leading, false)
    const { setDragOverride, setHoveredSection } = store.getState()
    setDragOverride(null)
    setHoveredSection(null)
  }
  followPointer(press, heldBy(press), {
    move(event) {
      pointer = event
      const { x, y } = toSurface(event)
      const from = toSurface(press)
      if (!moved && Math.hypot(x - from.x, y - from.y) <= DRAG_THRESHOLD) return
      if (!moved) begin()
      frame ||= requestAnimationFrame(show)
    },
    end(event) {
      pointer = event
      if (moved) show()
      finish()
      // A plain click on one of several means that one alone.
      if (!moved) return store.getState().clearSelection()
      if (widget.kind === 'section') sectionDropped = performance.now()
      const latest = widgetById(id) ?? widget
      const dropped = group ? dropGroup(leading) : widget.kind === 'section' ? finishSectionDrag(latest, at) : finishWidgetDrag(latest, at)
      dropped.catch(failed)
    },
    cancel() {
      finish()
      store.setState({ groupDrag: null, groupStart: null })
      for (const one of leading) showPlace(one)
    },
  })
}

/** A pinned widget moves on the screen. One that belongs to a corner goes back to it. */
function dragPinned(press: PointerEvent, widget: Widget) {
  const { id, pinnedZone } = widget
  const start = pinnedSpot(id)
  if (!start) return
  let at = start
  const rest = () => {
    markDragging(false)
    lift([id], false)
  }
  followPointer(press, heldBy(press), {
    move(event) {
      const [dx, dy] = [event.clientX - press.clientX, event.clientY - press.clientY]
      if (at === start && Math.hypot(dx, dy) <= DRAG_THRESHOLD) return
      markDragging(true)
      lift([id], true)
      at = { x: start.x + dx, y: start.y + dy }
      moveFrame(id, at)
    },
    end() {
      rest()
      if (at === start) return
      if (pinnedZone) {
        settleFrames([id])
        return moveFrame(id, start)
      }
      const [frame, surface] = [frameElement(id), canvasElement()]
      if (frame && surface) {
        const layer = { width: surface.clientWidth, height: surface.clientHeight }
        at = inReach({ ...at, width: frame.offsetWidth, height: frame.offsetHeight }, layer, useWidgetStore.getState().dockInset)
        moveFrame(id, at)
      }
      const patch = { pinnedScreenX: Math.round(at.x), pinnedScreenY: Math.round(at.y) }
      useWidgetStore.getState().update(id, patch).catch(failed)
    },
    cancel() {
      rest()
      moveFrame(id, start)
    },
  })
}

/** Of a frame in the pinned layer, from the canvas's own corner. */
export function pinnedSpot(id: string): Spot | null {
  const box = frameElement(id)?.getBoundingClientRect()
  return box ? toSurface({ clientX: box.left, clientY: box.top }) : null
}

async function dropGroup(ids: readonly string[]) {
  const saving = useWidgetStore.getState().endGroupDrag()
  for (const id of ids) showPlace(id)
  await saving
}

export type Edge = 'n' | 'e' | 's' | 'w' | 'ne' | 'nw' | 'se' | 'sw'
export { failed as tellNotSaved }
