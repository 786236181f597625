// The few keys that mean the same in every view of a desk, while the canvas with its own keys is covered or rearranged.
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { useUndoStore } from '../../lib/undo/undo.ts'
import { undoKeyIntent } from '../../lib/undo/undoKeys.ts'
import { hasNothingToUndo } from '../../lib/undo/untouched.ts'
import { hasWords } from '../../lib/widgetFrame/bodyHelpers.ts'
import { isUsed } from '../canvas/keys.ts'

function onKey(event: KeyboardEvent) {
  if (isUsed(event) || event.altKey || document.querySelector('[aria-modal="true"], [role="menu"]')) return
  const { focusedWidgetId, setFocused } = useWidgetStore.getState()
  if (event.key === 'Escape' && focusedWidgetId) {
    event.preventDefault()
    return setFocused(null)
  }
  const intent = undoKeyIntent(event)
  if (!intent || (hasWords(event.target) && !hasNothingToUndo(event.target))) return
  event.preventDefault()
  void useUndoStore.getState()[intent]()
}

/** Returns what ends it. */
export function listenToViewKeys(): () => void {
  addEventListener('keydown', onKey)
  return () => removeEventListener('keydown', onKey)
}
