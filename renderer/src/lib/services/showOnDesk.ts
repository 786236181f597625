// Opens a desk and brings one of its widgets into view as soon as it is there.
import { collides } from '../../../../shared/placement/overlaps.ts'
import type { Widget } from '../../../../shared/records/widget.ts'
import { looseWidgets } from '../deskGeometry/sections.ts'
import { useNodeStore } from '../stores/nodes.ts'
import { useWidgetStore } from '../stores/widgets.ts'
import { useViewStore } from '../view/viewStore.ts'
import { bringBack } from './parkDesk.ts'

const PATIENCE_MS = 5000
/** Below this, words on the desk cannot be read: whoever looks for something wants to read it. */
const LEAST_READABLE_ZOOM = 0.6

let stopWaiting: (() => void) | undefined

let shown: string | null = null
/** Once: what is typed then goes on in the text that one was led to. */
export function takeShown(id: string | null): boolean {
  if (!id || shown !== id) return false
  shown = null
  return true
}

/** The palette gives the keyboard back to the button or the text that had it before: the next keys are meant for what was found. */
function letGo(found: string) {
  const { activeElement } = document
  // Whoever looks for the next thing already is in a panel again.
  const place = `[data-widget-id="${CSS.escape(found)}"], [role="dialog"]`
  if (activeElement instanceof HTMLElement && !activeElement.closest(place)) activeElement.blur()
}

/** One that lies over it would be seen in its place. */
function isCovered(own: Widget, widgets: readonly Widget[]): boolean {
  const loose = looseWidgets(widgets)
  const isOver = (other: Widget) => other !== own && other.kind !== 'section' && other.zIndex >= own.zIndex && collides(own, other, 0)
  return loose.includes(own) && loose.some(isOver)
}

/** `wanted`: the widget's id, or how to know it. */
export function showOnDesk(deskId: string, wanted: string | ((widget: Widget) => boolean)): void {
  stopWaiting?.()
  const { view, goTask } = useViewStore.getState()
  if (useNodeStore.getState().activeTaskId !== deskId) useNodeStore.getState().setActive(deskId)
  if (view.kind !== 'task' || view.taskId !== deskId) goTask(deskId)
  const isWanted = typeof wanted === 'string' ? ({ id }: Widget) => id === wanted : wanted
  let isComing = false
  const show = () => {
    const { layoutHydratedFor, widgets, bringToFront } = useWidgetStore.getState()
    const found = layoutHydratedFor === deskId ? widgets.filter(isWanted) : []
    const widget = found.find(({ archived }) => !archived)
    // Parked, it would be looked for in vain.
    if (!widget && found[0] && !isComing) {
      isComing = true
      void bringBack([found[0].id])
    }
    if (!widget) return false
    stopWaiting?.()
    shown = widget.id
    if (isCovered(widget, widgets)) bringToFront(widget.id).catch(() => {})
    // Whoever presses somewhere does something else from then on.
    addEventListener('pointerdown', () => takeShown(shown), { capture: true, once: true })
    // The canvas needs a frame to know its own size.
    requestAnimationFrame(() => {
      const { zoom, focusOn, zoomToWidget, focusedWidgetId, setFocused } = useWidgetStore.getState()
      // Another one in full view would cover it.
      if (focusedWidgetId !== widget.id) setFocused(null)
      if (zoom < LEAST_READABLE_ZOOM) zoomToWidget(widget.id)
      else focusOn(widget.id)
      letGo(widget.id)
      requestAnimationFrame(() => letGo(widget.id))
    })
    return true
  }
  if (show()) return
  const stop = useWidgetStore.subscribe(show)
  const timer = setTimeout(() => stopWaiting?.(), PATIENCE_MS)
  // Whoever has gone elsewhere by then is not pulled about.
  const stopLooking = useViewStore.subscribe(({ view }) => {
    if (view.kind !== 'task' || view.taskId !== deskId) stopWaiting?.()
  })
  stopWaiting = () => {
    stop()
    stopLooking()
    clearTimeout(timer)
    stopWaiting = undefined
  }
}
