// Keys that are pressed while nothing in the window has the focus.
import { isLeaving } from '../lib/earlyKeys.ts'
import { undoKeyIntent } from '../lib/undo/undoKeys.ts'
import { hasWords } from '../lib/widgetFrame/bodyHelpers.ts'
import { undoInWidget } from './embeds/stepsInWidget.ts'

/** What was chosen in a panel is a step of the work beside it. */
const isUndoInPanel = (event: KeyboardEvent) =>
  undoKeyIntent(event) !== null &&
  event.target instanceof Element &&
  event.target.closest('[data-panel-id]') !== null &&
  !hasWords(event.target)

const isCovered = () => document.querySelector('[aria-modal="true"], [role="menu"]') !== null

/** These two lead elsewhere, and the others say nothing before the key that is pressed with them. */
const NOT_OURS = /^(?:Tab|Escape|Control|Meta|Alt|Shift)$/

/** Nothing has the focus once the file has its name: there the browser would take the name back, and the page would hear no key. */
export function takeKeysFromNowhere(stageOf: () => Pick<HTMLElement, 'focus' | 'dispatchEvent'> | null): () => void {
  const onKey = (event: KeyboardEvent) => {
    if (undoKeyIntent(event) && !isCovered() && undoInWidget(event)) return event.stopImmediatePropagation()
    const isInPanel = isUndoInPanel(event)
    const isElsewhere = (event.target !== document.body && !isInPanel) || isCovered()
    const stage = stageOf()
    if (isElsewhere || !stage || isLeaving() || NOT_OURS.test(event.key)) return
    event.stopImmediatePropagation()
    if (!isInPanel) stage.focus({ preventScroll: true })
    if (!stage.dispatchEvent(new KeyboardEvent(event.type, event))) event.preventDefault()
  }
  addEventListener('keydown', onKey, true)
  return () => removeEventListener('keydown', onKey, true)
}
