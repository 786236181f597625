// On screens of lists, and where a table or another widget stands alone, the undo key means the window's history. Desks and editors take
// it themselves.
import { findSectionEntry } from '../catalogue/navSections.ts'
import { useNodeStore } from '../stores/nodes.ts'
import { useWidgetFileStore } from '../stores/widgetFiles.ts'
import { useViewStore } from '../view/viewStore.ts'
import type { View, ViewKind } from '../view/views.ts'
import { hasWords, isWritten } from '../widgetFrame/bodyHelpers.ts'
import { useUndoStore } from './undo.ts'
import { undoKeyIntent } from './undoKeys.ts'
import { hasNothingToUndo, noteTyped } from './untouched.ts'

const SCREENS: readonly ViewKind[] = [
  'home',
  'all-tasks',
  'rooms',
  'desks',
  'trash',
  'attention',
  'calendar',
  'mail',
  'project-dashboard',
  'projects',
]

/** They have a history of their own. */
const APART: readonly ViewKind[] = ['files', 'livedoc', 'mdext']

/** The pages of a segment have screens of their own. */
function screenOf(view: View): ViewKind {
  const isSegment = view.kind === 'office' || view.kind === 'ombridesk' || view.kind === 'ombripeople' || view.kind === 'zuderuvoze'
  return (isSegment && findSectionEntry(view.kind, view.app)?.screen) || view.kind
}

/** Where the desk itself was taken back there is nobody else to bring it again. */
function isHere(isRedo: boolean): boolean {
  const { view } = useViewStore.getState()
  if (view.kind === 'document') return useWidgetFileStore.getState().files.has(view.documentId)
  if (view.kind === 'task') {
    const { nodes, loaded } = useNodeStore.getState()
    return loaded && !nodes.some(({ id }) => id === view.taskId)
  }
  const screen = screenOf(view)
  // The fields of all others have an undo of their own: there the key means a step only while the notice offers it.
  return SCREENS.includes(screen) || (!APART.includes(screen) && useUndoStore.getState().toast?.kind === (isRedo ? 'undo' : 'action'))
}

const isField = (target: EventTarget | null): target is HTMLInputElement | HTMLTextAreaElement =>
  (target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement) && isWritten(target)
/** What a field held when the keyboard first came to it. */
const untouched = new WeakMap<EventTarget, string>()
const noteFirst = ({ target }: Event) => {
  if (isField(target) && !untouched.has(target)) untouched.set(target, target.value)
}
/** What it held after the last letter or cut, unless that was taken back since. */
const edited = new WeakMap<EventTarget, string>()
const noteEdit = (event: Event) => {
  const { target, inputType } = event as InputEvent
  if (!isField(target)) return
  if (inputType === 'historyUndo') edited.delete(target)
  else edited.set(target, target.value)
}
/** Where a field has nothing to take back, the browser takes back what was typed last anywhere, also behind a dialog. */
function hasOwnUndo({ target }: KeyboardEvent, isRedo: boolean): boolean {
  if (!isField(target)) return isWritten(target)
  // Redo brings back what Undo has just taken, also when that was all. And words may have been typed and deleted again.
  return isRedo || edited.get(target) === target.value || (untouched.has(target) && untouched.get(target) !== target.value)
}

export function undoByKey(): () => void {
  const onKeyDown = (event: KeyboardEvent) => {
    const intent = undoKeyIntent(event)
    if (!intent || event.defaultPrevented) return
    const isRedo = intent === 'redo'
    // Also in a panel that leaves the rest of the window free.
    const isInPanel = isField(event.target) && event.target.closest('[role="dialog"]') !== null
    if (isInPanel || document.querySelector('[aria-modal="true"]')) {
      if (!hasOwnUndo(event, isRedo)) event.preventDefault()
      return
    }
    // What is chosen in a panel may count only once it is saved there.
    const isFresh = hasNothingToUndo(event.target)
    if (isFresh && !isHere(isRedo)) return event.preventDefault()
    if (!isFresh && (hasWords(event.target) || (isWritten(event.target) && (event.target as Element).closest('[role="dialog"]')))) {
      if (!hasOwnUndo(event, isRedo)) event.preventDefault()
      return
    }
    if (!isHere(isRedo) || document.querySelector('[role="menu"]')) {
      // From a menu or panel as well the browser would take back words that stand behind it.
      if (!isWritten(event.target) && (event.target as Element).closest?.('[role="dialog"], [role="menu"]')) event.preventDefault()
      return
    }
    event.preventDefault()
    void useUndoStore.getState()[intent]()
  }
  /** Behind every other one, also those of a desk that was opened since: what it takes back would count as used. */
  const listenLast = () => {
    removeEventListener('keydown', onKeyDown)
    addEventListener('keydown', onKeyDown)
  }
  addEventListener('focusin', noteFirst)
  addEventListener('input', noteEdit, true)
  addEventListener('input', noteTyped, true)
  addEventListener('keydown', listenLast, true)
  return () => {
    removeEventListener('focusin', noteFirst)
    removeEventListener('input', noteEdit, true)
    removeEventListener('input', noteTyped, true)
    removeEventListener('keydown', listenLast, true)
    removeEventListener('keydown', onKeyDown)
  }
}
