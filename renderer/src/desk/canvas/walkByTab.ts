// The Tab key on the desk: each widget is one stop, in reading order, and the view follows. Enter goes in, Escape comes out.
import { sortWidgetsInReadingOrder } from '../../lib/deskGeometry/readingOrder.ts'
import { isAwaitingField } from '../../lib/earlyKeys.ts'
import { tabStops } from '../../lib/kit/tabStops.ts'
import { focusWithoutScroll } from '../../lib/primaryInput.ts'
import { useWidgetStore, widgetById } from '../../lib/stores/widgets.ts'
import { widgetDisplayTitle } from '../../lib/widgetFrame/lookups.ts'
import { frameElement } from '../frame/frameElements.ts'
import { isArranged } from '../frame/places.ts'
import { bringIntoSight } from './views.ts'

const WORLD = '[data-canvas-world]'
const FRAME = `${WORLD} [data-widget-id]`
/** A frame far from the view is mounted when the view has come near. */
const MOST_WAITED_PICTURES = 60

export const isAtFrame = (target: EventTarget | null): boolean => target instanceof Element && target.matches(FRAME)
const frameAround = (target: EventTarget | null) => (target instanceof Element ? target.closest<HTMLElement>(FRAME) : null)

/** A frame takes the focus only as a stop of this walk: a press on it leaves the keyboard with the desk. */
function focusFrame(id: string, waits = MOST_WAITED_PICTURES) {
  const frame = frameElement(id)
  const widget = widgetById(id)
  if (!widget || useWidgetStore.getState().activeWidgetId !== id) return
  if (!frame) {
    if (waits) requestAnimationFrame(() => focusFrame(id, waits - 1))
    return
  }
  const stop = { tabindex: '-1', role: 'group', 'aria-label': widgetDisplayTitle(widget) }
  for (const [name, value] of Object.entries(stop)) frame.setAttribute(name, value)
  const settle = () => {
    for (const name of Object.keys(stop)) frame.removeAttribute(name)
  }
  frame.addEventListener('blur', settle, { once: true })
  focusWithoutScroll(frame)
}

function stopAt(id: string) {
  useWidgetStore.getState().setActive(id)
  bringIntoSight(id)
  focusFrame(id)
}

/** To what comes before or behind all widgets. */
function leaveDesk(world: Element, isBack: boolean) {
  const side = isBack ? Node.DOCUMENT_POSITION_PRECEDING : Node.DOCUMENT_POSITION_FOLLOWING
  const beyond = tabStops(document.body).filter((stop) => !world.contains(stop) && world.compareDocumentPosition(stop) & side)
  beyond.at(isBack ? -1 : 0)?.focus()
}

/** The press of the Tab key that is moving the focus. */
let pressed: KeyboardEvent | null = null
/** The widget it was pressed in. */
let left: HTMLElement | null = null

const COVER = '[aria-modal="true"], [role="menu"]'

/** After the arrow keys, or a menu that was closed, the desk has the keyboard itself: the walk goes on from the active widget. */
function goOnFromActive({ target, shiftKey }: KeyboardEvent): boolean {
  const world = document.querySelector(WORLD)
  if (target !== document.body || isAwaitingField() || !world?.checkVisibility?.() || world.closest('[inert]') || isArranged()) return false
  const { widgets, activeWidgetId, focusedWidgetId } = useWidgetStore.getState()
  // One widget covers the others.
  if (focusedWidgetId) return false
  const order = sortWidgetsInReadingOrder(widgets).map(({ id }) => id)
  const at = order.indexOf(activeWidgetId ?? '')
  if (at < 0 || document.querySelector(COVER)) return false
  const next = order[at + (shiftKey ? -1 : 1)]
  if (next) stopAt(next)
  else leaveDesk(world, shiftKey)
  return true
}

function followKey(event: KeyboardEvent) {
  // On a busy computer the next keys come before the timer below.
  pressed = null
  if (event.key !== 'Tab') return
  if (goOnFromActive(event)) return event.preventDefault()
  pressed = event
  left = frameAround(event.target)
  // The browser moves the focus right after the key.
  setTimeout(() => {
    pressed = null
  })
}

function followFocus({ target, relatedTarget }: FocusEvent) {
  const to = frameAround(target)
  // The field of a text goes as soon as it is left, and tells no more where it was.
  const from = relatedTarget instanceof Element && !relatedTarget.isConnected ? left : frameAround(relatedTarget)
  const world = to?.closest(WORLD)
  // While the key is still heard, a list that it closes gives the focus back to the widget it belongs to.
  if (pressed?.eventPhase !== Event.NONE || !to || !world || isArranged()) return
  // Among the controls of a widget that one has gone into.
  if (from === to && relatedTarget !== from) return
  const back = pressed.shiftKey
  pressed = null
  const { widgets, activeWidgetId } = useWidgetStore.getState()
  const order = sortWidgetsInReadingOrder(widgets).map(({ id }) => id)
  const at = order.indexOf(from?.dataset.widgetId ?? (relatedTarget ? '' : (activeWidgetId ?? '')))
  const next = at < 0 ? order.at(back ? -1 : 0) : order[at + (back ? -1 : 1)]
  if (next) stopAt(next)
  else leaveDesk(world, back)
}

/** Returns what ends it. */
export function walkByTab(): () => void {
  addEventListener('keydown', followKey, true)
  addEventListener('focusin', followFocus)
  return () => {
    removeEventListener('keydown', followKey, true)
    removeEventListener('focusin', followFocus)
  }
}
