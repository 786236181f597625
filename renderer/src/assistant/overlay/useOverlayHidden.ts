// Where the assistant stays out of the way: a widget in full view, and its own screen.
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'

export function useOverlayHidden(): boolean {
  const kind = useViewStore((state) => state.view.kind)
  const isFocused = useWidgetStore((state) => state.focusedWidgetId !== null)
  return kind === 'ombrix' || (isFocused && (kind === 'task' || kind === 'project-dashboard'))
}
