// The few keys that mean the same in every view of a desk, while the canvas with its own keys is covered or rearranged.
import { api } from '../../lib/api/index.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { useUndoStore } from '../../lib/undo/undo.ts'
import { isEditableTarget } from '../../lib/widgetFrame/bodyHelpers.ts'
import { hasNothingToUndo, noteTouch } from '../canvas/ownKeys.ts'

const apple = api.platform === 'darwin'

function onKey(event: KeyboardEvent) {
  if (event.defaultPrevented || event.altKey || document.querySelector('[aria-modal="true"], [role="menu"]')) return
  const { focusedWidgetId, setFocused } = useWidgetStore.getState()
  if (event.key === 'Escape' && focusedWidgetId) {
    event.preventDefault()
    return setFocused(null)
  }
  if (event.key.toLowerCase() !== 'z' || !(apple ? event.metaKey : event.ctrlKey)) return
  if (isEditableTarget(event.target) && (event.shiftKey || !hasNothingToUndo(event.target))) return
  event.preventDefault()
  const { undo, redo } = useUndoStore.getState()
  void (event.shiftKey ? redo() : undo())
}

/** Returns what ends it. */
export function listenToViewKeys(): () => void {
  addEventListener('keydown', onKey)
  addEventListener('beforeinput', noteTouch, true)
  return () => {
    removeEventListener('keydown', onKey)
    removeEventListener('beforeinput', noteTouch, true)
  }
}
