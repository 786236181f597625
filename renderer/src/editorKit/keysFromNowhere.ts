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

/** An editor that comes late, as at the start, leaves the keyboard with the dialog that was opened meanwhile. */
export const isInDialog = (): boolean => !!document.activeElement?.closest('[role=dialog]')

const isCovered = () => document.querySelector('[aria-modal="true"], [role="menu"]') !== null

/** These two lead elsewhere, and the others say nothing before the key that is pressed with them. */
const NOT_OURS = /^(?:Tab|Escape|Control|Meta|Alt|Shift)$/

/** Lists that are searched by letters, and widgets shown in a text. */
const OWN_LETTERS = '[role="dialog"], [role="menubar"], [role="listbox"], [contenteditable="true"]'
/** What else the Tab key reaches in a text: boxes to tick, footnotes, contents, and the buttons around a widget. */
const IN_TEXT =
  '[data-type="taskItem"] > label > input, [data-note-mark] > button, [contenteditable="true"] > nav button, [data-testid="work-widget-embed"] > div > button'
/** Beside a text, a button has no use for letters: who has pressed it, or has come there by Tab, writes on. */
function isWriting({ key, ctrlKey, metaKey, altKey, target }: KeyboardEvent): boolean {
  if ([...key].length !== 1 || key === ' ' || ctrlKey || metaKey || altKey || !(target instanceof Element)) return false
  return target.matches(IN_TEXT) || (target.matches('button') && !target.closest(OWN_LETTERS))
}

/** On a button the browser would mark all words of the window. */
const isMarkingAll = ({ key, ctrlKey, metaKey, shiftKey, altKey, target }: KeyboardEvent): boolean =>
  key.toLowerCase() === 'a' &&
  (ctrlKey || metaKey) &&
  !shiftKey &&
  !altKey &&
  target instanceof Element &&
  target.matches('button') &&
  !target.closest(OWN_LETTERS)

/** Nothing has the focus once the file has its name: there the browser would take the name back, and the page would hear no key. */
export function takeKeysFromNowhere(stageOf: () => Pick<HTMLElement, 'focus' | 'dispatchEvent'> | null, isText = false): () => void {
  const onKey = (event: KeyboardEvent) => {
    if (undoKeyIntent(event) && !isCovered() && undoInWidget(event)) return event.stopImmediatePropagation()
    const isInPanel = isUndoInPanel(event)
    const isNowhere = event.target === document.body || isMarkingAll(event) || (isText && isWriting(event))
    const isElsewhere = (!isNowhere && !isInPanel) || isCovered()
    const stage = stageOf()
    if (isElsewhere || !stage || isLeaving() || NOT_OURS.test(event.key)) return
    event.stopImmediatePropagation()
    if (!isInPanel) stage.focus({ preventScroll: true })
    if (!stage.dispatchEvent(new KeyboardEvent(event.type, event))) event.preventDefault()
  }
  addEventListener('keydown', onKey, true)
  return () => removeEventListener('keydown', onKey, true)
}
