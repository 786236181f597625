// On screens of lists, and where a table or another widget stands alone, the undo key means the window's history. Desks and editors take
// it themselves.
import { api } from '../api/index.ts'
import { useNodeStore } from '../stores/nodes.ts'
import { useWidgetFileStore } from '../stores/widgetFiles.ts'
import { useViewStore } from '../view/viewStore.ts'
import type { ViewKind } from '../view/views.ts'
import { isEditableTarget } from '../widgetFrame/bodyHelpers.ts'
import { useUndoStore } from './undo.ts'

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

/** Their fields have an undo of their own: here the key means a step only while the notice offers it. */
const SCREENS_OF_FIELDS: readonly ViewKind[] = [
  'zuderuvoze',
  'forms',
  'flows',
  'apps',
  'knowledge',
  'documents',
  'office',
  'design',
  'draw',
  'meetings',
  'messages',
]

/** Where the desk itself was taken back there is nobody else to bring it again. */
function isHere({ shiftKey }: KeyboardEvent): boolean {
  const { view } = useViewStore.getState()
  if (SCREENS_OF_FIELDS.includes(view.kind)) return useUndoStore.getState().toast?.kind === (shiftKey ? 'undo' : 'action')
  if (view.kind === 'document') return useWidgetFileStore.getState().files.has(view.documentId)
  if (view.kind !== 'task') return SCREENS.includes(view.kind)
  const { nodes, loaded } = useNodeStore.getState()
  return loaded && !nodes.some(({ id }) => id === view.taskId)
}

const isField = (target: EventTarget | null): target is HTMLInputElement | HTMLTextAreaElement =>
  target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement
/** What a field held when the keyboard first came to it. */
const untouched = new WeakMap<EventTarget, string>()
const noteFirst = ({ target }: Event) => {
  if (isField(target) && !untouched.has(target)) untouched.set(target, target.value)
}
/** Where a field has nothing to take back, the browser takes back what was typed last anywhere, also behind a dialog. */
function hasOwnUndo({ target, shiftKey }: KeyboardEvent): boolean {
  if (!isField(target)) return isEditableTarget(target)
  // Redo brings back what Undo has just taken, also when that was all.
  return shiftKey || (untouched.has(target) && untouched.get(target) !== target.value)
}

export function undoByKey(): () => void {
  const onKeyDown = (event: KeyboardEvent) => {
    const held = api.platform === 'darwin' ? event.metaKey : event.ctrlKey
    if (!held || event.altKey || event.defaultPrevented || event.key.toLowerCase() !== 'z') return
    // Also in a panel that leaves the rest of the window free.
    const isInPanel = isField(event.target) && event.target.closest('[role="dialog"]') !== null
    if (isInPanel || document.querySelector('[aria-modal="true"]')) {
      if (!hasOwnUndo(event)) event.preventDefault()
      return
    }
    if (isEditableTarget(event.target)) {
      if (!hasOwnUndo(event)) event.preventDefault()
      return
    }
    if (!isHere(event) || document.querySelector('[role="menu"]')) return
    event.preventDefault()
    const { undo, redo } = useUndoStore.getState()
    void (event.shiftKey ? redo() : undo())
  }
  addEventListener('focusin', noteFirst)
  addEventListener('keydown', onKeyDown)
  return () => {
    removeEventListener('focusin', noteFirst)
    removeEventListener('keydown', onKeyDown)
  }
}
