// The keys of the canvas. They count while nothing else has the keyboard: no text field, no dialog, no embedded page. Escape comes out of
// whatever is in a widget.
import { api } from '../../lib/api/index.ts'
import { findWidgetInDirection, nearestWidgetToPoint } from '../../lib/deskGeometry/readingOrder.ts'
import { viewportCentre } from '../../lib/deskGeometry/view.ts'
import { isLetter, keepEarlyKey } from '../../lib/earlyKeys.ts'
import { letGo } from '../../lib/kit/leaveField.ts'
import { focusWithoutScroll } from '../../lib/primaryInput.ts'
import { takeShown } from '../../lib/services/showOnDesk.ts'
import { isInWord } from '../../lib/shortcuts/inWord.ts'
import { quickAddKindFor } from '../../lib/shortcuts/quickAddKeys.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { useUndoStore } from '../../lib/undo/undo.ts'
import { undoKeyIntent } from '../../lib/undo/undoKeys.ts'
import { hasNothingToUndo } from '../../lib/undo/untouched.ts'
import { hasWords, isWritten } from '../../lib/widgetFrame/bodyHelpers.ts'
import { findWidgetKind } from '../../lib/widgetKinds.ts'
import { frameElement } from '../frame/frameElements.ts'
import { tellNotSaved } from '../frame/moveWidgets.ts'
import { isArranged } from '../frame/places.ts'
import { runDeskCommand } from '../menus/openMenu.ts'
import { stopConnecting } from '../panels/wires/connect.ts'
import { addObject } from './addObject.ts'
import { TEXTS } from './earlyClick.ts'
import { fieldIn, writeOn } from './earlyTyping.ts'
import { isFollowing } from './followPointer.ts'
import { canvasNavPrefs } from './navPrefs.ts'
import { followWriting, isInSentence, isWalkedTo } from './ownKeys.ts'
import { selectableWidgets, setHoldToPan } from './panAndSelect.ts'
import { canvasElement, viewport } from './surface.ts'
import { bringIntoSight, fitAllToView, fitsView, goToWidget, resetDeskView } from './views.ts'
import { isAtFrame, walkByTab } from './walkByTab.ts'
import { zoomBy } from './ZoomControls.tsx'

const apple = api.platform === 'darwin'
const directions = { ArrowLeft: 'left', ArrowRight: 'right', ArrowUp: 'up', ArrowDown: 'down' } as const

/** What opens by itself under a resting pointer takes no keys. */
const COVER = '[aria-modal="true"], [role="menu"]:not([data-floating-menu] *)'

const isCovered = () => document.querySelector(COVER) !== null
const isInPage = (target: EventTarget | null) =>
  target instanceof Element && target.closest('controlledframe, iframe, webview, [role="dialog"]') !== null

const isInWidget = (target: EventTarget | null) =>
  target instanceof Element && target.closest('[data-widget-id], [data-widget-body]') !== null

/** The editor of a page marks each Escape as its own, also when it has no use for it. */
export const isUsed = ({ defaultPrevented, key, target }: KeyboardEvent) =>
  defaultPrevented && !(key === 'Escape' && isInWidget(target) && (target as HTMLElement).isContentEditable)

/** Whether the key means a step of the desk although it was pressed in a field. */
const isDeskStep = (event: KeyboardEvent) => undoKeyIntent(event) !== null && (!hasWords(event.target) || hasNothingToUndo(event.target))

function walk(direction: (typeof directions)[keyof typeof directions]) {
  const { widgets, activeWidgetId, setActive, focusedWidgetId, focusNext, focusPrev, ...view } = useWidgetStore.getState()
  // One widget covers the desk: the next one takes its place.
  if (focusedWidgetId) return direction === 'right' || direction === 'down' ? focusNext() : focusPrev()
  const next = widgets.some((widget) => widget.id === activeWidgetId)
    ? findWidgetInDirection(widgets, activeWidgetId ?? '', direction)
    : nearestWidgetToPoint(widgets, viewportCentre(view, viewport()))
  if (!next) return
  // Left behind, it would take the next Enter for a button that is out of sight.
  letGo()
  setActive(next.id)
  // A desk that moves although the widget is in full view only unsettles.
  const { navZoom } = canvasNavPrefs()
  if (navZoom > 1 || !fitsView(next.id)) goToWidget(next.id, navZoom)
  else bringIntoSight(next.id)
}

/** Into the active widget: to what is written in, or to the first thing in it that can be used. */
function enter({ target }: KeyboardEvent) {
  const { activeWidgetId } = useWidgetStore.getState()
  // On a button Enter presses it.
  if (!activeWidgetId || (target !== document.body && !isAtFrame(target))) return false
  // Once back from there, a letter is a command again.
  takeShown(activeWidgetId)
  const find = (selector: string) => frameElement(activeWidgetId)?.querySelector<HTMLElement>(`[data-widget-body] ${selector}`)
  // A text that is being read has its field only once it is opened.
  const text = find('[data-opens-text]')
  if (text) return text.click()
  const field = fieldIn(activeWidgetId) ?? find(':is(button, a[href], input, [tabindex="0"])')
  if (!field) return false
  focusWithoutScroll(field)
}

function leave({ target }: KeyboardEvent) {
  if (stopConnecting()) return
  // First out of the widget, which stays the active one. A grid that kept the keyboard would take the next arrow keys for itself.
  if (isInWidget(target)) return letGo()
  const { focusedWidgetId, setFocused, setActive, clearSelection } = useWidgetStore.getState()
  if (focusedWidgetId) return setFocused(null)
  clearSelection()
  setActive(null)
  letGo()
}

/** Words that are still marked in a widget do not count once another one is chosen. */
function hasMarkedWords(): boolean {
  const marked = getSelection()
  if (marked?.isCollapsed !== false) return false
  const { selectedIds, activeWidgetId } = useWidgetStore.getState()
  const place = marked.anchorNode?.parentElement
  const isLeft = activeWidgetId !== null && !place?.closest(`[data-widget-id="${CSS.escape(activeWidgetId)}"]`)
  return !isInWidget(place ?? null) || (!isLeft && selectedIds.length < 2)
}

const withModifier: Record<string, (event: KeyboardEvent) => unknown> = {
  '0': resetDeskView,
  '[': () => zoomBy(-1),
  ']': () => zoomBy(1),
  z: ({ shiftKey }) => (shiftKey ? useUndoStore.getState().redo() : useUndoStore.getState().undo()),
  y: () => useUndoStore.getState().redo(),
  a: () => useWidgetStore.getState().setSelection(selectableWidgets().map(({ id }) => id)),
  c: () => (hasMarkedWords() ? false : runDeskCommand('copy')),
  x: () => (hasMarkedWords() ? false : runDeskCommand('cut')),
  v: () => runDeskCommand('paste'),
  d: () => runDeskCommand('duplicate'),
  g: ({ shiftKey }) => runDeskCommand(shiftKey ? 'ungroup' : 'group'),
  // On a Mac the system hides the application with this chord.
  ...(!apple && { h: fitAllToView }),
}

function onKey(event: KeyboardEvent) {
  if (isUsed(event) || isCovered() || isInPage(event.target) || isFollowing()) return
  const isOutOfField = event.key === 'Escape' ? isInWidget(event.target) : isDeskStep(event)
  if (isWritten(event.target) && !isOutOfField) return
  if (keepEarlyKey(event)) return event.preventDefault()
  if (canvasElement()?.inert || isArranged()) return
  const key = event.key.length === 1 ? event.key.toLowerCase() : event.key
  const run = commandFor(event, key)
  if (!run) return
  if (isAtFrame(event.target)) letGo()
  const done = run(event)
  if (done === false) return
  event.preventDefault()
  if (done instanceof Promise) done.catch(tellNotSaved)
}

/** With these the desk would change behind the one widget that covers it, and nobody would see. */
const CHANGES = /^[axvdg]$/

function isShownText(): boolean {
  const { activeWidgetId } = useWidgetStore.getState()
  return TEXTS.has(frameElement(activeWidgetId ?? '')?.dataset.widgetKind) && takeShown(activeWidgetId)
}

/** The key before, if it was the space bar. Until a letter follows it moves the desk. */
let blank: KeyboardEvent | null = null

function commandFor(event: KeyboardEvent, key: string): ((event: KeyboardEvent) => unknown) | undefined {
  const before = blank
  if (key !== 'Shift') blank = key === ' ' ? event : null
  const { shiftKey, altKey } = event
  const mod = apple ? event.metaKey : event.ctrlKey
  const isOutOfSight = useWidgetStore.getState().focusedWidgetId !== null
  if (mod && isOutOfSight && CHANGES.test(key)) return undefined
  if (mod) return altKey || (shiftKey && key !== 'z' && key !== 'g') ? undefined : withModifier[key]
  if (altKey || event.ctrlKey || event.metaKey) return undefined
  if (key === 'Escape') return leave
  if (key === 'Enter' && !shiftKey) return enter
  const isElsewhere = isOutOfSight || (isWalkedTo(event.target) && !isAtFrame(event.target))
  // Before it counts as the rest of a sentence: one may have looked for it in the middle of another text.
  if (!isElsewhere && isLetter(event) && key !== ' ' && !event.repeat && isShownText())
    return () => writeOn(useWidgetStore.getState().activeWidgetId ?? '', event, before)
  if (isInSentence(event)) return undefined
  if (key in directions) return () => walk(directions[key as keyof typeof directions])
  if (key === ' ') {
    // On a button Space presses it.
    if (event.target instanceof Element && event.target.closest('button, a, summary, input, [role="button"]')) return undefined
    return () => setHoldToPan(true)
  }
  if (isElsewhere) return undefined
  if (key === 'Delete' || key === 'Backspace') return () => runDeskCommand('remove')
  const entry = shiftKey || event.repeat ? null : findWidgetKind(quickAddKindFor(key) ?? '')
  const isWord = isInWord(event, !!entry || event.repeat)
  return entry && !isWord ? () => addObject(entry) : undefined
}

// The menu bar has some of these for the interface as a whole. On the desk they mean the desk, so it must hear them first.
const ownView = /^[0h[\]]$/
function onEarlyKey(event: KeyboardEvent) {
  if ((apple ? event.metaKey : event.ctrlKey) && ownView.test(event.key.toLowerCase())) onKey(event)
}

/** Returns what ends it. */
export function listenToKeys(): () => void {
  const onUp = ({ key }: KeyboardEvent) => key === ' ' && setHoldToPan(false)
  const stopPanning = () => setHoldToPan(false)
  const stopFollowing = followWriting()
  const stopWalking = walkByTab()
  addEventListener('keydown', onEarlyKey, true)
  addEventListener('keydown', onKey)
  addEventListener('keyup', onUp)
  addEventListener('blur', stopPanning)
  return () => {
    removeEventListener('keydown', onEarlyKey, true)
    removeEventListener('keydown', onKey)
    removeEventListener('keyup', onUp)
    stopWalking()
    removeEventListener('blur', stopPanning)
    stopFollowing()
    stopPanning()
  }
}
