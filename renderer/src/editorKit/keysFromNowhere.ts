// Keys that are pressed while nothing in the window has the focus.
import { isLeaving } from '../lib/earlyKeys.ts'
import { undoKeyIntent } from '../lib/undo/undoKeys.ts'
import { isEditableTarget } from '../lib/widgetFrame/bodyHelpers.ts'

/** What was chosen in a panel is a step of the work beside it. */
const isUndoInPanel = (event: KeyboardEvent) =>
  undoKeyIntent(event) !== null &&
  event.target instanceof Element &&
  event.target.closest('[data-panel-id]') !== null &&
  !isEditableTarget(event.target)

/** Nothing has the focus once the file has its name: there the browser would take the name back, and the page would hear no key. */
export function takeKeysFromNowhere(stageOf: () => Pick<HTMLElement, 'focus' | 'dispatchEvent'> | null): () => void {
  const onKey = (event: KeyboardEvent) => {
    const isInPanel = isUndoInPanel(event)
    const isElsewhere = (event.target !== document.body && !isInPanel) || document.querySelector('[aria-modal="true"], [role="menu"]')
    const stage = stageOf()
    if (isElsewhere || !stage || isLeaving() || event.key === 'Tab' || event.key === 'Escape') return
    event.stopImmediatePropagation()
    if (!isInPanel) stage.focus({ preventScroll: true })
    if (!stage.dispatchEvent(new KeyboardEvent(event.type, event))) event.preventDefault()
  }
  addEventListener('keydown', onKey, true)
  return () => removeEventListener('keydown', onKey, true)
}
