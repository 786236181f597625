// The keys of the canvas. They count while nothing else has the keyboard: no text field, no dialog, no embedded page.
import { api } from '../../lib/api/index.ts'
import { findWidgetInDirection, nearestWidgetToPoint } from '../../lib/deskGeometry/readingOrder.ts'
import { viewportCentre } from '../../lib/deskGeometry/view.ts'
import { focusWithoutScroll } from '../../lib/primaryInput.ts'
import { quickAddKindFor } from '../../lib/shortcuts/quickAddKeys.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { useUndoStore } from '../../lib/undo/undo.ts'
import { isEditableTarget } from '../../lib/widgetFrame/bodyHelpers.ts'
import { findWidgetKind } from '../../lib/widgetKinds.ts'
import { frameElement } from '../frame/frameElements.ts'
import { tellNotSaved } from '../frame/moveWidgets.ts'
import { isArranged } from '../frame/places.ts'
import { runDeskCommand } from '../menus/openMenu.ts'
import { stopConnecting } from '../panels/wires/connect.ts'
import { addObject } from './addObject.ts'
import { keepEarlyKey } from './earlyKeys.ts'
import { fieldIn } from './earlyTyping.ts'
import { isFollowing } from './followPointer.ts'
import { canvasNavPrefs } from './navPrefs.ts'
import { selectableWidgets, setHoldToPan } from './panAndSelect.ts'
import { canvasElement, viewport } from './surface.ts'
import { fitAllToView, goToWidget, resetDeskView } from './views.ts'
import { stepZoom } from './ZoomControls.tsx'

const apple = api.platform === 'darwin'
const directions = { ArrowLeft: 'left', ArrowRight: 'right', ArrowUp: 'up', ArrowDown: 'down' } as const

/** What opens by itself under a resting pointer takes no keys. */
const COVER = '[aria-modal="true"], [role="menu"]:not([data-floating-menu] *)'

function isElsewhere({ target }: KeyboardEvent): boolean {
  if (canvasElement()?.inert || document.querySelector(COVER)) return true
  return isEditableTarget(target) || (target instanceof Element && !!target.closest('controlledframe, iframe, webview, [role="dialog"]'))
}

function walk(direction: (typeof directions)[keyof typeof directions]) {
  const { widgets, activeWidgetId, setActive, ...view } = useWidgetStore.getState()
  const next = widgets.some((widget) => widget.id === activeWidgetId)
    ? findWidgetInDirection(widgets, activeWidgetId ?? '', direction)
    : nearestWidgetToPoint(widgets, viewportCentre(view, viewport()))
  if (!next) return
  setActive(next.id)
  goToWidget(next.id, canvasNavPrefs().navZoom)
}

/** Into the active widget: to what is written in, or to the first thing in it that can be used. */
function enter({ target }: KeyboardEvent) {
  const { activeWidgetId } = useWidgetStore.getState()
  // On a button Enter presses it.
  if (!activeWidgetId || (target instanceof Element && target !== document.body)) return false
  const find = (selector: string) => frameElement(activeWidgetId)?.querySelector<HTMLElement>(`[data-widget-body] ${selector}`)
  // A text that is being read has its field only once it is opened.
  const text = find('[data-opens-text]')
  if (text) return text.click()
  const field = fieldIn(activeWidgetId) ?? find(':is(button, a[href], input, [tabindex="0"])')
  if (!field) return false
  focusWithoutScroll(field)
}

function leave() {
  if (stopConnecting()) return
  const { focusedWidgetId, setFocused, setActive, clearSelection } = useWidgetStore.getState()
  if (focusedWidgetId) return setFocused(null)
  clearSelection()
  setActive(null)
  // A grid that keeps the keyboard would take the next arrow keys for itself.
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
}

function zoomBy(by: 1 | -1) {
  const { zoom, setZoom } = useWidgetStore.getState()
  setZoom(stepZoom(zoom, by))
}

const withModifier: Record<string, (event: KeyboardEvent) => unknown> = {
  '0': resetDeskView,
  '[': () => zoomBy(-1),
  ']': () => zoomBy(1),
  z: ({ shiftKey }) => (shiftKey ? useUndoStore.getState().redo() : useUndoStore.getState().undo()),
  a: () => useWidgetStore.getState().setSelection(selectableWidgets().map(({ id }) => id)),
  c: () => (getSelection()?.isCollapsed === false ? false : runDeskCommand('copy')),
  v: () => runDeskCommand('paste'),
  d: () => runDeskCommand('duplicate'),
  // On a Mac the system hides the application with this chord.
  ...(!apple && { h: fitAllToView }),
}

function onKey(event: KeyboardEvent) {
  if (event.defaultPrevented || isElsewhere(event) || isFollowing()) return
  if (keepEarlyKey(event)) return event.preventDefault()
  if (isArranged()) return
  const key = event.key.length === 1 ? event.key.toLowerCase() : event.key
  const run = commandFor(event, key)
  if (!run) return
  const done = run(event)
  if (done === false) return
  event.preventDefault()
  if (done instanceof Promise) done.catch(tellNotSaved)
}

function commandFor(event: KeyboardEvent, key: string): ((event: KeyboardEvent) => unknown) | undefined {
  const { shiftKey, altKey } = event
  const mod = apple ? event.metaKey : event.ctrlKey
  if (mod) return altKey || (shiftKey && key !== 'z') ? undefined : withModifier[key]
  if (altKey || event.ctrlKey || event.metaKey) return undefined
  if (key in directions) return () => walk(directions[key as keyof typeof directions])
  if (key === ' ') {
    // On a button Space presses it.
    if (event.target instanceof Element && event.target.closest('button, a, summary, [role="button"]')) return undefined
    return () => setHoldToPan(true)
  }
  if (key === 'Escape') return leave
  if (key === 'Enter' && !shiftKey) return enter
  if (key === 'Delete' || key === 'Backspace') return () => runDeskCommand('remove')
  const entry = shiftKey || event.repeat ? null : findWidgetKind(quickAddKindFor(key) ?? '')
  return entry ? () => addObject(entry) : undefined
}

// The menu bar has some of these for the interface as a whole. On the desk they mean the desk, so it must hear them first.
const ownView = /^[0h[\]]$/
function onEarlyKey(event: KeyboardEvent) {
  if ((apple ? event.metaKey : event.ctrlKey) && ownView.test(event.key.toLowerCase())) onKey(event)
}

/** Returns what ends it. */
export function listenToKeys(): () => void {
  const onUp = ({ key }: KeyboardEvent) => key === ' ' && setHoldToPan(false)
  const letGo = () => setHoldToPan(false)
  addEventListener('keydown', onEarlyKey, true)
  addEventListener('keydown', onKey)
  addEventListener('keyup', onUp)
  addEventListener('blur', letGo)
  return () => {
    removeEventListener('keydown', onEarlyKey, true)
    removeEventListener('keydown', onKey)
    removeEventListener('keyup', onUp)
    removeEventListener('blur', letGo)
    letGo()
  }
}
