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

/** Where the desk itself was taken back there is nobody else to bring it again. */
function isHere(): boolean {
  const { view } = useViewStore.getState()
  if (view.kind === 'document') return useWidgetFileStore.getState().files.has(view.documentId)
  if (view.kind !== 'task') return SCREENS.includes(view.kind)
  const { nodes, loaded } = useNodeStore.getState()
  return loaded && !nodes.some(({ id }) => id === view.taskId)
}

export function undoByKey(): () => void {
  const onKeyDown = (event: KeyboardEvent) => {
    const held = api.platform === 'darwin' ? event.metaKey : event.ctrlKey
    if (!held || event.altKey || event.defaultPrevented || event.key.toLowerCase() !== 'z' || isEditableTarget(event.target)) return
    if (!isHere() || document.querySelector('[aria-modal="true"], [role="menu"]')) return
    event.preventDefault()
    const { undo, redo } = useUndoStore.getState()
    void (event.shiftKey ? redo() : undo())
  }
  addEventListener('keydown', onKeyDown)
  return () => removeEventListener('keydown', onKeyDown)
}
