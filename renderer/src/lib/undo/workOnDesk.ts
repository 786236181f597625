// An editor that stands on a desk has steps of its own, of which the desk's history knows nothing but when the last one was.
import { type UndoEntry, useUndoStore } from './undo.ts'

let last: { widgetId: string; past: UndoEntry | undefined; future: UndoEntry | undefined } | null = null

/** Something was done in the editor, or taken back there. */
export function noteWork(widgetId: string): void {
  const { past, future } = useUndoStore.getState()
  last = { widgetId, past: past.at(-1), future: future.at(-1) }
}

/** Whether that is newer than all that was done on the desk itself. */
export function isWorkNewest(widgetId: string | undefined, intent: 'undo' | 'redo'): boolean {
  const { past, future } = useUndoStore.getState()
  if (!last || last.widgetId !== widgetId || last.past !== past.at(-1)) return false
  return intent === 'undo' || last.future === future.at(-1)
}
